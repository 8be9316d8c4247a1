import { billedBefore } from '../../../business/billed-before'
import { isFree, readConnectionFees } from '../../../business/connection-fees'
import { jobs } from '../../../business/jobs/jobs'
import { openDialog } from '../../../core/dialog'
import { draw, html } from '../../../core/html'
import { $ } from '../../../core/page'
import { textIn } from '../../fields'
import { offerJobsOf } from '../../form/jobs'
import { itemTable } from './fields'
import { chargeIn } from './lines'
import { writing } from './writing'

export async function fillJobs(): Promise<void> {
  await offerJobsOf('ib', writing.business())
  await tellJob()
}

/** What somebody should know of the chosen job before they bill it. */
export async function tellJob(): Promise<void> {
  await Promise.all([tellReferral(), tellBilled()])
}

/** An invoice for a job that a homeowner referred may cost a fee. */
async function tellReferral(): Promise<void> {
  const id = textIn('ib-job')
  const [job] = await jobs.byId([id], ['homeowner_code']).catch(() => [])
  const code = job?.homeowner_code
  const free = code && (await readConnectionFees().then(isFree, () => false))
  if (id !== textIn('ib-job')) return
  const note = $('ib-job-hoc')!
  note.hidden = !code
  note.textContent = code
    ? `Homeowner-referred job (code ${code}). If this invoice is paid online through Wrenfold, a connection fee applies at the published amounts${free ? ' — $0 today —' : ''} and is itemised on your payment record. No fee for offline payments.`
    : ''
}

/** What other invoices ask for of a job. The stored invoice that the form shows is one of those of its own job. */
const othersOf = async (job: string) => (job && job !== writing.invoice?.job_id ? billedBefore('job', job) : null)

async function tellBilled(): Promise<void> {
  const id = textIn('ib-job')
  const before = await othersOf(id)
  if (id !== textIn('ib-job')) return
  const place = $('ib-job-billed')!
  place.hidden = !before?.note
  const rest = before?.offered ?? 0
  const offer = rest > 0 && html`<button type="button" class="btn-pay">Bill the rest</button>`
  draw(place, html`${before?.note.replace('\n\n', '\n')}${offer}`)
  place.querySelector('button')?.addEventListener('click', () => chargeIn(itemTable(), rest))
}

/** Whoever asks for more of a job than is left of what was agreed does so on purpose. `net` is what the invoice charges without taxes. */
export async function isMeant(job: string, net: number): Promise<boolean> {
  // It may be stored already, and among those that are told.
  const before = writing.tried ? null : await othersOf(job)
  if (!before?.note || net <= (before.left ?? 0) + 0.005) return true
  const title = 'Bill more than is left of this job?'
  return Boolean(await openDialog({ title, note: before.note, okText: 'Save invoice' }))
}
