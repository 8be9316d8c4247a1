import { supa } from '../core/client'
import { openDialog } from '../core/dialog'
import { type BilledBefore, NONE, tellBilled } from './billed-notes'

/** What can be billed, as `billing_of` calls it. */
type Kind = 'job' | 'estimate' | 'work_order' | 'change_order'

/**
 * What whoever bills a piece of work reads before: what of it is billed, on which invoices, and what is left, which is all that a step
 * asks for unless somebody says otherwise. Where it can't be read, the step goes by what is left all the same. Of an estimate it is told
 * for the option that is billed.
 */
export async function billedBefore(p_kind: Kind, p_record: string, p_option?: number): Promise<BilledBefore> {
  const { data } = await supa.rpc('billing_of', { p_kind, p_record, p_option })
  return data ? tellBilled(data) : NONE
}

/** The same as a question of its own, for a step that asks nothing else. Answers null when somebody thinks better of it. */
export async function askIfBilled(kind: Kind, record: string): Promise<{ isBeyond: boolean } | null> {
  const before = await billedBefore(kind, record)
  if (!before.note) return { isBeyond: false }
  const title = before.offered ? 'Bill the rest of this work?' : 'Bill this work once more?'
  const values = await openDialog({ title, okText: 'Create invoice', ...before })
  return values && { isBeyond: before.isBeyond(values) }
}
