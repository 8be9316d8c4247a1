import { html, type Markup, safe } from '../core/html'
import { iconize } from '../shell/icons'
import script from './paper-window.js?url'

interface Paper {
  title: string
  language?: string
  styles: string
  body: Markup
  width: number
  height: number
}

/** Opens a window with a document of its own in it. Null when the browser allows no new windows. */
export function openPaper({ title, language = 'en', styles, body, width, height }: Paper): Window | null {
  const opened = window.open('', '_blank', `width=${width},height=${height}`)
  if (!opened) return null
  // Paper is white, whatever the theme of the page.
  const text = html`<!doctype html>
<html lang="${language}" data-theme="light">
<head><meta charset="utf-8"><title>${title}</title><style>${safe(styles)}</style><script src="${script}" defer></script></head>
<body>${body}</body>
</html>`
  opened.document.write(iconize(text.text))
  opened.document.close()
  opened.focus()
  return opened
}
