/*
 * Answers requests for the public pages that the application links to. With a site configured it
 * leads there, path and query included. Without one, the two entrance pages lead into the
 * application and the others show a note.
 */
import { html } from '../src/core/html'
import { notePage } from './providers/page'

const PAGES: Record<string, string> = {
  '/': 'Wrenfold',
  '/start': 'Try Wrenfold',
  '/terms': 'Terms of Service',
  '/privacy': 'Privacy Policy',
  '/delete-account': 'Delete account & data',
  '/faq': 'Questions and answers',
  '/download': 'Wrenfold on your phone',
  '/affiliate-join': 'Become a partner',
  '/agency-apply': 'Keep books with Wrenfold',
  '/partner-kit': 'The partners’ sales kit',
}

/** The pages of the public website that the application links to. They lie outside, at `SITE_URL`. */
export function website({ pathname, search }: URL, site?: string): Response | null {
  // Looks at own keys only, so a path can't hit something that plain objects inherit.
  const title = Object.hasOwn(PAGES, pathname) && PAGES[pathname]
  if (!title) return null
  if (site) return leadTo(new URL(pathname + search, site).href)
  // The query survives: /start?a=1 leads to /app/?a=1.
  if (pathname === '/' || pathname === '/start') return leadTo(`/app/${search}`)
  return notePage(
    title,
    html`<p>This page belongs to the public website, which this installation doesn’t have yet. Its address goes into the setting SITE_URL.</p>
      <a class="btn full" href="/app/">Go to sign-in</a>`,
  )
}

export function leadTo(location: string): Response {
  return new Response(null, { status: 302, headers: { location } })
}
