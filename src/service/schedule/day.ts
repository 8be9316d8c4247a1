import { daysBetween } from '../../business/visits/dates'
import { dayOfVisit, visitAt, visitKey } from '../../business/visits/planned'
import { supa } from '../../core/client'
import { money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { money2 } from '../../core/money'
import { type Plan, plansOf } from '../visits/plans'
import { dayLabel } from './bookings'
import { bookingCard, crewName, jobCard, visitCard } from './cards'
import { showDrives } from './drives'
import { type Job, lookAhead, type PlanVisit, readDays, type Schedule } from './reading'
import { roundsOf } from './rounds'
import { byStart, doubleBooked } from './times'

/** What opens under the week, and what goes on once it stands there. */
export interface Panel {
  markup: Markup
  follow?: (place: HTMLElement) => unknown
}

/** All that a day holds, past or to come: who goes where, how it stands, and what was invoiced. */
export async function dayPanel(day: string, schedule: Schedule): Promise<Panel> {
  lookAhead(schedule, daysBetween(schedule.today, day))
  const [{ jobs, visits }, invoices] = await Promise.all([readDay(day, schedule), readInvoices(schedule.business, day)])
  const bookings = schedule.bookings.filter(({ date }) => date === day)
  const who = { ...schedule, doubleBooked: doubleBooked(jobs) }
  const cards = [
    ...inRounds(jobs, schedule).map((job) => jobCard(job, who)),
    ...visits.map((visit) => visitCard(visit, who)),
    ...bookings.map(bookingCard),
  ]
  const done = jobs.filter(({ work_done_at }) => work_done_at).length + visits.filter(isDone).length
  const total = jobs.length + visits.length + bookings.length
  const markup = html`<section class="panel stops" id="sched-day" data-drop="${day}">
    <header><h2><i data-ic=calendar></i> ${dayLabel(day, schedule.today)}</h2>
      ${total > 0 && html`<span class="pill ${done > 0 ? 'paid' : 'unpaid'}">${done} of ${total} done</span>`}
      <span data-tight></span>
      <button type="button" class="btn bare" data-do="close"><i data-ic=close></i>Close</button></header>
    ${roundsOf(jobs, visits, who)}
    <ul>${cards.length ? cards : html`<li class="note">Nothing on this day.</li>`}</ul>
    ${invoices.length > 0 && html`<p class="note">Invoiced that day: <b>${invoices.length}</b> — total <b>${money(invoices.reduce((sum, { amount }) => money2(sum + amount), 0))}</b></p>`}
  </section>`
  return { markup, follow: (place) => showDrives(place.firstElementChild!, jobs) }
}

const isDone = ({ record }: PlanVisit) => Boolean(record) && (record!.status || 'done') === 'done'

/** The dated jobs of a day, and its visits: those that something happened to, and from today on those still planned. */
async function readDay(day: string, schedule: Schedule): Promise<{ jobs: Job[]; visits: PlanVisit[] }> {
  const { jobs, visits: marks } = await readDays(schedule.business, day, day)
  const happened = marks.filter((mark) => dayOfVisit(mark) === day)
  const plans: Record<string, Plan> = Object.fromEntries(schedule.plans.map((plan) => [plan.id, plan]))
  // Some have ended since.
  Object.assign(plans, await plansOf(happened.filter(({ schedule_id }) => !plans[schedule_id])))
  const recorded = happened.flatMap((record): PlanVisit | [] => {
    const { schedule_id, visit_date, status } = record
    const plan = plans[schedule_id]!
    // Nobody goes any more to what was moved here before its plan ended.
    if (status === 'planned' && !plan.active && day >= schedule.today) return []
    return visitAt(plan, visit_date, record)
  })
  const known = new Set(marks.map(({ schedule_id, visit_date }) => visitKey(schedule_id, visit_date)))
  const planned = schedule.visits.filter((visit) => visit.day === day && !known.has(visit.key))
  return { jobs: jobs.filter(({ scheduled_date }) => scheduled_date === day), visits: [...recorded, ...planned] }
}

/** Everybody's jobs one after another, as they drive from one to the next. */
function inRounds(jobs: Job[], schedule: Schedule): Job[] {
  const name = ({ lead_worker }: Job) => (lead_worker ? crewName(schedule, lead_worker) : '')
  return jobs.toSorted(
    (one, other) =>
      name(one).localeCompare(name(other)) || byStart(one.scheduled_start_time, other.scheduled_start_time),
  )
}

async function readInvoices(business: string, day: string): Promise<{ amount: number }[]> {
  const { data, error } = await supa.from('invoices').select('amount').eq('owner', business).eq('issued_on', day)
  if (error) throw new Error(error.message)
  return data
}
