import type { Configuration } from '../core/client'

/** A step of the ladder: from so many paying businesses on, a partner has this share and rank. The database knows them all. */
export interface Rung {
  clients: number
  percent: number
  rank: string
}

/** The step that somebody stands on, and the next one. */
export function rungsAt(ladder: Rung[], clients: number): { rung: Rung; next?: Rung } {
  const next = ladder.find((rung) => rung.clients > clients)
  return { rung: ladder.findLast((rung) => rung.clients <= clients) ?? ladder[0]!, next }
}

/** Shared links start with the public website, whichever address the partner uses. */
function site(): string {
  const { SITE_URL, APP_BASE }: Configuration & { SITE_URL?: string } = window.WRENFOLD_CONFIG ?? {}
  return (SITE_URL || APP_BASE || window.location.origin).replace(/\/+$/, '')
}

/** Brings a business. */
export const referralLink = (code: string) => `${site()}/app/?ref=${encodeURIComponent(code)}`

/** Brings another partner. */
export const recruitLink = (code: string) => `${site()}/affiliate-join?ref=${encodeURIComponent(code)}`
