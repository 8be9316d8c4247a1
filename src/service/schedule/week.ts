/*
 * Draws the figures above the schedule and the strip of the next seven days, both from the same
 * `Schedule`. Jobs, visits and bookings are counted together by day. Days are compared as text,
 * which works because year, month and day stand in that order with leading zeros.
 */
import { dayAfter } from '../../business/calendar'
import { dateFormat, readDate } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Schedule } from './reading'

export function drawFigures({ jobs, visits, bookings, today }: Schedule): void {
  // This day is itself left out: with today the 4th, the 11th no longer counts, which matches the
  // seven cells of `drawWeek`.
  const week = dayAfter(today, 7)
  const days = [...jobs.map(({ scheduled_date }) => scheduled_date!), ...visits.map(({ day }) => day)]
  const scheduled = days.filter((day) => day === today)
  const toDispatch = bookings.filter(({ date }) => date && date >= today && date < week)
  // Bookings without a date drop out here, as they can't be late.
  const pastDue = [...days, ...bookings.map(({ date }) => date)].filter((day) => day && day < today)
  const fresh = bookings.filter(({ status }) => status === 'new')
  // The state colours a tile only when it counts something, so a zero stays plain.
  const tile = (label: string, { length }: unknown[], state = '') =>
    html`<div class="tile ${length > 0 && state}"><span>${label}</span><b>${length}</b></div>`
  draw(
    $('sched-figures'),
    html`${tile('Scheduled today', scheduled)}${tile('To dispatch (7d)', toDispatch, 'warn')}
      ${tile('Past due', pastDue, 'late')}${tile('New requests', fresh, 'warn')}`,
  )
}

const weekday = dateFormat({ weekday: 'short' })

/** The next seven days, each of which opens and takes what is dropped on it. */
export function drawWeek(schedule: Schedule): void {
  const { today, jobs, visits, bookings } = schedule
  const days = Array.from({ length: 7 }, (_, offset) => dayAfter(today, offset))
  const cells = days.map((day) => {
    const stops =
      jobs.filter(({ scheduled_date }) => scheduled_date === day).length +
      visits.filter((visit) => visit.day === day).length +
      bookings.filter(({ date }) => date === day).length
    const date = readDate(day)!
    // The same day serves the click (`data-day`) and the drop (`data-drop`).
    return html`<li><button type="button" data-do="day" data-day="${day}" data-drop="${day}" title="Open this day"${day === today && html` aria-current="date"`}>
      <span>${weekday.format(date)}</span><b>${date.getDate()}</b><small>${stops > 0 && `${stops} stop${stops === 1 ? '' : 's'}`}</small></button></li>`
  })
  draw($('sched-week'), html`${cells}`)
}
