import { html, type Markup, safe } from '../core/html'
import { toast } from '../core/toast'
import look from './dossier.css?inline'

interface Dossier {
  title: string
  width: number
  height: number
  /** What the page says when the browser refuses the window. */
  blocked: string
}

/** Shows all that somebody said of themselves in a window of its own, to read or to print. */
export async function openDossier(
  { title, width, height, blocked }: Dossier,
  write: () => Promise<Markup>,
): Promise<void> {
  // In the moment of the click: later a browser takes it for an advertisement.
  const page = window.open('', '_blank', `width=${width},height=${height}`)
  if (!page) return toast(blocked)
  const content = await write()
  page.document.write(
    // Paper is white, whatever the theme of the page.
    html`<!doctype html><html lang="en" data-theme="light"><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1"><title>${title}</title><style>${safe(look)}</style><main>${content}</main></html>`
      .text,
  )
  page.document.close()
  page.document.querySelector('.print')?.addEventListener('click', () => page.print())
}
