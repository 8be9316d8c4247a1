import { supa } from '../../core/client'
import { html, type Markup } from '../../core/html'
import { readAll, readFor } from './reading'

export interface Working {
  name: string
  job?: string
}

const SHOWN = 8

/** Who is clocked in, and at which job. */
export async function readWorking(employer: string): Promise<Working[]> {
  const shifts = await readAll(() =>
    supa.from('time_entries').select('worker, job_id').eq('employer', employer).is('clock_out', null),
  )
  const [people, jobs] = await Promise.all([
    readFor(
      shifts.map(({ worker }) => worker),
      (ids) => supa.from('profiles').select('id, full_name, business').in('id', ids),
    ),
    readFor(
      shifts.flatMap(({ job_id }) => job_id ?? []),
      (ids) => supa.from('jobs').select('id, name').in('id', ids),
    ),
  ])
  return shifts.map(({ worker, job_id }) => {
    const person = people.find(({ id }) => id === worker)
    return {
      name: person?.full_name || person?.business || 'Worker',
      job: jobs.find(({ id }) => id === job_id)?.name ?? undefined,
    }
  })
}

/** Nothing while it is being read; null when it can't be. */
export function onTheClock(working?: Working[] | null): Markup {
  return html`<section class="panel on-the-clock">
    <h2>On the clock now</h2>
    ${working?.length ? html`<ul>${people(working)}</ul>` : html`<p class="muted">${noneShown(working)}</p>`}
    <button type="button" class="mini" data-cc-view="view-team-time">Crew time</button>
  </section>`
}

function people(working: Working[]): Markup {
  const more = working.length - SHOWN
  const shown = working.slice(0, SHOWN).map(({ name, job }) => html`<li><b>${name}</b>${job && ` · ${job}`}</li>`)
  return html`${shown}${more > 0 && html`<li>and ${more} more</li>`}`
}

function noneShown(working?: Working[] | null): string {
  if (working) return 'No one is clocked in right now.'
  return working === null ? 'Your crew could not be loaded. Reload to try again.' : '…'
}
