/*
 * Draws the board in three places: what is still open from earlier days, what waits for a date or
 * an invoice, and the days from today on. drawDays sorts one schedule into these and fills all
 * three on each call. How many days are visible is kept in this module, so showMoreDays raises the
 * number and draws again.
 */
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { grouped } from '../../core/lists/grouped'
import { $ } from '../../core/page'
import { dayLabel } from './bookings'
import { bookingCard, jobCard, undatedCard, visitCard } from './cards'
import type { Job, Schedule } from './reading'

const NOTHING = html`<section class="panel empty"><i data-ic=calendar></i>
  <p data-term-scope>No bookings yet. Requests from your <button type="button" class="btn-pay" data-do="show" data-view="view-quotes">quote &amp; service-request links</button> land here on the day the customer asked for — then hit ⚡ Assign &amp; schedule to send a crew.</p></section>`

/** From so many on, somebody may want to be done with all of them. */
const MANY = 4
const SETTLE = html`<button type="button" class="mini" data-do="settle">Clear all</button>`

/** Days that are drawn at once: a business with many plans has thousands of visits ahead. */
const WEEK = 7
/**
 * Counts days that have something on them, not calendar days, and outlives a redraw: after one
 * "Show later days" it stays at 14.
 */
let shown = WEEK

/** What lies ahead day by day, and beside it what still needs a day. */
export function drawDays(schedule: Schedule): void {
  const { today, jobs, visits, bookings, undated, unbilled } = schedule
  // These lists mix several days, so the card shows its date where the times would stand.
  const dated = (job: Job) => jobCard(job, schedule, fmtDate(job.scheduled_date))
  const left = [
    ...jobs.filter(({ scheduled_date }) => scheduled_date! < today).map(dated),
    ...visits.filter(({ day }) => day < today).map((visit) => visitCard(visit, schedule)),
  ]
  const past = bookings.filter(({ date }) => date && date < today).map(bookingCard)
  const backlog = bookings.filter(({ date }) => !date).map(bookingCard)
  const waiting = undated.map((job) => undatedCard(job, schedule))
  // The button to clear them appears from five entries on, since four is not yet more than MANY.
  draw(
    $('sched-past'),
    html`${section('⏰ Still open from earlier days — done, skipped or moved?', left, undefined, left.length > MANY && SETTLE)}${section('🔴 Past preferred date — not yet scheduled', past)}`,
  )
  draw(
    $('sched-tray'),
    html`${section('⏳ No date yet — put these on the calendar', waiting)}${section('📌 No preferred date given', backlog)}${section('🧾 Done on earlier days — on no invoice', unbilled.map(dated))}`,
  )
  // These are functions, not markup: the slice below runs just the first ones, so later days cost
  // no drawing.
  const days = daysOf(schedule)
  const more =
    days.length > shown && html`<button type="button" class="btn bare full" data-do="more">Show later days</button>`
  // Bookings count whatever their date, so a single request whose day has passed is enough to keep
  // the hint away.
  const isEmpty = days.length + bookings.length + left.length === 0
  draw($('sched-days'), isEmpty ? NOTHING : html`${days.slice(0, shown).map((make) => make())}${more}`)
}

export function showMoreDays(schedule: Schedule): void {
  shown += WEEK
  drawDays(schedule)
}

/** A section for every day that has something, made when it is drawn. */
function daysOf(schedule: Schedule): (() => Markup | false)[] {
  const { today, jobs, visits, bookings } = schedule
  const jobsOf = grouped(jobs, ({ scheduled_date }) => scheduled_date!)
  const visitsOf = grouped(visits, ({ day }) => day)
  // A request without a date is filed under the empty string, which sorts before any date and is
  // filtered out with the past days; drawDays lists it in the tray.
  const bookingsOf = grouped(bookings, ({ date }) => date ?? '')
  const dates = new Set([...jobsOf.keys(), ...visitsOf.keys(), ...bookingsOf.keys()])
  // The set holds a day once even if it has jobs, visits and bookings. Sorting as text gives the
  // order of time, because the year comes first.
  return [...dates]
    .filter((day) => day >= today)
    .sort()
    .map((day) => () => {
      const cards = [
        ...(jobsOf.get(day) ?? []).map((job) => jobCard(job, schedule)),
        ...(visitsOf.get(day) ?? []).map((visit) => visitCard(visit, schedule)),
        ...(bookingsOf.get(day) ?? []).map(bookingCard),
      ]
      return section(`📅 ${dayLabel(day, today)}`, cards, day)
    })
}

/**
 * Without cards there is no section, not even a heading. Passing a day adds data-drop, which of
 * the sections here just those for today and later get.
 */
function section(title: string, cards: Markup[], day?: string, act: Markup | false = false): Markup | false {
  return (
    cards.length > 0 &&
    html`<section class="panel stops"${day && html` data-drop="${day}"`}>
      <header><h2>${pictured(title)}</h2><span class="badge">${cards.length}</span>${act}</header><ul>${cards}</ul></section>`
  )
}
