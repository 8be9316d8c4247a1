import { money2 } from '../../core/money'
import { numberIn, type Typed } from '../lines'

/** One piece of extra work, or something used for it. The field never prices it; the office does, and bills it. */
export interface Line {
  id: string
  description: string
  qty: number | null
  unit: string | null
  kind: 'labor' | 'material'
  rate: number | null
  billed: boolean
  invoice_id: string | null
  /** The shifts whose hours it took over from the clock. */
  shifts?: string[]
}

const LETTERS = 7

export function newLineId(): string {
  return `li_${Math.random().toString(36).slice(2).padEnd(LETTERS, '0').slice(0, LETTERS)}`
}

export function lineIn({ id, description = '', qty, unit, kind, rate, shifts }: Typed): Line {
  return {
    id: id || newLineId(),
    description,
    qty: numberIn(qty),
    unit: unit || null,
    kind: kind === 'material' ? 'material' : 'labor',
    rate: numberIn(rate),
    billed: false,
    invoice_id: null,
    ...(shifts && { shifts: shifts.split(',') }),
  }
}

/** What a line is billed at. Where no quantity was given there is one. */
export function amountOf({ qty, rate }: Pick<Line, 'qty' | 'rate'>): number {
  return money2((qty ?? 1) * (rate ?? 0))
}
