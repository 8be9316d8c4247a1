import type { Field } from '../core/dialog'
import { fmtDate, money } from '../core/format'

interface Amount {
  /** Nothing where the price is still to be found in the catalogue. */
  net: number | null
  /** As the customer pays it. */
  total: number
}

export interface Billing {
  agreed: Amount | null
  billed: Amount
  left: Amount | null
  offered: Amount
  invoices: { id: string; number: string | null; issued_on: string | null; amount: number }[]
}

/** What a dialog says and asks of work that is on invoices already, in part or whole. */
export interface BilledBefore {
  /** Nothing when it is on none. */
  note: string
  /** The invoices that ask for it, one a line. */
  named: string
  /** What is left to bill, without taxes; nothing where no price was agreed. */
  left: number | null
  /** What the step asks for by itself, without taxes; nothing where that isn't known. */
  offered: number | null
  fields: Field[]
  validate(values: Record<string, any>): string | false
  /** Whether it is billed whole, on top of what was agreed. */
  isBeyond(values: Record<string, any>): boolean
}

const MOST_NAMED = 5
const BEYOND: Field = { name: 'beyond', label: 'Bill all of it, on top of what was agreed', type: 'checkbox' }
export const NONE: BilledBefore = {
  note: '',
  named: '',
  left: null,
  offered: null,
  fields: [],
  validate: () => false,
  isBeyond: ({ beyond }) => Boolean(beyond),
}

export function tellBilled({ agreed, billed, left, offered, invoices }: Billing): BilledBefore {
  const isDue = offered.total >= 0.005
  // Some was billed without an invoice of ours.
  if (!invoices.length && !(left && left.total < 0.005))
    return { ...NONE, left: left?.net ?? null, offered: offered.net }
  const named = namesOf(invoices)
  const part = agreed ? `${money(billed.total)} of this` : 'This'
  const paragraphs = [named && `${part} is billed already:\n${named}`, agreed && left && restOf(agreed, left, offered)]
  return {
    ...NONE,
    note: paragraphs.filter(Boolean).join('\n\n'),
    named,
    left: left?.net ?? null,
    offered: offered.net,
    fields: [BEYOND],
    validate: ({ beyond }) =>
      !isDue && !beyond && 'There is nothing more to bill now. Tick the box if you want to bill it once more.',
  }
}

function namesOf(invoices: Billing['invoices']): string {
  const lines = invoices.map(
    ({ number, issued_on, amount }) => `${number ?? 'Draft'}, ${fmtDate(issued_on)}: ${money(amount)}`,
  )
  const more = lines.length > MOST_NAMED ? [`and ${lines.length - MOST_NAMED} more`] : []
  return [...lines.slice(0, MOST_NAMED), ...more].join('\n')
}

function restOf(agreed: Amount, left: Amount, offered: Amount): string {
  const taxed = agreed.net !== null && agreed.total - agreed.net > 0.005 ? ' (taxes included)' : ''
  const whole = `of the ${money(agreed.total)} that was agreed${taxed}`
  if (left.total < 0.005) return `Nothing is left to bill ${whole}.`
  const isPart = offered.net !== null && offered.total < left.total - 0.005
  const part = offered.total < 0.005 ? 'none of it due yet' : `${money(offered.total)} of it due now`
  return `${money(left.total)} is left ${whole}${isPart ? `, ${part}` : ''}.`
}

/** What a step that would ask for more than is left says and asks, also when nothing is billed yet. */
export function tellMore(before: BilledBefore): BilledBefore {
  if (before.note) return before
  const note = `${money(before.left)} before taxes was agreed for this work. The invoice asks for no more.`
  return { ...before, note, fields: [BEYOND] }
}
