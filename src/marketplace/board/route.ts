const BOARD = 'view-mkt-jobs'
const ROUTE = new RegExp(`^#${BOARD}/(c/)?([0-9a-f-]{36})$`, 'i')

/** What the page's address asks for: a job, a homeowner who chose the business, or else the board. */
export interface Route {
  kind: 'board' | 'job' | 'connection'
  id: string
}

export function routeNow(): Route {
  const [, isConnection, id = ''] = ROUTE.exec(window.location.hash) ?? []
  return { kind: id ? (isConnection ? 'connection' : 'job') : 'board', id: id.toLowerCase() }
}

export const boardLink = `#${BOARD}`
export const jobLink = (id: string) => `#${BOARD}/${id}`
export const connectionLink = (id: string) => `#${BOARD}/c/${id}`
export const isHere = () => window.location.hash.split('/')[0] === boardLink
