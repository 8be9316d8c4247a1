import { rightNow } from '../core/right-time'
import type { Database } from '../core/tables'
import { dayOf } from './calendar'

export type SettingsRow = Database['public']['Tables']['client_settings']['Row']

declare global {
  interface Window {
    /** The settings of each business as last known on this page. Entries grow; they are never replaced. */
    __clientSettings?: Record<string, Partial<SettingsRow>>
  }
}

/** What the page knows of a business's settings. An empty field means its default. */
export function settingsOf(business: string): Partial<SettingsRow> {
  window.__clientSettings ??= {}
  return (window.__clientSettings[business] ??= {})
}

/** Which day it is where a business works, whatever zone the device is in. */
export function todayAt(business: string): string {
  return dayOf(rightNow(), settingsOf(business))
}
