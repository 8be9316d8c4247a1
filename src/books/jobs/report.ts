import { logAudit } from '../../business/audit'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { toast } from '../../core/toast'
import type { Job } from './invoice'

/** Lets the office correct what the crew reported of a visit. Answers whether it was saved. */
export async function editJobReport(job: Job, _owner?: string, onSaved?: () => unknown): Promise<boolean> {
  // The crew may have filed it since the page was opened.
  const { data: stored, error } = await supa.from('jobs').select('report').eq('id', job.id).maybeSingle()
  if (error || !stored) {
    toast(`The report could not be opened: ${error ? explain(error.message) : 'this visit has been deleted.'}`)
    return false
  }
  const { report } = stored
  const entered = await openDialog({
    title: 'Adjust visit report',
    note: `${[job.visit_no, job.name].filter(Boolean).join(' · ')}\nOffice edit — times and the crew's photos stay exactly as filed.`,
    okText: 'Save changes',
    fields: [
      { name: 'arrival', label: 'Condition on arrival', type: 'textarea', value: report?.arrival_notes },
      { name: 'notes', label: 'Work performed', type: 'textarea', value: report?.notes },
      { name: 'materials', label: 'Materials / extras', value: report?.materials },
      { name: 'followup', label: '⚠ Needs follow-up', type: 'checkbox', value: report?.followup },
      { name: 'fnote', label: "Follow-up — what's needed?", value: report?.followup_note },
    ],
    async save({ arrival, notes, materials, followup, fnote }) {
      const written = {
        arrival_notes: arrival.trim() || null,
        notes: notes.trim() || null,
        materials: materials.trim() || null,
        followup,
        followup_note: fnote.trim() || null,
      }
      const p_change = changesTo({ followup: false, ...report }, written)
      const { data, error } = await supa.rpc('correct_visit_report', { p_job: job.id, p_change })
      if (error) return `Couldn't save: ${explain(error.message)}`
      if (!data) return "Couldn't save: this visit has been deleted, or you may not change it."
      Object.assign(job, { report: { ...report, ...p_change }, report_at: new Date().toISOString() })
    },
  })
  if (!entered) return false
  logAudit('job', 'report_adjusted', job.id, 'Visit report adjusted by the office')
  await onSaved?.()
  return true
}
