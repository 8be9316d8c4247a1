import { weekdayOf } from '../../business/visits/dates'
import { readDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { grouped } from '../../core/lists/grouped'
import { crewName } from './cards'
import { lookAhead, type Mark, readDays, type Schedule } from './reading'
import { monthFrom } from './times'

const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']
const MOST_STRIPS = 4
const names = new Intl.DateTimeFormat(undefined, { month: 'long', year: 'numeric' })

interface Stop {
  day: string
  worker?: string | null
  done: boolean
}

export function monthName(offset: number, today: string): string {
  return names.format(readDate(monthFrom(today, offset)[0])!)
}

/** A month with the stops of every day and who is loaded with them. */
export async function monthPanel(offset: number, schedule: Schedule): Promise<Markup> {
  const days = monthFrom(schedule.today, offset)
  const stops = grouped(await readStops(days, offset, schedule), ({ day }) => day)
  const crew = new Set([...stops.values()].flat().flatMap(({ worker }) => worker || []))
  return html`<section class="panel" id="sched-month">
    <header><h2><i data-ic=calendar></i> ${monthName(offset, schedule.today)}</h2>
      <div class="acts"><button type="button" class="mini" data-do="turn" data-by="-1" aria-label="Previous month">‹</button>
        <button type="button" class="mini" data-do="turn" data-by="1" aria-label="Next month">›</button>
        <button type="button" class="btn bare" data-do="close"><i data-ic=close></i>Close</button></div></header>
    <ol class="month">${WEEKDAYS.map((name) => html`<li class="head">${name}</li>`)}
      ${Array.from({ length: weekdayOf(days[0]!) }, () => html`<li></li>`)}
      ${days.map((day) => cell(day, stops.get(day) ?? [], schedule))}</ol>
    <p class="legend">${[...crew].map((id) => html`<span data-no-tr><i style="--hue:${crewHue(id)}"></i>${crewName(schedule, id)}</span>`)}</p>
    <p class="note">Tap any day — past days show everything that was done (visits, times, photos, invoices); future days show the plan. Colour strips = who's loaded that day.</p>
  </section>`
}

async function readStops(days: string[], offset: number, schedule: Schedule): Promise<Stop[]> {
  lookAhead(schedule, offset)
  const { jobs, visits: marks } = await readDays(schedule.business, days[0]!, days.at(-1)!)
  const dayOf = ({ moved_to, visit_date }: Mark) => moved_to || visit_date
  const happened = marks.filter((mark) => mark.status !== 'planned' || dayOf(mark) < schedule.today)
  return [
    ...jobs.map((job) => ({ day: job.scheduled_date!, worker: job.lead_worker, done: Boolean(job.work_done_at) })),
    ...happened.map((mark) => ({
      day: dayOf(mark),
      worker: mark.worker,
      done: (mark.status || 'done') === 'done',
    })),
    ...schedule.visits
      .filter(({ record }) => !record || record.status === 'planned')
      .map(({ day, worker }) => ({ day, worker, done: false })),
    ...schedule.bookings.flatMap(({ date }) => (date ? { day: date, done: false } : [])),
  ]
}

function cell(day: string, stops: Stop[], schedule: Schedule): Markup {
  const done = stops.filter((stop) => stop.done).length
  const loads = [...grouped(stops, ({ worker }) => worker ?? '')].filter(([worker]) => worker)
  const more = loads.length - MOST_STRIPS
  return html`<li><button type="button" data-do="day" data-day="${day}" data-drop="${day}"${day === schedule.today && html` aria-current="date"`}>
    <b>${Number(day.slice(-2))}</b>
    ${stops.length > 0 && html`<small>${stops.length} stop${stops.length > 1 && 's'}${done > 0 && html` · <span class="gain">${done} ✓</span>`}</small>`}
    <span class="loads">${loads.slice(0, MOST_STRIPS).map(([worker, { length }]) => strip(worker, length, schedule))}${more > 0 && html`<small>+${more}</small>`}</span>
  </button></li>`
}

function strip(worker: string, stops: number, schedule: Schedule): Markup {
  const width = Math.min(26, 8 + 4 * stops)
  const title = `${crewName(schedule, worker)} — ${stops} stop${stops > 1 ? 's' : ''}`
  return html`<i title="${title}" style="--hue:${crewHue(worker)};inline-size:${width}px"${stops >= 5 && html` class="full"`}></i>`
}

/** Everybody keeps one colour. */
export function crewHue(id: string): number {
  let hue = 0
  for (let at = 0; at < id.length; at++) hue = (hue * 31 + id.charCodeAt(at)) % 2 ** 32
  return hue % 360
}
