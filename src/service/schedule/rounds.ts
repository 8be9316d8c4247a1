/*
 * Turns the jobs and planned visits of one day into a list with a line per person. Both kinds are
 * first brought into the common shape `Stop`, then grouped by worker, so that sorting and drawing
 * need not know where a stop came from. People without a stop share one line at the end. The
 * `data-drag`, `data-drop` and `data-do` attributes are all that the markup tells about dragging
 * and clicking. A day without stops yields false instead of an empty list.
 */
import { fmtClock } from '../../business/hours'
import { type Person, whoWorks } from '../../business/people/people'
import { html, type Markup, theirs } from '../../core/html'
import { grouped } from '../../core/lists/grouped'
import { crewName } from './cards'
import type { Job, PlanVisit, Schedule } from './reading'
import { byStart } from './times'

interface Stop {
  id: string
  kind: 'job' | 'visit'
  name: string
  start?: string | null
  worker: string
  done: boolean
  fixed?: boolean
}

/** Who goes where on a day, a line for everybody: a stop dragged to another line is given to that person. */
export function roundsOf(
  jobs: Job[],
  visits: PlanVisit[],
  who: Pick<Schedule, 'people' | 'doubleBooked'>,
): Markup | false {
  const stops = [...jobs.map(jobStop), ...visits.map(visitStop)]
  if (stops.length === 0) return false
  const rounds = grouped(stops, ({ worker }) => worker)
  // Somebody on leave isn't offered as free, but still has a line above where a stop is already
  // theirs.
  const free = whoWorks(who.people).filter(
    ({ id, role, on_leave }) => role === 'worker' && !on_leave && !rounds.has(id),
  )
  // The empty worker id counts as 0 and a real one as 1, so unassigned stops come first (0 − 1 =
  // −1) and the names follow in alphabetical order.
  const known = [...rounds].sort(
    ([one], [other]) =>
      Number(Boolean(one)) - Number(Boolean(other)) || crewName(who, one).localeCompare(crewName(who, other)),
  )
  // Whoever drops something on a line must know which of two people of one name it is.
  const factOf = (worker: string) => {
    const fact = who.people.find(({ id }) => id === worker)?.told_apart_by
    return fact && html`<small>${fact}</small>`
  }
  const line = (worker: string, round: Stop[]) => html`<li data-drop="@${worker}">
    <b class="${!worker && 'nobody'}">${worker ? html`${theirs(crewName(who, worker))}${factOf(worker)}` : 'Unassigned'}</b>
    <span>${round.sort((one, other) => byStart(one.start, other.start)).map((stop) => chip(stop, who.doubleBooked.has(stop.id)))}</span></li>`
  return html`<ol class="rounds">
    ${known.map(([worker, round]) => line(worker, round))}
    ${free.length > 0 && html`<li class="free"><b>Free</b><span>${free.map(freePerson)}</span></li>`}
  </ol>`
}

const freePerson = ({ id, full_name, business, told_apart_by: fact }: Person) =>
  html`<span class="pill plain" data-drop="@${id}">${theirs(full_name || business || 'Crew')}${fact && ` · ${fact}`}</span>`

function chip({ id, kind, name, start, done, fixed }: Stop, clashes: boolean): Markup {
  return html`<button type="button" class="chip${done && ' done'}${clashes && ' clash'}" data-do="find" data-id="${id}"${
    !fixed && html` data-kind="${kind}" data-drag="${name}"`
  }>${start && html`<small>${fmtClock(start)}</small> `}<span data-no-tr>${name}</span></button>`
}

function jobStop({ id, job_id, name, customer_name, lead_worker, scheduled_start_time, work_done_at }: Job): Stop {
  // Null becomes the empty string, the one key under which `roundsOf` gathers what nobody leads.
  const worker = lead_worker ?? ''
  return {
    id,
    kind: 'job',
    name: customer_name || name,
    start: scheduled_start_time,
    worker,
    done: Boolean(work_done_at),
    fixed: Boolean(job_id),
  }
}

function visitStop({ key, plan, worker, record }: PlanVisit): Stop {
  // Without a record, or with one that is still 'planned', a visit can be dragged; any other
  // status fixes it.
  const fixed = Boolean(record) && record!.status !== 'planned'
  // No `start` is given, so `byStart` puts these after the jobs that have a time.
  return {
    id: key,
    kind: 'visit',
    name: plan.customer_name,
    worker: worker ?? '',
    done: record?.status === 'done',
    fixed,
  }
}
