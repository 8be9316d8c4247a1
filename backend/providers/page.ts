/*
 * Builds the complete HTML response for pages of the local backend. `localPage` puts a title, a
 * body and optional styles into one document, and `notePage` calls it with a single section under
 * the brand.
 */
import { html, type Markup, safe } from '../../src/core/html'
import look from '../../src/styles/index.css?inline'

/**
 * Marked with `safe` so that the drawing goes into the page as markup, not as text.
 */
const MARK = safe(
  '<svg class="mark" viewBox="0 0 32 32" aria-hidden="true"><path d="M3 4.5l12 10L8 24z" fill="currentColor" opacity=".55"/><path d="M15 14.5L24 8l2.5 6.5L17 28 8 24z" fill="currentColor"/><path d="M24 8l7 4.5-4.5 2z" fill="currentColor" opacity=".75"/></svg>',
)
export const brand = html`<div class="brand">${MARK}Wrenfold</div>`

/** A page that the local backend makes by itself. It runs no scripts. */
export function localPage(title: string, body: Markup, { status = 200, styles = '' } = {}): Response {
  const text = html`<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover">
<title>${title} — Wrenfold</title>
<link rel="icon" href="data:,">
<style>${safe(look)}${safe(styles)}</style>
</head>
<body>${body}</body>
</html>`
  // The policy names no source for scripts, so `default-src 'none'` blocks them. Styles have to
  // stand in the page itself, as they do above: a linked stylesheet would be blocked too.
  return new Response(text.toString(), {
    status,
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'content-security-policy': `default-src 'none'; style-src 'unsafe-inline'; img-src data: http: https:; frame-src 'self'; base-uri 'none'; frame-ancestors 'none'`,
    },
  })
}

/** One that says a single thing, or asks for a single press. */
export const notePage = (title: string, body: Markup, status = 200): Response =>
  localPage(title, html`<main class="door">${brand}<section class="fold"><h1>${title}</h1>${body}</section></main>`, {
    status,
  })
