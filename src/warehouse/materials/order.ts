import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { money } from '../../core/format'
import { pictured } from '../../core/label'
import { say } from '../../core/page'
import type { Database } from '../../core/tables'
import { itemsOf, type OrderItem } from './request'

type Row = Database['public']['Tables']['purchase_orders']['Row']
export type Supplier = Pick<
  Database['public']['Tables']['suppliers']['Row'],
  'id' | 'name' | 'email' | 'phone' | 'account_number'
>

export type Order = Omit<Row, 'items'> & { items: OrderItem[] }
export type Listed = Pick<
  Order,
  | 'id'
  | 'status'
  | 'job_id'
  | 'created_by'
  | 'created_at'
  | 'vendor'
  | 'supplier_id'
  | 'po_number'
  | 'items'
  | 'amount'
  | 'description'
  | 'decided_by_name'
  | 'decided_at'
  | 'version'
>

export interface Queue {
  orders: Listed[]
  jobs: Map<string, string>
  people: Map<string, string>
  suppliers: Supplier[]
}

/** What questions call an order. */
export function calledOf({ vendor, po_number, job_id, amount }: Omit<Listed, 'items'>, jobs: Queue['jobs']): string {
  const facts = [vendor, po_number, jobs.get(job_id ?? ''), amount && money(amount)]
  return facts.filter(Boolean).join(' · ') || 'Material order'
}

/** What became of an order: without an expense, `refused` may say what kept its cost out of the books. */
export interface Outcome {
  vendor: string
  amount: number
  expense_id: string | null
  refused: string | null
}

export async function readOrder(id: string): Promise<Order> {
  const { data, error } = await supa.from('purchase_orders').select('*').eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  if (!data) throw new Error('this order is gone. Somebody may have deleted it meanwhile.')
  return { ...data, items: itemsOf(data.items) }
}

/** Orders a draft as it stands, and posts its cost. One that somebody has changed since `version` stays a draft. */
export async function commitOrder(id: string, version?: number): Promise<Outcome> {
  const { data, error } = await supa.rpc('order_purchase', { p_po: id, p_version: version })
  if (error) throw new Error(error.message)
  const outcome = data as Outcome
  void logAdmin('order_po', 'purchase_order', id, () => `${outcome.vendor} ${money(outcome.amount)}`)
  return outcome
}

/** Says over the queue what became of an order. */
export function tellOrdered({ expense_id, refused }: Outcome, posted = 'Ordered ✓ — cost posted to expenses.'): void {
  const reason = refused ? `: ${refused.replace(/\.$/, '')}` : ''
  // With a job it would count twice: the lines of the order cost it already.
  const advice = 'You can add it under Expenses. Leave the job empty there: what was ordered for it counts by itself.'
  const unposted = `📦 Ordered — but the expense didn't post${reason}. ${advice}`
  say('mo-q-msg', pictured(expense_id ? posted : unposted), expense_id ? 'ok' : 'warn')
}
