import { firstOf } from '../../core/format'
import { money2 } from '../../core/money'
import { numberIn, type Typed } from '../lines'

/** What is ordered, as the crew asks for it. */
export interface Item {
  name: string
  qty: number | null
  unit: string | null
  cost: number | null
}

export type Way = 'stock' | 'direct'

/** The same with what the office adds. */
export interface OrderItem extends Item {
  /** Into stock, or straight to the job. */
  fulfilment?: Way | null
  material_id?: string | null
  /** What older orders call the cost. */
  unit_cost?: number | null
}

const LONGEST_SUMMARY = 800

export function itemIn({ name = '', qty, unit, cost }: Typed): Item {
  return { name, qty: numberIn(qty), unit: unit || null, cost: numberIn(cost) }
}

export const costOf = ({ cost, unit_cost }: OrderItem) => Number(cost ?? unit_cost) || 0
export const itemsOf = (items: unknown) => (Array.isArray(items) ? items : []) as OrderItem[]

/** What the items come to, as far as their costs are known. */
export function totalOf(items: Item[]): number {
  return money2(items.reduce((sum, { qty, cost }) => sum + (qty ?? 0) * (cost ?? 0), 0))
}

/** The order in one line, for lists. */
export function summaryOf(items: Item[], note: string): string {
  const lines = items.map(({ name, qty, unit }) => (qty ? `${[qty, unit].filter(Boolean).join(' ')} × ${name}` : name))
  return firstOf([lines.join('; '), note].filter(Boolean).join(' — '), LONGEST_SUMMARY)
}

/** What the crew wrote beside the items, or all that it asked for where the office has changed those since. */
export function noteIn({ items, description }: { items: Item[]; description: string | null }): string {
  const asked = summaryOf(items, '')
  const text = description ?? ''
  return text.startsWith(asked) ? text.slice(asked.length).replace(/^ — /, '') : text
}
