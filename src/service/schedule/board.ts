/*
 * Ties the schedule together: it loads the view, draws it and sends each click or drop to the
 * module that carries it out. `readSchedule` supplies one `Schedule`, from which the figures, the
 * week, the days and the opened panel are drawn, again every minute. The actions for a stop stand
 * in `stops`, which serves the buttons on the cards and the sheet behind "Actions" alike. Handlers
 * that need a booking or a recurring visit find it in the loaded schedule first.
 */
import { changeStatus } from '../../business/jobs/requests'
import { visitOf } from '../../business/visits/planned'
import { letDrag } from '../../core/dragging'
import { publish } from '../../core/namespace'
import { $, showView } from '../../core/page'
import { chooseAction } from '../../core/sheet'
import { type View, view } from '../../core/view'
import { finishVisit, reopenVisit, rescheduleVisit, type Standing, skipVisit } from '../recurring/visit'
import { tellMarked } from '../visits/undo'
import { dayLabel, parseBooking } from './bookings'
import { furtherOf } from './cards'
import { drawDays, showMoreDays } from './days'
import { addCustomer, assignBooking, cancelJob, keepJob, removeJob, unschedule } from './dispatch'
import { dropped } from './dropping'
import { healAddresses } from './healing'
import { finishDay, finishJob, moveJob, settleLeft, unfinishJob } from './moving'
import { newVisit } from './new-visit'
import { ARCHIVE, openUnderWeek, renewOpened } from './opened'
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

/** The month that was opened last, by its distance from this one. */
let month = 0

const CENTRED = { block: 'center', behavior: 'smooth' } as const

/** What can be done about a stop, from its card or behind its "Actions". */
const stops: Record<string, (id: string, schedule: Schedule, control: HTMLElement) => unknown> = {
  move: (id, schedule) => moveJob(id, schedule),
  // `finishJob` answers with how the job stood before, and the offer to take it back hands exactly
  // that to `unfinishJob`. Without such an answer nothing is offered and the result is false.
  // `board` is declared further down, which works because this runs on a click, after the module
  // has loaded.
  finish: async (id, { today }) => {
    const before = await finishJob(id, today)
    if (before) tellMarked('done', () => unfinishJob(id, before), board.load)
    return Boolean(before)
  },
  'finish-day': (id, { today }) => finishDay(id, today),
  // One button serves two kinds of stop. An id from which `visitOf` reads a visit date belongs to
  // a recurring visit and is reopened as planned; any other is taken for a job.
  undo: (id) => (visitOf(id).visit_date ? reopenVisit(id) : unfinishJob(id)),
  cancel: (id) => cancelJob(id, board.load),
  restore: (id) => keepJob(id, true),
  delete: (id) => removeJob(id),
  'move-visit': (key, schedule) => settle(key, schedule, rescheduleVisit),
  'finish-visit': (key, schedule) => settle(key, schedule, (visit) => finishVisit(visit, board.load)),
  'skip-visit': (key, schedule) => settle(key, schedule, (visit) => skipVisit(visit, board.load)),
  unschedule,
  // Bookings are looked up by id in the schedule, and `named` takes for granted that the id is
  // among them.
  assign: (id, schedule) => assignBooking(named(id, schedule), schedule),
  // The control here is the select itself, whose value is the new status.
  status: (id, _schedule, choice) => changeStatus(id, (choice as HTMLSelectElement).value),
  customer: (id, schedule) => addCustomer(named(id, schedule), schedule.business),
  'on-our-way': (id, { business }) => tellClient(id, business),
  'visit-record': (id, _schedule, { dataset }) => openRecord(dataset.job ?? id),
  report: (id) => printReport(id),
  'edit-report': (id) => editReport(id),
  'write-report': (id) => editReport(id),
  'finish-report': (id) => editReport(id),
  'mail-report': (id) => mailReport(id),
  invoice: (id) => invoiceVisit(id),
  photos: openPhotos,
  plan: () => showView('view-services'),
  'service-record': printVisit,
}

const board: View<Schedule> = view<Schedule>({
  id: 'view-schedule',
  unread: 'Your schedule could not be loaded.',
  read: readSchedule,
  draw(schedule) {
    drawFigures(schedule)
    drawWeek(schedule)
    keepInSight(() => drawDays(schedule))
    renewOpened(schedule)
    healAddresses(schedule.jobs)
  },
  blank: () => $('sched-days')?.replaceChildren(),
  // The crew goes on from stage to stage, and nobody is told of each.
  every: 60_000,
  wire(element) {
    // `board.data` is read at the moment of the drop, not when the dragging is set up, so that a
    // drop is judged by the latest load. The board reloads only if `dropped` reports a change.
    letDrag(element, async (thing, onto) => {
      if (await dropped(thing, onto, board.data!)) await board.load()
    })
    // Published while wiring, so other code finds this dialog only once the view has been set up.
    publish({ newVisitDialog: (prefill) => newVisit(board, prefill) })
    window.__reloadSchedule = board.load
  },
  respond: {
    new: () => newVisit(board),
    // `openUnderWeek` tells by its one string what to open: a distance in months, a day, the
    // archive, or nothing when it is empty. This sets the distance back to 0, the current month.
    month: () => openUnderWeek(String((month = 0))),
    // The button's `by` is added to the distance kept in `month`: from 0, a "1" leads to 1, and a
    // "-1" after that back to 0.
    turn: (_id, _schedule, { dataset }) => openUnderWeek(String((month += Number(dataset.by)))),
    day: (_id, _schedule, { dataset }) => openUnderWeek(dataset.day!),
    close: () => openUnderWeek(''),
    archive: () => openUnderWeek(ARCHIVE),
    settle: (_id, { business }) => settleLeft(business),
    more: (_id, schedule) => showMoreDays(schedule),
    // The id goes into a selector and is escaped, as characters such as a colon would otherwise
    // break it. If no such stop is drawn, nothing scrolls.
    find: (id) => document.querySelector(`#sched-day .stop[data-id="${CSS.escape(id)}"]`)?.scrollIntoView(CENTRED),
    show: (_id, _schedule, { dataset }) => showView(dataset.view!),
    actions: offerFurther,
    change: offerFurther,
    ...stops,
  },
})

/** What a stop offers behind its "Actions". */
function offerFurther(id: string, schedule: Schedule, button: HTMLElement): Promise<unknown> {
  // The sheet takes its title from the card's bold text. Each `act` from `furtherOf` has to be a
  // key of `stops`, or choosing it would throw. The action receives the "Actions" button as its
  // control, so what it reads from `dataset` must be on that button.
  return chooseAction(
    button.closest('.stop')!.querySelector('b')!.textContent,
    furtherOf(button).map(({ act, ...offered }) => ({ ...offered, run: () => stops[act]!(id, schedule, button) })),
  )
}

/** Somebody may have settled it or moved it here meanwhile: then there is something new to see. */
function settle(
  key: string,
  { visits }: Schedule,
  change: (visit: Standing) => Promise<boolean>,
): Promise<boolean> | true {
  // Searches the recurring visits alone; the id of a job is not found here.
  const visit = visits.find((one) => one.key === key)
  return visit ? change(visit) : true
}

const initSchedule = ({ id }: { id: string }) => board.open(id)
const named = (id: string, { bookings }: Schedule) => bookings.find((booking) => booking.id === id)!

publish({ initSchedule, _parseBooking: parseBooking, _schedDayLabel: dayLabel })
