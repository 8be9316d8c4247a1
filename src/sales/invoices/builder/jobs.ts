import { supa } from '../../../core/client'
import { draw, html } from '../../../core/html'
import { $ } from '../../../core/page'
import { put } from '../../fields'
import { writing } from './writing'

interface Job {
  id: string
  name: string
  customer_id?: string | null
  homeowner_code?: string | null
}

/** A database may lack the later columns. */
const COLUMNS = ['id, name, customer_id, homeowner_code', 'id, name, customer_id', 'id, name']

let jobs: Job[] = []

/** Offers the business's active jobs, those of the chosen customer first, and the one that the invoice already has. */
export async function fillJobs(): Promise<void> {
  const business = writing.business()
  const read = business ? await readJobs(business, chosen()) : []
  if (business !== writing.business()) return
  jobs = read
  const job = chosen()
  const customer = $('ib-customer')!.dataset.custId
  const theirs = jobs.filter(({ customer_id }) => customer && customer_id === customer)
  const others = jobs.filter((other) => !theirs.includes(other))
  draw(
    $('ib-job'),
    html`<option value="">No specific job</option>${
      theirs.length
        ? html`<optgroup label="This client’s projects">${theirs.map(option)}</optgroup>${
            others.length > 0 && html`<optgroup label="Other active projects">${others.map(option)}</optgroup>`
          }`
        : others.map(option)
    }`,
  )
  put('ib-job', job)
  tellReferral()
}

/** An invoice for a job that a homeowner referred may cost a fee. */
export function tellReferral(): void {
  const code = jobs.find(({ id }) => id === chosen())?.homeowner_code
  const note = $('ib-job-hoc')!
  note.hidden = !code
  note.textContent = code
    ? `Homeowner-referred job (code ${code}). If this invoice is paid online through Wrenfold, a connection fee applies at the published amounts — $0 today — and is itemised on your payment record. No fee for offline payments.`
    : ''
}

async function readJobs(business: string, job: string): Promise<Job[]> {
  const wanted = job ? `active.is.true,id.eq.${job}` : 'active.is.true'
  for (const columns of COLUMNS) {
    const { data } = await supa
      .from('jobs')
      .select(columns as 'id, name, customer_id, homeowner_code')
      .eq('employer', business)
      .or(wanted)
      .order('created_at')
    if (data) return data
  }
  return []
}

const chosen = () => $<HTMLSelectElement>('ib-job')!.value
const option = ({ id, name }: Job) => html`<option value="${id}">${name}</option>`
