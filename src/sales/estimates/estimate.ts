import { optionLabel } from '../../business/estimate-options'
import { choiceOf, shownStatus } from '../../business/estimate-status'
import { money, today10 } from '../../core/format'
import type { Database } from '../../core/tables'

export type WholeEstimate = Database['public']['Tables']['estimates']['Row']

/** What the list needs of an estimate. Whatever is done to one reads it whole. */
export type Estimate = Pick<
  WholeEstimate,
  | 'id'
  | 'owner'
  | 'number'
  | 'subject'
  | 'customer_id'
  | 'customer_name'
  | 'customer_email'
  | 'amount'
  | 'deposit_billed'
  | 'chosen_option'
  | 'valid_until'
  | 'status'
  | 'response'
  | 'sent_at'
> & { options: { label?: string | null; amount?: number | null }[] | null }

/** Whether the customer has it and may still be written to about it. */
export function isPending(estimate: Pick<Estimate, 'status' | 'valid_until'>, today = today10()): boolean {
  return shownStatus(estimate, today) === 'sent'
}

const STYLES = new Map([
  ['accepted', 'paid'],
  ['invoiced', 'paid'],
  ['declined', 'overdue'],
  ['expired', 'overdue'],
])

/** The line under a dialog's title that says which estimate it is about. */
export function lineFor({ number, customer_name }: Pick<Estimate, 'number' | 'customer_name'>): string {
  return [`Estimate ${number ?? ''}`, customer_name].filter(Boolean).join(' · ')
}

/** The pill of an invoice that says the same by its colour. */
export const styleOf = (status: string) => STYLES.get(status) ?? 'unpaid'

/** What it may come to: "$100.00–$250.00". */
export function priceRange({ options, amount }: Pick<Estimate, 'options' | 'amount'>): string {
  if (!options?.length) return money(amount)
  const amounts = options.map((option) => Number(option.amount) || 0)
  const [lowest, highest] = [money(Math.min(...amounts)), money(Math.max(...amounts))]
  return lowest === highest ? lowest : `${lowest}–${highest}`
}

/** The option that the customer chose, unless it has been taken out since. */
export function chosenIn(estimate: Pick<Estimate, 'options' | 'chosen_option' | 'status' | 'response'>): string | null {
  const { options } = estimate
  const at = choiceOf(estimate)
  return at !== null && options?.[at] ? optionLabel(options[at], at) : null
}
