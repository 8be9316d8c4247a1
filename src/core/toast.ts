import { draw, html } from './html'
import { noticeBoard } from './page'

/** A short notice at the foot of the page, which may lead on. It also stands in for the page's own alert. */
export function toast(message?: unknown, way?: { label: string; go: () => unknown }): void {
  const text = message == null ? '' : String(message)
  try {
    const notice = document.createElement('div')
    notice.className = 'toast'
    draw(notice, html`<span>${text}</span>${way && html`<button type="button">${way.label}</button>`}`)
    notice.querySelector('button')?.addEventListener('click', () => way?.go())
    notice.addEventListener('click', () => notice.remove())
    noticeBoard('wf-toasts').append(notice)
    setTimeout(() => notice.remove(), text.length > 90 ? 14_000 : 7000)
  } catch {
    console.warn(`alert: ${text}`)
  }
}
