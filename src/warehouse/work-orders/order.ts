import { agreedPrice } from '../../business/estimate-options'
import { supa } from '../../core/client'
import { money } from '../../core/format'
import { money2 } from '../../core/money'
import type { Database } from '../../core/tables'
import type { Line } from './line'

type Row = Database['public']['Tables']['work_orders']['Row']

/** A work order as the office prices it, without photos and signature. */
export type Order = Pick<
  Row,
  | 'id'
  | 'employer'
  | 'job_id'
  | 'created_by'
  | 'created_at'
  | 'title'
  | 'note'
  | 'customer_id'
  | 'customer_name'
  | 'lines_version'
  | 'status'
  | 'decided_by_name'
  | 'decided_at'
  | 'source_estimate_id'
  | 'client_signed_at'
> & { line_items: Line[] }

export interface Queue {
  orders: Order[]
  jobs: Map<string, string>
  people: Map<string, string>
  /** What hints for prices start from: what an hour is charged at, and what is put on costs. */
  labour: number
  markup: number
}

export const COLUMNS =
  'id, employer, job_id, created_by, created_at, title, note, customer_id, customer_name, line_items, lines_version, status, decided_by_name, decided_at, client_signed_at, source_estimate_id'

export async function readOrder(id: string): Promise<Order | null> {
  const { data } = await supa.from('work_orders').select(COLUMNS).eq('id', id).maybeSingle()
  return data
}

/** What its invoice asks for at most, unless the office raises a quantity or a rate, or adds a line. */
export async function leftOfEstimate({ source_estimate_id }: Order): Promise<string> {
  if (!source_estimate_id) return ''
  const { data } = await supa.from('estimates').select('*').eq('id', source_estimate_id).maybeSingle()
  if (!data) return ''
  const left = data.status === 'invoiced' ? 0 : money2(agreedPrice(data) - Number(data.deposit_billed))
  return `${money(left)} of the estimate can still be billed, with its discount and taxes.`
}
