/** What the worker does with a request: leave it to the network, or answer it as a page, an own file or somebody else's file. */
export type Handling = 'leave' | 'page' | 'file' | 'foreign'

/** The backend's services, on whichever host: people's hours and money are never answered from a copy. */
const SERVICES = /^\/(rest|auth|storage|functions|realtime)\/v\d+\//

/**
 * @param app where the worker lies; pages and files under it are ours
 * @param live addresses of services whose answers must be fresh
 */
export function handlingOf(
  request: { method: string; url: string; isPage: boolean },
  app: string,
  live: string[],
): Handling {
  const { protocol, origin, pathname, href } = new URL(request.url)
  if (request.method !== 'GET' || !protocol.startsWith('http')) return 'leave'
  if (SERVICES.test(pathname) || live.some((service) => href.startsWith(service))) return 'leave'
  if (origin !== new URL(app).origin) return 'foreign'
  if (!href.startsWith(app)) return 'leave'
  return request.isPage ? 'page' : 'file'
}

/** Pages are the same document whatever their query says, and a query may hold somebody's token. */
export function pageKey(url: string): string {
  const { origin, pathname } = new URL(url)
  return origin + pathname
}

/** The scripts, styles and pictures that a page names under the app's address. */
export function linkedFrom(page: string, base: string): string[] {
  const tags = page.matchAll(/<(?:script|link|img)\b[^>]*?\s(?:src|href)="([^"?#]+)/g)
  return [...tags].flatMap(([, address]) => (address!.startsWith(base) ? [address!.slice(base.length)] : []))
}

/** Whose texts a file holds: "de", or "office/de" for those of the office. */
export function languageOf(file: string): string | undefined {
  return /\blanguages\/((?:office\/)?\w+)/.exec(file)?.[1]
}
