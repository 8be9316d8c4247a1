import { $ } from '../../../core/page'
import { textIn } from '../../fields'
import { type Job, offerJobs } from '../../form/jobs'
import { writing } from './writing'

let jobs: Job[] = []

export async function fillJobs(): Promise<void> {
  const offered = await offerJobs('ib', writing.business)
  if (!offered) return
  jobs = offered
  tellReferral()
}

/** An invoice for a job that a homeowner referred may cost a fee. */
export function tellReferral(): void {
  const code = jobs.find(({ id }) => id === textIn('ib-job'))?.homeowner_code
  const note = $('ib-job-hoc')!
  note.hidden = !code
  note.textContent = code
    ? `Homeowner-referred job (code ${code}). If this invoice is paid online through Wrenfold, a connection fee applies at the published amounts — $0 today — and is itemised on your payment record. No fee for offline payments.`
    : ''
}
