import { otherInvoices } from '../../../business/billed-before'
import { isFree, readConnectionFees } from '../../../business/connection-fees'
import { jobs } from '../../../business/jobs/jobs'
import type { StoredLine } from '../../../business/lines'
import { supa } from '../../../core/client'
import { $ } from '../../../core/page'
import type { Database } from '../../../core/tables'
import { textIn } from '../../fields'
import { offerJobsOf } from '../../form/jobs'
import { readLines } from '../../form/lines'
import { itemTable } from './fields'
import { writing } from './writing'

type Job = Database['public']['Tables']['jobs']['Row']

export async function fillJobs(): Promise<void> {
  await offerJobsOf('ib', writing.business())
  await tellJob()
}

/** What somebody should know of the chosen job before they bill it. */
export async function tellJob(): Promise<void> {
  await Promise.all([tellReferral(), tellMeaning()])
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

/** What an invoice by hand counts to: the price of the visit that it names, and nothing of a project. Other invoices keep what they bill. */
async function tellMeaning(): Promise<void> {
  const id = textIn('ib-job')
  const { invoice } = writing
  const [[job], others, billed, counted] = await Promise.all([
    jobs.byId([id], ['began_as_visit', 'contract_value']).catch(() => []),
    otherInvoices(id, invoice?.id ?? writing.newId),
    id ? supa.rpc('job_invoices', { p_jobs: [id] }) : null,
    invoice && countedLines(invoice.id),
  ])
  const isMeant = () => id === textIn('ib-job') && invoice === writing.invoice
  if (!isMeant()) return
  const meaning = id !== invoice?.job_id && job && meaningOf(job, Boolean(billed?.data?.length))
  const isCounted = ({ bills }: StoredLine) => counted?.data?.some(({ record }) => record === bills)
  const own: StoredLine[] = invoice?.line_items.filter(isCounted) ?? []
  followLines = () => {
    if (!isMeant()) return
    const kept = readLines(itemTable()).map(({ bills }) => bills)
    const lost = own.some(({ bills }) => !kept.includes(bills!)) && LOST
    const place = $('ib-job-billed')!
    place.textContent = [lost, meaning, others].filter(Boolean).join('\n')
    place.hidden = !place.textContent
  }
  followLines()
}
/** Says it anew once a line has come or gone. */
export let followLines = () => {}

const LOST =
  "The line that this invoice was made with is gone, so the next one asks for it again. Its parts can be written in that line's description."

/** Of a draw, a deposit and extra work the own line counts, and none that takes its place. */
const countedLines = (invoice: string) =>
  supa.from('billed_items').select('record').eq('invoice_id', invoice).in('kind', ['draw', 'deposit', 'change_order'])

function meaningOf(
  { began_as_visit, contract_value }: Pick<Job, 'began_as_visit' | 'contract_value'>,
  isBilled: boolean,
): string | false {
  if (isBilled) return 'The price of this visit is billed, so this invoice comes on top.'
  if (began_as_visit) return 'This invoice counts to the price of the visit.'
  const draws = 'A part of the contract is billed by a draw: open the project, then Draws & closeout.'
  return Number(contract_value) > 0 && `This invoice comes on top of the contract. ${draws}`
}
