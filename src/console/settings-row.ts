import { supa } from '../core/client'
import type { Database } from '../core/tables'
import { twice } from './reading'

type Table = Database['public']['Tables']['client_settings']
export type SettingsRow = Table['Row']

declare global {
  interface Window {
    /** The settings of each business as last known on this page. Entries grow; they are never replaced. */
    __clientSettings?: Record<string, Partial<SettingsRow>>
  }
}

/** What the page knows of a business's settings. An empty field means its default. */
export function knownSettings(business: string): Partial<SettingsRow> {
  window.__clientSettings ??= {}
  return (window.__clientSettings[business] ??= {})
}

/** Reads the whole row and remembers it. A business without one has no data and no error, and is known to have set nothing. */
export async function readSettings(business: string) {
  const answer = await twice(() => supa.from('client_settings').select('*').eq('client_id', business).maybeSingle())
  if (!answer.error) Object.assign(knownSettings(business), answer.data)
  return answer
}

export type SettingsAnswer = Awaited<ReturnType<typeof readSettings>>

/** Saves the given fields and leaves all others as they are, in the database and on the page. */
export async function saveSettings(business: string, fields: Omit<Table['Insert'], 'client_id'>) {
  const answer = await supa
    .from('client_settings')
    .upsert({ client_id: business, ...fields }, { onConflict: 'client_id' })
  if (!answer.error) Object.assign(knownSettings(business), fields)
  return answer
}
