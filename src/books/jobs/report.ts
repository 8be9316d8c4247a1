/*
 * Lets the office correct the report of one visit: the stored report is read afresh, shown in a
 * dialog, and what differs afterwards goes to the database in a single call. The day decides which
 * row is read, the job's own or that of another day in job_days. A correction for the job's own
 * day is also written into the job object that the caller passed; the audit entry and onSaved
 * follow only after a successful save.
 */
import { logAudit } from '../../business/audit'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { toast } from '../../core/toast'
import type { Job } from './invoice'

/** Lets the office correct what the crew reported of a visit, or of one of its earlier days. Answers whether it was saved. */
export async function editJobReport(
  job: Job,
  _owner?: string,
  onSaved?: () => unknown,
  day = job.scheduled_date,
): Promise<boolean> {
  const { data: stored, error } = await storedReport(job, day)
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
      // A visit without a report counts as followup false, so that a box left unticked is no
      // change. A stored followup is spread later and wins over this default.
      const p_change = changesTo({ followup: false, ...report }, written)
      const { data, error } = await supa.rpc('correct_visit_report', { p_job: job.id, p_change, p_day: day ?? null })
      if (error) return `Couldn't save: ${explain(error.message)}`
      if (!data) return "Couldn't save: this visit has been deleted, or you may not change it."
      // job.report belongs to the job's own day. Without this return, the text of an earlier day
      // would replace it in the caller's object.
      if (day !== job.scheduled_date) return
      // Spreading a null report adds nothing, so a first report consists of p_change alone.
      Object.assign(job, { report: { ...report, ...p_change }, report_at: new Date().toISOString() })
    },
  })
  if (!entered) return false
  logAudit('job', 'report_adjusted', job.id, 'Visit report adjusted by the office')
  await onSaved?.()
  return true
}

/** As it is now: the crew may have filed it since the page was opened, and the job may be on a further day by now. */
async function storedReport({ id }: Job, day: string | null) {
  const stored = await supa.from('jobs').select('report, scheduled_date').eq('id', id).maybeSingle()
  // The first answer stands when no day was asked for, when the read failed or found no job, and
  // when the job is still on that day. Only a job that has moved on needs job_days.
  if (!day || !stored.data || stored.data.scheduled_date === day) return stored
  const over = await supa
    .from('job_days')
    .select('report')
    .match({ job_id: id, scheduled_date: day })
    .order('work_done_at', { ascending: false, nullsFirst: false })
    .limit(1)
    .maybeSingle()
  // An error of the second read is passed on. With neither a row nor an error, the job's own row
  // serves.
  return over.data || over.error ? over : stored
}
