import { dayAfter } from '../../business/calendar'
import { letDrag } from '../../core/dragging'
import { readDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { grouped } from '../../core/lists/grouped'
import { publish, WF } from '../../core/namespace'
import { $, showView } from '../../core/page'
import { type View, view } from '../../core/view'
import { rescheduleVisit } from '../recurring/visit'
import { dayLabel, parseBooking } from './bookings'
import { bookingCard, jobCard, undatedCard, visitCard } from './cards'
import { dayPanel } from './day'
import { addCustomer, assignBooking, changeStatus, unschedule } from './dispatch'
import { dropped } from './dropping'
import { healAddresses } from './healing'
import { monthName, monthPanel } from './month'
import { moveJob } from './moving'
import { newVisit } from './new-visit'
import { editReport, invoiceVisit, mailReport, openRecord, printReport } from './paperwork'
import { figuresOf, readSchedule, type Schedule } from './reading'
import { tellClient } from './tell-client'
import { openPhotos, printVisit } from './visit-record'

declare module '../../core/namespace' {
  interface Namespace {
    initSchedule?: typeof initSchedule
    _parseBooking?: typeof parseBooking
    _schedDayLabel?: typeof dayLabel
  }
}

declare global {
  interface Window {
    __reloadSchedule?: () => Promise<void>
  }
}

/** What lies open under the week: one day, or a month by its distance from this one. */
type Opened = { day: string } | { month: number } | null
let opened: Opened = null
let month = 0

const board: View<Schedule> = view<Schedule>({
  id: 'view-schedule',
  unread: 'Your schedule could not be loaded.',
  read: readSchedule,
  draw(schedule) {
    drawFigures(schedule)
    drawWeek(schedule)
    drawDays(schedule)
    showOpened(schedule)
    healAddresses(schedule.jobs)
  },
  wire(element) {
    letDrag(element, async (thing, onto) => {
      if (await dropped(thing, onto, board.data!)) await board.load()
    })
    publish({ newVisitDialog: (prefill) => newVisit(board, prefill) })
    window.__reloadSchedule = board.load
  },
  respond: {
    new: () => newVisit(board),
    month: (_id, schedule) => open({ month: (month = 0) }, schedule),
    turn: (_id, schedule, { dataset }) => open({ month: (month += Number(dataset.by)) }, schedule),
    day: (_id, schedule, { dataset }) => open({ day: dataset.day! }, schedule),
    close: (_id, schedule) => open(null, schedule),
    more: showMoreDays,
    find: (id) => $(`stop-${id}`)?.scrollIntoView({ block: 'center', behavior: 'smooth' }),
    show: (_id, _schedule, { dataset }) => showView(dataset.view!),
    move: (id, schedule) => moveJob(id, schedule),
    'move-visit': (key, { visits, people }) => rescheduleVisit(visits.find((visit) => visit.key === key)!, people),
    unschedule,
    assign: (id, schedule) => assignBooking(named(id, schedule), schedule),
    status: (id, _schedule, choice) => changeStatus(id, (choice as HTMLSelectElement).value),
    customer: addCustomer,
    'on-our-way': (id, { business }) => tellClient(id, business),
    'visit-record': (id) => openRecord(id),
    report: (id) => printReport(id),
    'edit-report': (id) => editReport(id),
    'mail-report': (id) => mailReport(id),
    invoice: (id) => invoiceVisit(id),
    photos: openPhotos,
    'service-record': printVisit,
  },
})

const initSchedule = ({ id }: { id: string }) => board.open(id)
const named = (id: string, { bookings }: Schedule) => bookings.find((booking) => booking.id === id)!

function open(next: Opened, schedule: Schedule): Promise<void> | undefined {
  opened = next
  return showOpened(schedule, true)
}

/** What lies open is read by itself; somebody may open something else meanwhile. */
async function showOpened(schedule: Schedule, fresh = false): Promise<void> {
  const asked = opened
  const place = $('sched-open')!
  for (const cell of $('sched-week')!.querySelectorAll<HTMLElement>('[data-day]')) {
    cell.ariaPressed = String(asked !== null && 'day' in asked && asked.day === cell.dataset.day)
  }
  if (!asked) return place.replaceChildren()
  const date = 'day' in asked ? asked.day : monthName(asked.month, schedule.today)
  if (fresh && !place.hasChildNodes())
    draw(place, html`<section class="panel"><p class="note">Loading ${date}…</p></section>`)
  const reading = 'day' in asked ? dayPanel(asked.day, schedule) : monthPanel(asked.month, schedule)
  const drawn = await reading.catch((error) => {
    console.warn(error)
    return html`<section class="panel"><p class="msg err">${date} could not be loaded. Check your connection, then open it again.</p></section>`
  })
  if (opened !== asked) return
  draw(place, drawn)
  if (fresh) place.scrollIntoView({ block: 'start', behavior: 'smooth' })
  WF._applyTerminology?.()
}

function drawFigures(schedule: Schedule): void {
  const { today, toDispatch, pastDue, fresh } = figuresOf(schedule)
  const tile = (label: string, figure: number, state = '') =>
    html`<div class="tile ${figure > 0 && state}"><span>${label}</span><b>${figure}</b></div>`
  draw(
    $('sched-figures'),
    html`${tile('Scheduled today', today)}${tile('To dispatch (7d)', toDispatch, 'waiting')}
      ${tile('Past due', pastDue, 'warn')}${tile('New requests', fresh, 'waiting')}`,
  )
}

const weekday = new Intl.DateTimeFormat(undefined, { weekday: 'short' })

function drawWeek(schedule: Schedule): void {
  const { today, jobs, visits, bookings } = schedule
  const days = Array.from({ length: 7 }, (_, offset) => dayAfter(today, offset))
  const cells = days.map((day) => {
    const stops =
      jobs.filter(({ scheduled_date }) => scheduled_date === day).length +
      visits.filter((visit) => visit.day === day).length +
      bookings.filter(({ date }) => date === day).length
    const date = readDate(day)!
    return html`<li><button type="button" data-do="day" data-day="${day}" data-drop="${day}" title="Open this day"${day === today && html` aria-current="date"`}>
      <span>${weekday.format(date)}</span><b>${date.getDate()}</b><small>${stops > 0 && `${stops} stop${stops === 1 ? '' : 's'}`}</small></button></li>`
  })
  draw($('sched-week'), html`${cells}`)
}

function drawDays(schedule: Schedule): void {
  const { today, bookings, undated } = schedule
  const past = bookings.filter(({ date }) => date && date < today)
  const backlog = bookings.filter(({ date }) => !date)
  draw($('sched-past'), html`${section('🔴 Past preferred date — not yet scheduled', past.map(bookingCard))}`)
  draw(
    $('sched-tray'),
    html`${section(
      '⏳ No date yet — put these on the calendar',
      undated.map((job) => undatedCard(job, schedule)),
    )}${section('📌 No preferred date given', backlog.map(bookingCard))}`,
  )
  days = daysOf(schedule)
  draw($('sched-days'), days.length || bookings.length ? html`` : NOTHING)
  showMoreDays()
}

const NOTHING = html`<section class="panel empty"><i data-ic=calendar></i>
  <p>No bookings yet. Requests from your <button type="button" class="btn-pay" data-do="show" data-view="view-quotes">quote &amp; service-request links</button> land here on the day the customer asked for — then hit ⚡ Assign &amp; schedule to send a crew.</p></section>`

function section(title: string, cards: Markup[], day?: string): Markup | false {
  return (
    cards.length > 0 &&
    html`<section class="panel stops"${day && html` data-drop="${day}"`}>
      <header><h2>${pictured(title)}</h2><span class="badge">${cards.length}</span></header><ul>${cards}</ul></section>`
  )
}

/** Days that are drawn at once: a business with many plans has thousands of visits ahead. */
const WEEK = 7
let days: (() => Markup | false)[] = []

/** A section for every day that has something, made when it is drawn. */
function daysOf(schedule: Schedule): typeof days {
  const { today, jobs, visits, bookings } = schedule
  const jobsOf = grouped(jobs, ({ scheduled_date }) => scheduled_date!)
  const visitsOf = grouped(visits, ({ day }) => day)
  const bookingsOf = grouped(bookings, ({ date }) => date ?? '')
  const dates = new Set([...jobsOf.keys(), ...visitsOf.keys(), ...bookingsOf.keys()])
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

function showMoreDays(): void {
  const list = $('sched-days')!
  list.querySelector(':scope > .btn')?.remove()
  const next = days.splice(0, WEEK)
  const more =
    days.length > 0 && html`<button type="button" class="btn bare full" data-do="more">Show later days</button>`
  list.insertAdjacentHTML('beforeend', html`${next.map((make) => make())}${more}`.text)
}

publish({ initSchedule, _parseBooking: parseBooking, _schedDayLabel: dayLabel })
