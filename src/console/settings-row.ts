import { deviceZone } from '../business/calendar'
import { type SettingsRow, settingsOf } from '../business/settings'
import { supa } from '../core/client'
import type { Database } from '../core/tables'
import { twice } from './reading'

type Settings = Database['public']['Tables']['client_settings']['Insert']

/** Reads the whole row and remembers it. A business without one has no data and no error, and is known to have set nothing. */
export async function readSettings(business: string) {
  const answer = await twice(() => supa.from('client_settings').select('*').eq('client_id', business).maybeSingle())
  if (!answer.error) Object.assign(settingsOf(business), answer.data)
  return answer
}

export type SettingsAnswer = Pick<Awaited<ReturnType<typeof readSettings>>, 'data' | 'error'>

/** The same with a row that came with an answer about more. */
export function rememberSettings(business: string, row: SettingsRow | null): SettingsAnswer {
  Object.assign(settingsOf(business), row)
  return { data: row, error: null }
}

/** A business that no address told the time zone of gets that of its owner's device, so that its days end alike for everybody. */
export async function keepTimeZone({ client_id, time_zone }: Partial<SettingsRow>): Promise<void> {
  if (client_id && !time_zone) await saveSettings(client_id, { time_zone: deviceZone() })
}

/** Saves the given fields and leaves all others as they are, in the database and on the page. */
export async function saveSettings(business: string, fields: Omit<Settings, 'client_id'>) {
  const answer = await supa
    .from('client_settings')
    .upsert({ client_id: business, ...fields }, { onConflict: 'client_id' })
  if (!answer.error) Object.assign(settingsOf(business), fields)
  return answer
}
