import type { SettingsRow } from '../../../business/settings'
import { money2 } from '../../../core/money'
import { type Labour, labourBy, marginOf } from '../labour'
import type { Billed, Person } from '../project'

/** What is read of a project's money. What could not be read is null. */
export interface Books {
  work: { worker: string; hours: number; cost: number }[] | null
  materials: Materials | null
  estimates: { amount: number | null }[] | null
}

/** What the database says of all that went into a job. A job without any has nothing. */
interface Materials {
  /** Came for the job, is on its way to it, and was written down in the project. */
  direct?: number
  coming?: number
  noted?: number
  /** Off the shelf, less what came back. */
  stock?: number
}

/** A figure that rests on something unread is null. */
export interface Pnl {
  labourCost: number | null
  labourRevenue: number | null
  byTrade: [trade: string, labour: Labour][]
  ordered: number | null
  stock: number
  totalCost: number | null
  billed: number
  collected: number
  quoted: number | null
  estimates: number
  /** Null also without a contract, against which there is nothing to say. */
  outstanding: number | null
  margin: number | null
}

export function pnlOf(
  { contract, amount: billed, collected, unbilled }: Billed & { contract: number },
  books: Books,
  people: Map<string, Person>,
  rules: Partial<SettingsRow>,
): Pnl {
  const { materials, estimates } = books
  const work = (books.work ?? []).map((done) => ({ key: people.get(done.worker)?.trade || 'Unassigned', ...done }))
  const byTrade = [...labourBy(work, people, rules)].sort(([one], [other]) => one.localeCompare(other))
  const labour = (key: 'cost' | 'rev') => books.work && money2(sum(byTrade.map(([, trade]) => trade[key])))
  const labourCost = labour('cost')
  const { direct = 0, coming = 0, noted = 0, stock = 0 } = materials ?? {}
  const ordered = materials && money2(direct + coming + noted)
  const totalCost = labourCost === null || ordered === null ? null : money2(labourCost + ordered + stock)
  return {
    labourCost,
    labourRevenue: labour('rev'),
    byTrade,
    ordered,
    stock,
    totalCost,
    billed,
    collected,
    quoted: estimates && amountOf(estimates),
    estimates: estimates?.length ?? 0,
    outstanding: contract > 0 ? unbilled : null,
    margin: contract > 0 && totalCost !== null ? marginOf(contract, totalCost) : null,
  }
}

function amountOf(records: { amount: number | null }[]): number {
  return sum(records.map(({ amount }) => amount))
}

function sum(amounts: (number | null)[]): number {
  return amounts.reduce<number>((total, amount) => total + (Number(amount) || 0), 0)
}
