import { supa } from '../core/client'
import type { Database } from '../core/tables'

export type PlatformSettings = Partial<Database['public']['Tables']['app_settings']['Row']>

declare global {
  interface Window {
    /** The platform's settings as read on this page. Whoever saves them clears it. */
    __appSettings?: PlatformSettings | null
  }
}

let reading: Promise<PlatformSettings> | undefined

/** Several parts of a page ask for them while it opens: they are read once. */
export async function appSettings(): Promise<PlatformSettings> {
  if (window.__appSettings) return window.__appSettings
  reading ??= readSettings().finally(() => {
    reading = undefined
  })
  return reading
}

/** What couldn't be read is asked for the next time: an office that has its page open all day would hear that texting is off. */
async function readSettings(): Promise<PlatformSettings> {
  try {
    const { data, error } = await supa.from('app_settings').select('*').eq('id', 1).maybeSingle()
    return error ? {} : (window.__appSettings = data ?? {})
  } catch {
    return {}
  }
}
