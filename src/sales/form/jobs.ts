import { supa } from '../../core/client'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { put, textIn } from '../fields'

export interface Job {
  id: string
  name: string
  customer_id?: string | null
  homeowner_code?: string | null
}

/** A database may lack the later columns. */
const COLUMNS = ['id, name, customer_id, homeowner_code', 'id, name, customer_id', 'id, name']

/**
 * Offers the business's active jobs in the form whose ids begin with the prefix: those of the chosen customer first, and
 * the one that the document already has. Answers them, or null when the form is about another business by now.
 */
export async function offerJobs(prefix: 'ib' | 'eb', business: () => string): Promise<Job[] | null> {
  const owner = business()
  const picker = `${prefix}-job`
  const jobs = owner ? await readJobs(owner, textIn(picker)) : []
  if (owner !== business()) return null
  const job = textIn(picker)
  const customer = $(`${prefix}-customer`)!.dataset.custId
  const theirs = jobs.filter(({ customer_id }) => customer && customer_id === customer)
  const others = jobs.filter((other) => !theirs.includes(other))
  draw(
    $(picker),
    html`<option value="">No specific job</option>${
      theirs.length
        ? html`<optgroup label="This client’s projects">${theirs.map(option)}</optgroup>${
            others.length > 0 && html`<optgroup label="Other active projects">${others.map(option)}</optgroup>`
          }`
        : others.map(option)
    }`,
  )
  put(picker, job)
  return jobs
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

const option = ({ id, name }: Job) => html`<option value="${id}">${name}</option>`
