import { supa } from './client'
import type { Database } from './tables'

const PAGE = 1000
const LAST_START = 200_000

type Answer<Row> = PromiseLike<{ data: Row[] | null; error: { message?: string } | null }>

/**
 * All rows of a read that may exceed the backend's page of 1000. `make` applies the range to the read,
 * which must be ordered by a unique column: otherwise rows repeat and vanish between pages.
 */
export async function pageAll<Row>(make: (from: number, to: number) => Answer<Row>): Promise<Row[]> {
  const rows: Row[] = []
  for (let start = 0; start <= LAST_START; start += PAGE) {
    const { data, error } = await make(start, start + PAGE - 1)
    if (error) throw new Error(error.message || 'could not load')
    for (const row of data ?? []) rows.push(row)
    if ((data ?? []).length < PAGE) break
  }
  return rows
}

export type PlatformSettings = Partial<Database['public']['Tables']['app_settings']['Row']>

declare global {
  interface Window {
    /** The platform's settings as read on this page. Whoever saves them clears it. */
    __appSettings?: PlatformSettings | null
  }
}

export async function appSettings(): Promise<PlatformSettings> {
  if (window.__appSettings) return window.__appSettings
  try {
    const { data } = await supa.from('app_settings').select('*').eq('id', 1).maybeSingle()
    window.__appSettings = data ?? {}
  } catch {
    window.__appSettings = {}
  }
  return window.__appSettings
}
