import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { pickPhotos } from '../../core/device/photos'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { forget } from '../../core/memory'
import { $ } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { isOffline } from '../../core/sync/replay'
import { toast } from '../../core/toast'
import { crew, today } from '../context'
import { photosLeft, storePhotos } from '../files'
import { offerJobs } from '../jobs'

const MOST_PHOTOS = 12

/** Photos of a report that couldn't be filed, for the next try. `left` tells of some that stayed behind. */
let taken: { photos: string[]; left: string } | null = null

/** Where the phone keeps the words until then. */
const words = () => `wf_daily_report_${crew.user.id}`

/** After a shift, unless the report of the day has been filed. */
export async function offerDailyReport(job?: string | null): Promise<void> {
  if (isOffline()) return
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
  const report = await askForReport(job)
  if (!report) return
  if (!taken?.photos.length) taken = await addPhotos(report.job)
  const { photos, left } = taken
  const { error } = await saveNew('site_logs', {
    id: uuid(),
    employer: crew.profile.employer ?? null,
    job_id: report.job,
    log_date: today(),
    work_done: report.work.trim(),
    incident_detail: report.issues.trim() || null,
    source: 'worker',
    created_by: crew.user.id,
    labor: [{ worker: crew.user.id, name: crew.profile.full_name ?? '', hours: Number(report.hours) || 0 }],
    photos: photos.length ? photos : null,
  })
  if (error) return toast(`Couldn't file the report: ${explain(error.message)}`)
  taken = null
  forget(words())
  const count = photos.length && ` with ${photos.length} photo${photos.length === 1 ? '' : 's'}`
  toast(`✓ Daily report filed${count || ''} — thanks!${left}`)
}

function askForReport(job?: string | null): Promise<any> {
  const chosen = job ?? [...crew.myJobs, ...crew.jobs][0]!.id
  return openDialog({
    keptAs: words(),
    title: '📝 Daily report',
    note: 'A quick note of what you did today. Your office (and client) can see it.',
    fields: [
      {
        name: 'job',
        label: 'Project',
        type: 'select',
        value: chosen,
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

async function addPhotos(job: string): Promise<{ photos: string[]; left: string }> {
  const wanted = await openDialog({
    title: '📷 Add photos?',
    note: 'Attach jobsite photos to this report (optional).',
    okText: 'Take / choose photos',
    cancelText: 'Skip',
  })
  const files = wanted ? (await pickPhotos()).slice(0, MOST_PHOTOS) : []
  const photos = await storePhotos(files, job, 'log')
  return { photos, left: photosLeft(files, photos) }
}
