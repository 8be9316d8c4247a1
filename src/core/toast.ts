import { noticeBoard } from './page'

/** A short notice at the foot of the page. It also stands in for the page's own alert. */
export function toast(message?: unknown): void {
  const text = message == null ? '' : String(message)
  try {
    const notice = document.createElement('div')
    notice.className = 'toast'
    notice.textContent = text
    notice.addEventListener('click', () => notice.remove())
    noticeBoard('wf-toasts').append(notice)
    setTimeout(() => notice.remove(), text.length > 90 ? 14_000 : 7000)
  } catch {
    console.warn(`alert: ${text}`)
  }
}
