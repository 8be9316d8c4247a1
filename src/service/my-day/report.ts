import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { storePhoto } from '../../core/device/photos'
import { type DialogOptions, openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { callFunction } from '../../core/functions'
import { makeButton } from '../../core/label'
import { $ } from '../../core/page'
import { rightNow } from '../../core/right-time'
import { isOffline } from '../../core/sync/replay'
import { toast } from '../../core/toast'
import { type Job, jobOf } from './crew'
import { type Filed, takeStep } from './step'

type Entered = Record<string, any>
type Reported = Job & { isOver?: true }

const UNAVAILABLE = "AI polish isn't available right now — your note is untouched."

/** How the site looks before anybody touches it. Answers null when it was skipped. */
export async function reportArrival(job: Job): Promise<Filed | null> {
  await refreshReport(job)
  return file(job, 'pre', ({ arrival }) => ({ arrival_notes: arrival }), 'arrival', {
    title: 'Before you start',
    note: '10 seconds — how the site looks BEFORE you touch anything. Cancel to skip.',
    okText: 'Save & start',
    fields: [
      {
        name: 'arrival',
        label: 'Condition on arrival',
        type: 'textarea',
        value: job.report?.arrival_notes,
        placeholder: 'e.g. water stain on ceiling · gate was unlocked · dog in yard',
      },
      ...(job.photo_before ? [] : [{ name: 'before', label: '📷 Before photo', type: 'photo' }]),
    ],
  })
}

/** What was done. The first time this finishes the visit; afterwards it corrects the report. */
export async function reportWork(job: Reported): Promise<Filed | null> {
  await refreshReport(job)
  const { notes, materials, followup, followup_note } = job.report ?? {}
  const reportOf = (entered: Entered) => ({
    notes: entered.notes,
    materials: entered.materials,
    followup: entered.followup,
    followup_note: entered.needed,
  })
  return file(job, 'done', reportOf, 'notes', {
    title: 'Wrap-up report',
    note: "30 seconds — this becomes the customer's visit record. Cancel to skip (visit is still marked done).",
    okText: 'Save report',
    fields: [
      {
        name: 'notes',
        label: 'What was done',
        type: 'textarea',
        value: notes,
        placeholder: `e.g. ${job.name || 'work completed'} — tested, all good`,
      },
      {
        name: 'materials',
        label: 'Materials / extras used (optional)',
        value: materials,
        placeholder: 'e.g. 2× supply line',
      },
      ...(job.photo_before ? [] : [{ name: 'before', label: '📷 Before photo (optional)', type: 'photo' }]),
      {
        name: 'after',
        label: `📷 After photo ${job.photo_after ? '(already saved — add to replace)' : '(optional)'}`,
        type: 'photo',
      },
      {
        name: 'followup',
        label: '⚠ Needs follow-up',
        type: 'checkbox',
        value: followup,
        hint: '— flags the office right away',
      },
      {
        name: 'needed',
        label: "Follow-up — what's needed?",
        value: followup_note,
        placeholder: 'only if flagged',
      },
    ],
  })
}

/** The office, or a colleague, may have written it since the page was opened. */
async function refreshReport(job: Reported): Promise<void> {
  if (isOffline() || job.waits) return
  const columns = 'report, report_at, photo_before, photo_after'
  const stored = job.isOver
    ? supa.from('job_days').select(columns).match({ job_id: job.id, scheduled_date: job.scheduled_date })
    : job.day_id
      ? supa.from('job_days').select(columns).eq('id', job.day_id)
      : supa.from('jobs').select(columns).eq('id', job.id)
  const { data } = await stored.abortSignal(AbortSignal.timeout(5000)).retry(false).maybeSingle()
  if (data) Object.assign(job, data)
}

/**
 * Asks for one step of the report and files it, which may wait on the phone. What was refused stays in the dialog, and on the
 * phone for the next time; whoever gives up after that gets the refusal, for then nothing is filed.
 */
async function file(
  job: Reported,
  p_stage: 'pre' | 'done',
  reportOf: (entered: Entered) => Entered,
  note: string,
  dialog: DialogOptions,
): Promise<Filed | null> {
  let filed: Filed | null = null
  let failure: Error | null = null
  const stored = new Map<string, string>()
  const store = async (photo?: string) => {
    if (photo && !stored.has(photo)) stored.set(photo, await storePhoto(photo, 'visits'))
    return stored.get(photo ?? '') || null
  }
  const answer = openDialog({
    ...dialog,
    keptAs: ['wf_report', job.id, p_stage, job.scheduled_date].filter(Boolean).join('_'),
    async save(entered) {
      const p_at = rightNow().toISOString()
      const [photo_before, photo_after] = await Promise.all([store(entered.before), store(entered.after)])
      const photos = { photo_before, photo_after }
      try {
        filed = await takeStep(job, 'worker_visit_report', {
          p_report: changesTo(job.report, reportOf(entered)),
          p_photo_before: photo_before,
          p_photo_after: photo_after,
          p_stage,
          p_at,
          p_day: job.scheduled_date,
        })
      } catch (error) {
        failure = error as Error
        return `Couldn't save: ${explain(failure.message)} What you wrote is kept on this phone.`
      }
      failure = null
      const taken = Object.entries(photos).filter(([, photo]) => photo)
      // The page may have read its jobs anew meanwhile.
      Object.assign(recordOf(job) ?? job, Object.fromEntries(taken), {
        report: filed.report,
        report_at: filed.report_at,
      })
    },
  })
  offerTidying(`dlg-${note}`, p_stage === 'pre' ? 'arrival' : 'report')
  await answer
  if (failure) throw failure
  return filed
}

/** What the page knows of the job now, or of its day that is over. */
function recordOf({ id, isOver, scheduled_date }: Reported) {
  const job = jobOf(id)
  return isOver ? job?.days?.find((day) => day.scheduled_date === scheduled_date) : job
}

/** Only what somebody changed here: the other fields may say more by now than this phone knows. */
function changesTo(report: Job['report'], entered: Entered): Entered {
  const values = Object.entries(entered).map(([name, value]) => [
    name,
    typeof value === 'string' ? value.trim() || null : value,
  ])
  return Object.fromEntries(values.filter(([name, value]) => (report?.[name] || null) !== (value || null)))
}

/** Puts a button behind a note that turns rough words into sentences for the customer. Nothing is saved by it. */
function offerTidying(id: string, kind: 'arrival' | 'report'): void {
  const field = $<HTMLTextAreaElement>(id)!
  const button = makeButton('✨ Tidy my note', 'mini')
  field.after(button)
  button.addEventListener('click', () => {
    const text = field.value.trim()
    if (!text) return toast('Type a rough note first — then ✨ tidies it up.')
    void busy(button, () => tidy(field, text, kind), '✨ …')
  })
}

async function tidy(field: HTMLTextAreaElement, text: string, kind: string): Promise<void> {
  const { answer } = await callFunction('ai-polish', { text, kind })
  if (!answer?.ok || !answer.text) return toast(answer?.error || UNAVAILABLE)
  // Words typed meanwhile are worth more than the tidy ones.
  if (field.value.trim() !== text) return
  field.value = answer.text
  field.dispatchEvent(new Event('input', { bubbles: true }))
  if (answer.notice) toast(answer.notice)
}
