import { inCurrencyOf } from '../../business/locale/countries'
import { supa } from '../../core/client'
import { money } from '../../core/format'

/** A business whose books the firm keeps, with what waits there. */
export interface Client {
  client_id: string
  business_name: string | null
  owner_name: string | null
  onboarding_status: string
  client_active: boolean
  outstanding: number
  currency: string
  open_clockins: number
  open_material: number
  pending_workorders: number
  uncat_expenses: number
  /** Of the firm that the person owns, whose people may be given them. */
  own: boolean
}

/** Those that the signed-in person may open. */
export async function readClients(): Promise<Client[]> {
  const { data, error } = await supa.rpc('my_agency_clients')
  if (error) throw new Error(error.message)
  return data as Client[]
}

export function nameOf({ business_name, owner_name, client_id }: Client): string {
  return business_name || owner_name || client_id.slice(0, 8)
}

/** What customers owe these businesses altogether, each currency for itself. */
export function totalOwed(clients: Client[]): string {
  const sums = new Map<string, number>()
  for (const { currency, outstanding } of clients) sums.set(currency, (sums.get(currency) ?? 0) + outstanding)
  return [...sums].map(([currency, sum]) => inCurrencyOf({ currency }, () => money(sum))).join(' + ') || money(0)
}
