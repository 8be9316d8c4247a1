import { money2 } from '../../core/money'
import { amountOf, type Line } from './line'

const HOUR = 3_600_000
const NEAR = 48 * HOUR
/** An order that has waited for more days may be forgotten. */
const STALE = 7

export interface Hint {
  rate: number
  label: string
  source: string
}

export interface Purchase {
  vendor: string | null
  description: string | null
  amount: number | null
  created_at: string | null
}

type Rates = { bill_rate: number | null; pay_rate: number | null }

/** What an hour is charged at: the highest rate that somebody is billed at, else the highest pay with the markup. 0 when neither is known. */
export function labourRate(people: Rates[], markup: number): number {
  const highest = (rates: number[]) => Math.max(0, ...rates)
  return (
    highest(people.map(({ bill_rate }) => Number(bill_rate))) ||
    highest(people.map(({ pay_rate }) => money2(Number(pay_rate) * markup)))
  )
}

/** The orders of a job's materials that may have been for this work. */
export function purchasesNear(all: Purchase[], created_at: string): Purchase[] {
  const at = Date.parse(created_at)
  return all.filter((one) => !one.created_at || Math.abs(Date.parse(one.created_at) - at) <= NEAR)
}

/** What a line might be charged at, and where that comes from. */
export function hintFor(
  { description, kind }: Pick<Line, 'description' | 'kind'>,
  { labour, markup, purchases }: { labour: number; markup: number; purchases: Purchase[] },
  money: (amount: number) => string,
): Hint | undefined {
  const text = description.trim().toLowerCase()
  if (!text) return
  if (kind === 'labor') {
    return labour > 0 ? { rate: labour, label: 'Journeyman rate', source: `${money(labour)}/hr` } : undefined
  }
  const words = [text, ...text.split(/\s+/).filter((word) => word.length > 3)]
  const match = purchases.find(({ amount, description, vendor }) => {
    const bought = `${description ?? ''} ${vendor ?? ''}`.toLowerCase()
    return Number(amount) > 0 && words.some((word) => bought.includes(word))
  })
  if (!match) return
  const cost = Number(match.amount)
  const source = `PO ${match.vendor ?? ''} ${money(cost)} × ${markup}`
  return { rate: money2(cost * markup), label: 'Direct cost match', source }
}

type Queued = { status: string; created_at: string }

export function daysOld({ created_at }: Pick<Queued, 'created_at'>, now = Date.now()): number {
  return Math.floor((now - Date.parse(created_at)) / (24 * HOUR))
}

export function isStale(order: Queued, now = Date.now()): boolean {
  return order.status !== 'fully_invoiced' && daysOld(order, now) > STALE
}

/** What is still to be billed comes first. */
export function inOrder<Order extends Queued>(orders: Order[], newestFirst: boolean): Order[] {
  const billed = ({ status }: Queued) => Number(status === 'fully_invoiced')
  const age = (one: Queued, other: Queued) => Date.parse(one.created_at) - Date.parse(other.created_at)
  return [...orders].sort((one, other) => billed(one) - billed(other) || (newestFirst ? -1 : 1) * age(one, other))
}

export interface Conversion {
  /** The lines of the invoice. */
  items: { desc: string; qty: number; rate: number; tax: 0; amount: number }[]
  subtotal: number
  /** The order's lines from now on: those billed before, those billed now, and the rest. */
  lines: Line[]
  status: 'partially_invoiced' | 'fully_invoiced'
}

/** Bills the ticked lines of an order, or says what keeps them from being billed. */
export function convert(before: Line[], ticked: Line[], kept: Line[]): Conversion | string {
  if (!ticked.length) return 'Tick at least one line to bill.'
  if (ticked.some(({ description, rate }) => !description || !(Number(rate) > 0))) {
    return 'Every ticked line needs a description and a rate greater than 0.'
  }
  const items = ticked.map((line) => ({
    desc: line.unit ? `${line.description} (${line.unit})` : line.description,
    qty: line.qty ?? 1,
    rate: line.rate!,
    tax: 0 as const,
    amount: amountOf(line),
  }))
  const rest = kept.filter(({ description }) => description)
  return {
    items,
    subtotal: sumOf(ticked),
    lines: [...before, ...ticked.map((line) => ({ ...line, billed: true })), ...rest],
    status: rest.length ? 'partially_invoiced' : 'fully_invoiced',
  }
}

export function sumOf(lines: Line[]): number {
  return money2(lines.reduce((sum, line) => sum + amountOf(line), 0))
}
