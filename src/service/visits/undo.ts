import { dayOfVisit } from '../../business/visits/planned'
import { openDialog } from '../../core/dialog'
import { fmtDate } from '../../core/format'
import { toast } from '../../core/toast'
import type { Visit } from './plans'

type Recorded = Pick<Visit, 'visit_date'> &
  Partial<Pick<Visit, 'moved_to' | 'started_at' | 'photo' | 'notes' | 'invoiced'>>

/** Asks before a visit is forgotten of which more is known than that somebody marked it. */
export async function isSureToUndo(record: Recorded, customer: string | null | undefined): Promise<boolean> {
  const { started_at, photo, notes, invoiced } = record
  if (!invoiced && !started_at && !photo && !notes) return true
  const title = `Undo the visit of ${fmtDate(dayOfVisit(record))} to ${customer || 'this customer'}?`
  const lost = 'What was recorded of it, such as times, photos and notes, is deleted.'
  const note = invoiced ? `It has been billed: its invoice stays. ${lost}` : lost
  return Boolean(await openDialog({ title, note, okText: 'Undo the visit', danger: true }))
}

/** Says that a visit was marked, and offers to take that back. */
export function tellMarked(as: 'done' | 'skipped', undo: () => Promise<boolean>, reload: () => unknown): void {
  const text = as === 'done' ? 'Marked as done.' : 'Skipped.'
  toast(text, { label: 'Undo', go: async () => (await undo()) && reload() })
}
