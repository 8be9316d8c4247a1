import { money2 } from '../../../core/money'
import type { RateCards } from '../../rates/cards'
import type { RecordOf } from './records'

export type ChangeOrder = RecordOf<'change_orders'>

export const COSTAT = new Map([
  ['pending_field', { label: 'field request', pill: 'draft' }],
  ['pending_client', { label: 'awaiting sign-off', pill: 'unpaid' }],
  ['approved', { label: 'approved', pill: 'paid' }],
  ['rejected', { label: 'rejected', pill: 'overdue' }],
  ['invoiced', { label: 'billed', pill: 'paid' }],
])

/** Those that wait for a decision. */
export const PENDING = ['pending_field', 'pending_client']

type Priced = Pick<ChangeOrder, 'status' | 'signer_name' | 'amount'>

/** What was agreed on stands. */
export function isAgreed({ status, signer_name }: Priced): boolean {
  return Boolean(signer_name) || status === 'approved' || status === 'invoiced'
}

function isReadyToBill(order: Priced): boolean {
  return isAgreed(order) && order.status !== 'invoiced' && Number(order.amount) > 0
}

/** What can be done with a change order besides opening it. */
export function offersOf(order: Priced): ('link' | 'approve' | 'reject' | 'bill' | 'delete')[] {
  if (order.status === 'invoiced') return []
  return [
    ...(PENDING.includes(order.status) ? (['link', 'approve', 'reject'] as const) : []),
    ...(isReadyToBill(order) ? (['bill'] as const) : []),
    'delete',
  ]
}

/** How much extra work of a project waits for what. */
export function pipelineOf(orders: Priced[]) {
  const sum = (status: string) =>
    orders.reduce((total, order) => total + (order.status === status ? Number(order.amount) || 0 : 0), 0)
  return {
    awaiting: sum('pending_client'),
    approved: sum('approved'),
    unpriced: orders.filter(({ status }) => status === 'pending_field').length,
    unbilled: orders.filter(isReadyToBill).length,
    billed: sum('invoiced'),
  }
}

/** An hour of a journeyman, at the highest rate that the business pays for one; else the highest of all. */
export function floorRateOf(cards: RateCards | null): number {
  const rates = [...(cards?.values() ?? [])].flatMap((card) => [...card])
  const highest = (some: [string, number][]) => Math.max(0, ...some.map(([, rate]) => rate))
  return highest(rates.filter(([level]) => /journ/i.test(level))) || highest(rates)
}

/** What the hours of a field request cost at least; nothing where that can't be said. */
export function floorOf({ status, est_hours }: Pick<ChangeOrder, 'status' | 'est_hours'>, rate: number): number {
  return status === 'pending_field' ? money2(Math.max(0, Number(est_hours) || 0) * rate) : 0
}
