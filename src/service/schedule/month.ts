/*
 * Draws a month as a grid of days, each with its number of stops and a coloured strip for those
 * who are loaded. Counts from the database are put together with planned visits and bookings from
 * the schedule, then grouped by day and, within a day, by worker. Reading a month far ahead also
 * extends the planned visits in the shared schedule, so they stay worked out for whoever uses it
 * next.
 */
import { daysBetween, weekdayOf } from '../../business/visits/dates'
import { isPlanned } from '../../business/visits/planned'
import { supa } from '../../core/client'
import { dateFormat, readDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { grouped } from '../../core/lists/grouped'
import { crewName } from './cards'
import type { Panel } from './day'
import { lookAhead, type Schedule } from './reading'
import { monthFrom } from './times'

const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']
const MOST_STRIPS = 4
const names = dateFormat({ month: 'long', year: 'numeric' })

/** Stops of somebody on a day. */
interface Load {
  day: string
  /**
   * Missing, `null` or empty when nobody is assigned; bookings are counted without a worker.
   */
  worker?: string | null
  stops: number
  done: number
}

export function monthName(offset: number, today: string): string {
  return names.format(readDate(monthFrom(today, offset)[0])!)
}

/** A month with the stops of every day and who is loaded with them. */
export async function monthPanel(offset: number, schedule: Schedule): Promise<Panel> {
  const days = monthFrom(schedule.today, offset)
  const loads = grouped(await readLoads(days, schedule), ({ day }) => day)
  // Returning an empty list from `flatMap` drops loads without a worker. The legend names
  // everybody of the month, also those whom a full cell hides behind its "+".
  const crew = new Set(days.flatMap((day) => loads.get(day) ?? []).flatMap(({ worker }) => worker || []))
  const markup = html`<section class="panel" id="sched-month">
    <header><h2><i data-ic=calendar></i> ${monthName(offset, schedule.today)}</h2>
      <div class="acts"><button type="button" class="mini" data-do="turn" data-by="-1" aria-label="Previous month">‹</button>
        <button type="button" class="mini" data-do="turn" data-by="1" aria-label="Next month">›</button>
        <button type="button" class="btn bare" data-do="close"><i data-ic=close></i>Close</button></div></header>
    <ol class="month">${WEEKDAYS.map((name) => html`<li class="head">${name}</li>`)}
      ${Array.from({ length: weekdayOf(days[0]!) }, () => html`<li></li>`)}
      ${days.map((day) => cell(day, loads.get(day) ?? [], schedule))}</ol>
    <p class="legend">${[...crew].map((id) => html`<span data-no-tr><i style="--hue:${crewHue(id)}"></i>${crewName(schedule, id)}</span>`)}</p>
    <p class="note">Tap any day — past days show everything that was done (visits, times, photos, invoices); future days show the plan. Colour strips = who's loaded that day.</p>
  </section>`
  return { markup }
}

async function readLoads(days: string[], schedule: Schedule): Promise<Load[]> {
  // Has to come before `visits` is taken out of the schedule, because it puts a new list there. A
  // month that ends 80 days from today raises a reach of 62 to 80; a past month changes nothing.
  lookAhead(schedule, daysBetween(schedule.today, days.at(-1)!))
  const { business, visits, bookings } = schedule
  const period = { p_from: days[0]!, p_to: days.at(-1)! }
  const { data, error } = await supa.rpc('month_load', { p_business: business, ...period })
  if (error) throw new Error(error.message)
  // Each planned visit or dated booking weighs one stop that isn't done, and is added to the rows
  // from the database. Bookings without a date belong to no cell and fall out.
  return [
    ...(data as Load[]),
    ...visits.filter(isPlanned).map(({ day, worker }) => ({ day, worker, stops: 1, done: 0 })),
    ...bookings.flatMap(({ date }) => (date ? { day: date, stops: 1, done: 0 } : [])),
  ]
}

const sum = (loads: Load[], part: 'stops' | 'done') => loads.reduce((total, load) => total + load[part], 0)

function cell(day: string, loads: Load[], schedule: Schedule): Markup {
  const [stops, done] = [sum(loads, 'stops'), sum(loads, 'done')]
  // Work without a worker is grouped under "" and gets no strip, though it still counts in
  // `stops`.
  const crew = [...grouped(loads, ({ worker }) => worker ?? '')].filter(([worker]) => worker)
  // Six workers give four strips and "+2". With fewer than four this is negative, and nothing is
  // shown for it.
  const more = crew.length - MOST_STRIPS
  const strips = crew.slice(0, MOST_STRIPS).map(([worker, theirs]) => strip(worker, sum(theirs, 'stops'), schedule))
  // `data-drop` holds the bare date, which `dropped` takes as another day for the same person.
  return html`<li><button type="button" data-do="day" data-day="${day}" data-drop="${day}"${day === schedule.today && html` aria-current="date"`}>
    <b>${Number(day.slice(-2))}</b>
    ${stops > 0 && html`<small>${stops} stop${stops > 1 && 's'}${done > 0 && html`<span class="pic"> · </span><span class="gain">${done} ✓</span>`}</small>`}
    <span class="loads">${strips}${more > 0 && html`<small>+${more}</small>`}</span>
  </button></li>`
}

function strip(worker: string, stops: number, schedule: Schedule): Markup {
  // One stop is 12 pixels wide and four are 24. Five would be 28 and are cut to 26, which is where
  // the class `full` takes over to mark a heavy day.
  const width = Math.min(26, 8 + 4 * stops)
  const title = `${crewName(schedule, worker)} — ${stops} stop${stops > 1 ? 's' : ''}`
  return html`<i title="${title}" style="--hue:${crewHue(worker)};inline-size:${width}px"${stops >= 5 && html` class="full"`}></i>`
}

/** Everybody keeps one colour. */
function crewHue(id: string): number {
  let hue = 0
  // The remainder keeps the number below 2 ** 32, so the next multiplication stays exact. "ab"
  // gives 97 * 31 + 98 = 3105, and so hue 225. Strip and legend agree because nothing but the id
  // goes in; two people may still share a hue.
  for (let at = 0; at < id.length; at++) hue = (hue * 31 + id.charCodeAt(at)) % 2 ** 32
  return hue % 360
}
