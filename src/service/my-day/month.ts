/*
 * Shows a crew member's month as a grid of days, with the chosen day's work listed below it. Jobs
 * come from what the page already holds, while recurring visits are read and merged here; both are
 * brought together anew on each draw. The shown month and the chosen day live in module variables,
 * which a click changes before it redraws. Turning the month draws at once with what is known and
 * then loads what was settled in the new one.
 */
import { fmtClock } from '../../business/hours'
import { supa } from '../../core/client'
import { dateFormat, fmtDate, readDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { stageOf } from './agenda'
import { type Day, daysBefore, daysOf, monthAt } from './calendar'
import { crew } from './crew'
import { directions, recordButton, reportButton } from './job-card'
import { knownRound, VISITS } from './round'
import { type Plan, type Stop, type Visit, withLater } from './route'

/** Months from this one; the month stays open and where it is while the page lives. */
let offset = 0
/**
 * The date whose work is listed, such as 2026-03-04; empty while no day is chosen.
 */
let chosen = ''

interface Recurring {
  plans: Plan[]
  visits: Visit[]
  unread?: true
}

/** A month of the person's work, to look ahead and to complete what was left behind. */
export const month = view<Recurring>({
  id: 'wk-month',
  ofRecord: true,
  // A failed reading becomes empty lists with a mark, so that the jobs are still drawn and the
  // calendar can say what is missing.
  read: () => readRecurring().catch(() => ({ plans: [], visits: [], unread: true })),
  draw(recurring, element) {
    const today = crew().today()
    const known = { ...recurring, jobs: crew().myJobs, person: crew().user.id }
    const days = daysOf(monthAt(offset, today), known, today)
    draw(element, calendar(days, recurring.unread))
  },
  respond: {
    back: () => turn(-1),
    on: () => turn(1),
    day: (_id, _data, { dataset }) => {
      chosen = dataset.day!
      // Redrawn before scrolling, since the list to scroll to is built from the chosen day.
      month.redraw()
      $('wk-mday')!.scrollIntoView({ block: 'nearest' })
    },
  },
})

/**
 * Hiding keeps the month and the chosen day, and each showing opens the view again.
 */
export async function toggleMonth(): Promise<void> {
  const place = $('wk-month')!
  place.hidden = !place.hidden
  draw($('wk-monthbtn'), pictured(place.hidden ? '🗓 Month view' : '🗓 Hide month'))
  if (!place.hidden) await month.open(crew().user.id)
}

function turn(by: number): Promise<void> {
  offset += by
  // The old choice lies outside the new month and would list nothing there.
  chosen = ''
  month.redraw()
  return month.load()
}

/** The person's round as the phone knows it, and what was settled in the month. */
async function readRecurring(): Promise<Recurring> {
  const { plans, visits } = await knownRound()
  // Without plans there is no id to ask for, so the query is skipped.
  if (!plans.length) return { plans, visits }
  const { first, end } = monthAt(offset, crew().today())
  // A visit belongs to a month by its own date or by the one it was moved to: one of 30 March
  // moved to 2 April is read for both months. The end is the next month's first day and is itself
  // left out.
  const settled = await supa
    .from(VISITS)
    .select('schedule_id, visit_date, moved_to, worker, status')
    .in(
      'schedule_id',
      plans.map(({ id }) => id),
    )
    .or(`and(visit_date.gte.${first},visit_date.lt.${end}),and(moved_to.gte.${first},moved_to.lt.${end})`)
    .throwOnError()
  // The round known on this phone goes over the answer field by field, so what was written here
  // and still waits is not hidden by an older row.
  return { plans, visits: withLater(settled.data as Visit[], visits) }
}

/**
 * Begins on Monday because daysBefore counts from there; a month that starts on a Sunday gets six
 * empty cells in front.
 */
const WEEK = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']

const months = dateFormat({ month: 'long', year: 'numeric' })

function calendar(days: Day[], unread?: true): Markup {
  const first = days[0]!.date
  const name = months.format(readDate(first)!)
  return html`<header><button type="button" class="btn quiet icon-only" data-do="back" aria-label="Previous month">‹</button>
      <h2>${name}</h2><button type="button" class="btn quiet icon-only" data-do="on" aria-label="Next month">›</button></header>
    ${unread && html`<p class="msg warn">Your recurring visits could not be loaded, so only your jobs are shown.</p>`}
    <div class="days">${WEEK.map((day) => html`<span class="weekday">${day}</span>`)}
      ${Array.from({ length: daysBefore(first) }, () => html`<span></span>`)}${days.map(cell)}</div>
    <div id="wk-mday">${days.filter(({ date }) => date === chosen).map(dayList)}</div>
    <p class="note">Your visits only — tap a day.</p>`
}

function cell({ date, count, done }: Day): Markup {
  const said = `${fmtDate(date)}: ${count} ${count === 1 ? 'visit' : 'visits'}${done ? `, ${done} done` : ''}`
  // The day's number is cut from the date, and Number drops the leading zero: 2026-03-04 shows 4.
  return html`<button type="button" data-do="day" data-day="${date}" class="${count > 0 && 'busy'}" aria-label="${said}"
    aria-pressed="${date === chosen}"${date === crew().today() && html` aria-current="date"`}><b>${Number(date.slice(8))}</b>
    ${count > 0 && html`<small>${count}${done > 0 && html` · <i>${done} ✓</i>`}</small>`}</button>`
}

function dayList({ date, jobs, visits }: Day): Markup {
  const lines = [...jobs.map(jobLine), ...visits.map(visitLine)]
  return html`<h3>${fmtDate(date)}</h3>${lines.length ? html`<ul class="rows">${lines}</ul>` : html`<p>Nothing this day.</p>`}`
}

function visitLine({ plan, record, day }: Stop): Markup {
  const tones: Record<string, string> = { done: 'paid', skipped: 'overdue' }
  const state = record?.status || 'planned'
  // A planned visit reads in three ways: before today it is still open, with or without a record;
  // from today on a record makes it planned, and one that only follows from its plan is recurring.
  const shown = state === 'planned' ? (day < crew().today() ? 'still open' : record ? 'planned' : 'recurring') : state
  return html`<li><div data-no-tr><b>${plan.title || 'Service visit'}</b><small>${plan.customer_name}</small></div>
    <span class="pill ${tones[state] ?? 'unpaid'}">${shown}</span></li>`
}

function jobLine(job: Day['jobs'][number]): Markup {
  const stage = stageOf(job)
  const about = [job.customer_name, fmtClock(job.scheduled_start_time)].filter(Boolean).join(' · ')
  // Work that is done or under way offers its report and record, other stages the way there. The
  // row carries no date of its own, and a day that is over gets no report button here.
  return html`<li data-id="${job.id}"><div data-no-tr><b>${job.name || 'Visit'}</b><small>${about}</small></div>
    <span class="pill ${stage === 'done' ? 'paid' : 'unpaid'}">${stage === 'done' && html`<span class="pic">✓ </span>`}${stage}</span>
    <div class="acts">${stage === 'done' || stage === 'on site' ? html`${!job.isOver && reportButton(job)}${recordButton(job)}` : directions(job)}</div></li>`
}
