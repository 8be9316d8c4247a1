/*
 * Files a worker's report of the day against a project. Control runs from the offer, through a
 * check that the person has a project, to one step that asks for the words, then the photos, and
 * saves the row last. The draft stays on the phone under a key per person and project, with the
 * id, row and photos of the last try, until the save succeeds.
 */
import { busy } from '../../core/busy'
import { isSame } from '../../core/changes'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { pickPhotos } from '../../core/device/photos'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { forget, keep, recall, recallData } from '../../core/memory'
import { $ } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { isOffline } from '../../core/sync/replay'
import { toast } from '../../core/toast'
import { crew, likelyJobs, today } from '../context'
import { photosLeft, storePhotos } from '../files'
import { offerJobs } from '../jobs'
import type { Shift } from '../shift'

const MOST_PHOTOS = 12

interface Photos {
  photos: string[]
  /** Tells of some that stayed behind. */
  left: string
}

/** A report that was sent and not filed, or whose answer got lost. The same once more is the same report. */
interface Sent extends Photos {
  id: string
  row: { job_id: string; log_date: string }
}

/** Where the phone keeps what was written about a project until it is filed, and how it was sent. */
const words = (job: string) => `wf_daily_report_${crew.user.id}_${job}`

/** After a shift, unless the report of the day has been filed. */
export async function offerDailyReport(job?: string | null): Promise<void> {
  if (isOffline()) return
  // Without a job the question is put at once. With one, a failed read ends here just as a report
  // already there does, so nobody is asked for one that may be filed.
  if (job) {
    const { data, error } = await supa
      .from('site_logs')
      .select('id')
      .eq('job_id', job)
      .eq('log_date', today())
      .in('created_by', crew.selves)
      .limit(1)
    if (error || data.length) return
  }
  const wanted = await openDialog({
    title: '📝 Daily report?',
    note: 'Do you have a daily report to file for today? Your office (and client) can see it.',
    okText: 'Yes, file one',
    cancelText: 'Not now',
  })
  if (wanted) await _workerDailyReport(job)
}

export async function _workerDailyReport(job?: string | null): Promise<void> {
  if (!crew.jobs.length) return toast("You're not on a project yet — nothing to report against.")
  // Photos take minutes on a weak connection, when the questions are long gone.
  await busy($('wk-dr-btn'), () => fileReport(job))
}

async function fileReport(job?: string | null): Promise<void> {
  // Likely jobs come first, so a draft there wins over one elsewhere, and a job in both lists does
  // no harm. The caller has checked crew.jobs, which is what lets projects[0]! stand.
  const projects = [...likelyJobs(), ...crew.jobs].map(({ id }) => id)
  // Without a shift it is the one that was begun and not filed yet, or else where the person was last today.
  const about = job ?? projects.find((id) => recall(words(id))) ?? lastToday() ?? projects[0]!
  const report = await askForReport(about)
  if (!report) return
  const before: Sent | undefined = recallData(words(about))?.sent
  // The row is compared with that of the last try, so a time of day in it would make every try
  // look new. Hours left empty count as 0.
  const row = {
    employer: crew.profile.employer ?? null,
    job_id: report.job,
    log_date: today(),
    work_done: report.work.trim(),
    incident_detail: report.issues.trim() || null,
    source: 'worker',
    created_by: crew.user.id,
    labor: [{ worker: crew.user.id, name: crew.profile.full_name ?? '', hours: Number(report.hours) || 0 }],
  }
  const isOfToday = before?.row.job_id === row.job_id && before?.row.log_date === row.log_date
  const ofToday = isOfToday ? before : undefined
  // Photos stored for the same project and day are used again, even when the words have changed.
  const { photos, left } = ofToday?.photos.length ? ofToday : await addPhotos(report.job)
  // An unchanged row with the same photos goes out under its old id. Hours changed from 7 to 8
  // make the rows differ and give a new one.
  const isSentAgain = ofToday && isSame([ofToday.row, ofToday.photos], [row, photos])
  const sent: Sent = { id: isSentAgain ? ofToday.id : uuid(), row, photos, left }
  // Forget first, then keep: if the project wasn't changed in the dialog both keys are the same,
  // and the other order would delete what was just kept. Keeping comes before the save so that a
  // failure leaves the id and photos for the next try.
  forget(words(about))
  keep(words(report.job), JSON.stringify({ ...report, sent }))
  const { error } = await saveNew('site_logs', { id: sent.id, ...row, photos: photos.length ? photos : null })
  if (error) return toast(`Couldn't file the report: ${explain(error.message)}`)
  forget(words(report.job))
  const count = photos.length && ` with ${photos.length} photo${photos.length === 1 ? '' : 's'}`
  toast(`✓ Daily report filed${count || ''} — thanks!${left}`)
}

/**
 * A shift counts by its end, or by its start while it runs: one from 22:00 yesterday to 06:00
 * today is of today.
 */
function lastToday(): string | null | undefined {
  const wasThere = ({ job_id, clock_in, clock_out }: Shift) =>
    crew.jobName[job_id ?? ''] !== undefined && today(new Date(clock_out ?? clock_in)) === today()
  return crew.lastTes.find(wasThere)?.job_id
}

function askForReport(job: string): Promise<any> {
  return openDialog({
    keptAs: words(job),
    title: '📝 Daily report',
    note: 'A quick note of what you did today. Your office (and client) can see it.',
    fields: [
      {
        name: 'job',
        label: 'Project',
        type: 'select',
        value: job,
        offer: (select) => offerJobs(select),
      },
      {
        name: 'work',
        label: 'What did you do today?',
        type: 'textarea',
        placeholder: 'e.g. Rough-in 2nd floor; set 3 fixtures; pressure-tested lines',
      },
      {
        name: 'issues',
        label: 'Any delays, problems or safety concerns? (optional)',
        type: 'textarea',
        placeholder: 'Leave blank if none',
      },
      { name: 'hours', label: 'Your hours on site today (optional)', type: 'number', max: 24 },
    ],
    okText: 'Submit report',
    validate: ({ work }) => !work.trim() && 'Add a short note of what you did today.',
  })
}

async function addPhotos(job: string): Promise<Photos> {
  const wanted = await openDialog({
    title: '📷 Add photos?',
    note: 'Attach jobsite photos to this report (optional).',
    okText: 'Take / choose photos',
    cancelText: 'Skip',
  })
  // Skipping sends an empty list through the same steps. Of 15 chosen photos the first 12 go on,
  // and photosLeft compares against those 12.
  const files = wanted ? (await pickPhotos()).slice(0, MOST_PHOTOS) : []
  const photos = await storePhotos(files, job, 'log')
  return { photos, left: photosLeft(files, photos) }
}
