import { supa } from '../../core/client'
import type { Expense, WholeExpense } from './expense'

/** All expenses of a business, the latest first. */
export async function readExpenses(business: string): Promise<Expense[]> {
  const { data, error } = await supa.rpc('list_expenses', { p_client: business })
  if (error) throw new Error(error.message)
  return data
}

/** The expense as it is now, with everything on it. */
export async function wholeExpense(id: string): Promise<WholeExpense> {
  const { data, error } = await supa.from('expenses').select('*').eq('id', id).single()
  if (error) throw new Error(error.message)
  return data
}
