import { letDrag } from '../../core/dragging'
import { followView } from '../../core/follow-view'
import { draw, html } from '../../core/html'
import { publish, WF } from '../../core/namespace'
import { $, showView } from '../../core/page'
import { type View, view } from '../../core/view'
import { rescheduleVisit } from '../recurring/visit'
import { dayLabel, parseBooking } from './bookings'
import { dayPanel, type Panel } from './day'
import { drawDays, showMoreDays } from './days'
import { addCustomer, assignBooking, changeStatus, unschedule } from './dispatch'
import { dropped } from './dropping'
import { healAddresses } from './healing'
import { monthName, monthPanel } from './month'
import { moveJob } from './moving'
import { newVisit } from './new-visit'
import { editReport, invoiceVisit, mailReport, openRecord, printReport } from './paperwork'
import { readSchedule, type Schedule } from './reading'
import { keepInSight } from './sight'
import { tellClient } from './tell-client'
import { openPhotos, printVisit } from './visit-record'
import { drawFigures, drawWeek } from './week'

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

const CENTRED = { block: 'center', behavior: 'smooth' } as const

const board: View<Schedule> = view<Schedule>({
  id: 'view-schedule',
  unread: 'Your schedule could not be loaded.',
  read: readSchedule,
  draw(schedule) {
    drawFigures(schedule)
    drawWeek(schedule)
    keepInSight(() => drawDays(schedule))
    showOpened(schedule)
    healAddresses(schedule.jobs)
  },
  blank: () => $('sched-days')?.replaceChildren(),
  wire(element) {
    followView(element, board.load)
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
    more: (_id, schedule) => showMoreDays(schedule),
    find: (id) => document.querySelector(`#sched-day .stop[data-id="${CSS.escape(id)}"]`)?.scrollIntoView(CENTRED),
    show: (_id, _schedule, { dataset }) => showView(dataset.view!),
    move: (id, schedule) => moveJob(id, schedule),
    'move-visit'(key, { visits, people }) {
      const visit = visits.find((one) => one.key === key)
      // Somebody has moved it here meanwhile.
      return visit ? rescheduleVisit(visit, people) : true
    },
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
  const panel = await reading.catch((error): Panel => {
    console.warn(error)
    const markup = html`<section class="panel"><p class="msg err">${date} could not be loaded. Check your connection, then open it again.</p></section>`
    return { markup }
  })
  if (opened !== asked) return
  draw(place, panel.markup)
  panel.follow?.(place)
  if (fresh) place.scrollIntoView({ block: 'start', behavior: 'smooth' })
  WF._applyTerminology?.()
}

publish({ initSchedule, _parseBooking: parseBooking, _schedDayLabel: dayLabel })
