import { hoursOf, type PayableShift } from '../../../business/pay'
import type { SettingsRow } from '../../../business/settings'
import { money2 } from '../../../core/money'
import { type Labour, labourBy, marginOf } from '../labour'
import type { Billed, Person } from '../project'

/** What is read of a project's money. What could not be read is null. */
export interface Books {
  shifts: (PayableShift & { worker: string })[] | null
  orders: { amount: number | null; status: string }[] | null
  estimates: { amount: number | null }[] | null
}

/** A figure that rests on something unread is null. */
export interface Pnl {
  labourCost: number | null
  labourRevenue: number | null
  byTrade: [trade: string, labour: Labour][]
  materials: number | null
  totalCost: number | null
  billed: number
  collected: number
  quoted: number | null
  estimates: number
  /** Null also without a contract, against which there is nothing to say. */
  outstanding: number | null
  margin: number | null
}

/** Material that nobody has ordered costs nothing yet. */
const NOT_ORDERED = ['draft', 'pending_office', 'rejected']

export function pnlOf(
  { contract, amount: billed, collected }: Billed & { contract: number },
  books: Books,
  people: Map<string, Person>,
  rules: Partial<SettingsRow>,
): Pnl {
  const { shifts, orders, estimates } = books
  const work = (shifts ?? []).map((shift) => ({
    key: people.get(shift.worker)?.trade || 'Unassigned',
    worker: shift.worker,
    hours: hoursOf([shift], rules),
  }))
  const byTrade = [...labourBy(work, people, rules)].sort(([one], [other]) => one.localeCompare(other))
  const labour = (key: 'cost' | 'rev') => shifts && money2(sum(byTrade.map(([, trade]) => trade[key])))
  const labourCost = labour('cost')
  const materials = orders && amountOf(orders.filter(({ status }) => !NOT_ORDERED.includes(status)))
  const totalCost = labourCost === null || materials === null ? null : money2(labourCost + materials)
  return {
    labourCost,
    labourRevenue: labour('rev'),
    byTrade,
    materials,
    totalCost,
    billed,
    collected,
    quoted: estimates && amountOf(estimates),
    estimates: estimates?.length ?? 0,
    outstanding: contract > 0 ? Math.max(0, contract - billed) : null,
    margin: contract > 0 && totalCost !== null ? marginOf(contract, totalCost) : null,
  }
}

function amountOf(records: { amount: number | null }[]): number {
  return sum(records.map(({ amount }) => amount))
}

function sum(amounts: (number | null)[]): number {
  return amounts.reduce<number>((total, amount) => total + (Number(amount) || 0), 0)
}
