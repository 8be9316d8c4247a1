import { html, type Markup } from '../core/html'
import { toast } from '../core/toast'

interface Dossier {
  title: string
  width: number
  height: number
  /** What the page says when the browser refuses the window. */
  blocked: string
}

const LOOK = `body{font:15px/1.5 system-ui;margin:2rem;color:#12232b;background:#fff}h1{margin:0}small,.quiet{color:#51636b}
.bad{color:#b3261e}.text{white-space:pre-wrap;overflow-wrap:anywhere}table{margin:1.5rem 0;border-collapse:collapse}
th,td{padding:.4rem 1.5rem .4rem 0;border-bottom:1px solid #dbe1e1;text-align:left;vertical-align:top}th{color:#51636b;font-weight:400}
.photo{box-sizing:border-box;float:right;width:170px;height:210px;margin:0 0 1rem 1.5rem;border-radius:6px;object-fit:cover}
div.photo{display:grid;place-content:center;border:2px dashed #b6c2c2;text-align:center}
.print{float:right;clear:right;margin:0 0 1rem 1.5rem;font:inherit}@media print{.print{display:none}body{margin:0}}`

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
    html`<!doctype html><html lang="en"><meta charset="utf-8"><title>${title}</title><style>${LOOK}</style>${content}</html>`
      .text,
  )
  page.document.close()
  page.document.querySelector('.print')?.addEventListener('click', () => page.print())
}
