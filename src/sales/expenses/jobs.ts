import { supa } from '../../core/client'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { put } from '../fields'
import { business, idOf } from './desk'

interface Job {
  id: string
  name: string
  active?: boolean | null
}

/** A database may not tell which jobs are closed. */
const COLUMNS = ['id, name, active', 'id, name']

let jobs: Job[] = []

export const jobName = (id: string | null) => jobs.find((job) => job.id === id)?.name

/** Offers the jobs that an expense can be costed to, the closed ones apart. The one chosen stays. */
export async function offerJobs(): Promise<void> {
  const picker = $<HTMLSelectElement>(idOf('job'))
  if (!picker) return
  jobs = await readJobs(business())
  const chosen = picker.value
  const closed = jobs.filter(({ active }) => active === false)
  draw(
    picker,
    html`<option value="">No specific job</option>${jobs.filter((job) => !closed.includes(job)).map(option)}
      ${closed.length > 0 && html`<optgroup label="Closed jobs (for late receipts)">${closed.map(option)}</optgroup>`}`,
  )
  put(idOf('job'), chosen)
}

async function readJobs(business: string): Promise<Job[]> {
  for (const columns of COLUMNS) {
    const read = (from: number, to: number) =>
      supa
        .from('jobs')
        .select(columns as 'id, name, active')
        .eq('employer', business)
        .order('created_at')
        .order('id')
        .range(from, to)
    const found = await pageAll(read).catch(() => null)
    if (found) return found
  }
  return jobs
}

const option = ({ id, name }: Job) => html`<option value="${id}">${name}</option>`
