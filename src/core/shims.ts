import { chooseFile } from './choose-file'
import { $, showView } from './page'

/** Markup that works without code of its own: `data-print`, `data-selectall` and `data-goview`. */
export function answerMarkedClicks(): void {
  document.addEventListener('click', (event) => {
    const marked = (event.target as Element | null)?.closest?.<HTMLElement>(
      '[data-print], [data-selectall], [data-goview]',
    )
    if (!marked) return
    const { print, selectall, goview } = marked.dataset
    if (print !== undefined) window.print()
    else if (selectall !== undefined) (marked as HTMLInputElement).select?.()
    else if (goview && showView(goview)) event.preventDefault()
  })
}

/** Hands a photo taken with a camera button (`data-camfor`) to the file input that the form reads. */
export function wireCameras(): void {
  for (const camera of document.querySelectorAll<HTMLInputElement>('input[data-camfor]:not([data-camwired])')) {
    camera.dataset.camwired = '1'
    camera.addEventListener('change', () => {
      const photo = camera.files?.[0]
      const target = $<HTMLInputElement>(camera.dataset.camfor ?? '')
      if (!photo || !target) return
      chooseFile(target, photo)
      target.dispatchEvent(new Event('change', { bubbles: true }))
      const preview = target.id === 'set-logo' && $<HTMLImageElement>('set-logo-preview')
      if (preview) {
        preview.src = URL.createObjectURL(photo)
        preview.hidden = false
      }
    })
  }
}
