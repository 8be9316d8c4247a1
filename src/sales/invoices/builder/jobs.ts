import { isFree, readConnectionFees } from '../../../business/connection-fees'
import { jobs } from '../../../business/jobs/jobs'
import { $ } from '../../../core/page'
import { textIn } from '../../fields'
import { offerJobsOf } from '../../form/jobs'
import { writing } from './writing'

export async function fillJobs(): Promise<void> {
  await offerJobsOf('ib', writing.business())
  await tellReferral()
}

/** An invoice for a job that a homeowner referred may cost a fee. */
export async function tellReferral(): Promise<void> {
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
