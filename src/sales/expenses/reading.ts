import { supa } from '../../core/client'
import type { WholeExpense } from './expense'

/** The expense as it is now, with everything on it. */
export async function wholeExpense(id: string): Promise<WholeExpense> {
  const { data, error } = await supa.from('expenses').select('*').eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  if (!data) throw new Error('It no longer exists. Reload the page.')
  return data
}
