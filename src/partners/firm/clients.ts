import { moneyIn } from '../../business/locale/countries'
import { supa } from '../../core/client'

/** A business whose books the firm keeps, with what waits there. */
export interface Client {
  client_id: string
  business_name: string | null
  owner_name: string | null
  onboarding_status: string
  client_active: boolean
  outstanding: number
  /** How much of it is late. */
  overdue: number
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

/** What customers owe these businesses altogether, each currency for itself. Nothing is an empty text. */
export function totalOwed(clients: Client[], owed: 'outstanding' | 'overdue'): string {
  const sums = new Map<string, number>()
  for (const client of clients) sums.set(client.currency, (sums.get(client.currency) ?? 0) + client[owed])
  return [...sums].flatMap(([currency, sum]) => (sum ? moneyIn(currency, sum) : [])).join(' + ')
}
