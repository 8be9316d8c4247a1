import { supa } from '../core/client'
import { onNews } from '../core/news'
import { type SettingsRow, settingsOf } from './settings'

onNews((tables, business) => tables.has('client_settings') && readSettingsOf(business, { anew: true }))

/**
 * The settings of a business for whoever works out hours or pay by them. A page that hasn't got them asks for them, or
 * `anew` for what somebody else may have changed. Nothing is worked out where they can't be read: lunch and overtime decide
 * what hours are worth.
 */
export async function readSettingsOf(business: string, { anew = false } = {}): Promise<Partial<SettingsRow>> {
  const known = settingsOf(business)
  if (known.client_id && !anew) return known
  const { data, error } = await supa.from('client_settings').select('*').eq('client_id', business).maybeSingle()
  if (error) throw new Error(error.message)
  return Object.assign(known, data)
}
