import { inCurrencyOf } from '../../business/locale/countries'
import { settingsOf } from '../../business/settings'
import { money } from '../../core/format'
import type { Database } from '../../core/tables'
import { desk } from './desk'

export type WholeExpense = Database['public']['Tables']['expenses']['Row']

/** What the list needs of an expense. Whatever is done to one reads it whole. */
export type Expense = Pick<
  WholeExpense,
  | 'id'
  | 'client_id'
  | 'vendor'
  | 'category'
  | 'amount'
  | 'spent_on'
  | 'approved'
  | 'billable'
  | 'billed'
  | 'created_by'
  | 'created_at'
> & {
  has_receipt: boolean
  /** Who entered it. */
  recorder: string | null
}

/** A receipt from the field is no expense until the office agrees. */
export const isPending = ({ approved }: Pick<Expense, 'approved'>): boolean => approved === false

/** Each business that the operator sees has its own currency. */
export function amountOf({ amount, client_id }: Expense): string {
  return desk.businesses ? inCurrencyOf(settingsOf(client_id), () => money(amount)) : money(amount)
}
