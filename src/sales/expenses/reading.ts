import { supa } from '../../core/client'
import type { Expense, WholeExpense } from './expense'

/** All expenses of a business, the latest first; the operator's are those of every business. */
export async function readExpenses(business?: string): Promise<Expense[]> {
  const { data, error } = await supa.rpc('list_expenses', business ? { p_client: business } : {})
  if (error) throw new Error(error.message)
  return data
}

/** A listed expense as it is now, or null when it is gone. Nothing that is done in the list touches its receipt. */
export async function expenseNow({ id, has_receipt }: Expense): Promise<Expense | null> {
  const columns =
    'id, client_id, vendor, category, amount, spent_on, approved, billable, billed, created_by, created_at'
  const { data, error } = await supa.from('expenses').select(columns).eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  return data && { ...data, has_receipt }
}

/** The expense as it is now, with everything on it. */
export async function wholeExpense(id: string): Promise<WholeExpense> {
  const { data, error } = await supa.from('expenses').select('*').eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  if (!data) throw new Error('It no longer exists. Reload the page.')
  return data
}
