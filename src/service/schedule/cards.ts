/*
 * Turns jobs, plan visits and customer requests into the markup of stops on a board, with the
 * buttons that fit how far each has come. Each card function works out the state from the stamps
 * and records it is given, then hands four pieces to card(), which lays them out. For jobs and
 * plan visits, steps() writes the keys of the further actions into the markup and furtherOf reads
 * them back from the button, so nothing has to be remembered here between drawing and choosing.
 * Clicks and saving happen elsewhere; the markup carries what they need in data attributes.
 */
import { workTime } from '../../business/calendar'
import { fmtClock } from '../../business/hours'
import { leaverMark } from '../../business/people/leaver'
import { nameAmong } from '../../business/people/people'
import { settingsOf } from '../../business/settings'
import { isOpen, isPlanned } from '../../business/visits/planned'
import { mapAddress } from '../../core/device/position'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { hasView } from '../../core/page'
import { pointOf } from '../../core/point'
import { actionsButton, onlyShows } from '../../core/sheet'
import { callAddress } from '../../core/web-address'
import type { Booking } from './bookings'
import type { Job, PlanVisit, Schedule } from './reading'

/**
 * The double bookings come with the caller: dayPanel replaces them with those worked out from that
 * one day's jobs, while drawDays passes the schedule as it is.
 */
type Who = Pick<Schedule, 'business' | 'people' | 'doubleBooked' | 'today'>

/**
 * The options made of these have no value attribute, so the word itself is what the select yields.
 * dispatch.ts sets 'quoted', 'contacted' and 'closed' too, and a word changed here alone would
 * leave those requests without a matching option.
 */
const STATUSES = ['new', 'contacted', 'quoted', 'closed']

/** What somebody is called on the board; whoever has left is just crew. */
export const crewName = ({ people }: Pick<Schedule, 'people'>, id?: string | null) =>
  nameAmong(people, id, 'Crew') ?? 'Crew'

/** From when to when, as far as that is known. */
function timesOf({ scheduled_start_time: start, scheduled_end_time: end }: Job): string {
  // An end without a start counts as unknown. The empty string is falsy, so jobCard falls back on
  // its "Job" label; a start without an end stands alone, with no dash.
  return start ? [start, end].map(fmtClock).filter(Boolean).join('–') : ''
}

/** One stop: when, what it is and how it stands, and what can be done about it. */
function card(attributes: Markup, when: Markup | string, what: Markup, actions: Markup): Markup {
  // showDrives finds a stop by the class "stop" and its data-id and puts the drive before it, so
  // the attributes handed in have to include data-id.
  return html`<li class="stop" ${attributes}><span class="when">${when}</span><div>${what}</div><div class="acts">${actions}</div></li>`
}

/** What a stop offers behind its "Actions", by what the board does then. */
const FURTHER = {
  move: '📅 Move',
  'move-visit': '📅 Move',
  'on-our-way': '🚗 Client: on our way',
  'write-report': '📝 Write report',
  'finish-report': '📝 Arrival note only — finish the wrap-up',
  'edit-report': '📝 Adjust visit report',
  report: '🖨️ Print report',
  'mail-report': '📧 Send report',
  invoice: '🧾 Invoice',
  'visit-record': '📂 Record',
  photos: '👁️ Photos',
  'service-record': '🖨️ Record',
  plan: '📂 Open in Recurring services',
  undo: '↩ Undo',
  'skip-visit': '🚫 Skip',
  unschedule: '📦 Unschedule',
  cancel: '🗑️ Cancel visit',
}
/**
 * Taken from the keys above, so a misspelt act in a list for steps() fails to compile instead of
 * showing up without a label.
 */
type Further = keyof typeof FURTHER

/** The next step of a stop, and the rest behind "Actions". */
function steps(name: string | null | undefined, next: Markup, further: (Further | false | null | undefined)[]): Markup {
  // Callers write their lists as conditions, so an act that doesn't apply arrives as false, null
  // or undefined and drops out here. The order of the rest is the order of the choices.
  const offered = further.filter((act) => typeof act === 'string')
  // Whoever may only look would find nothing behind the other.
  const act = offered.some((one) => onlyShows(FURTHER[one])) ? 'actions' : 'change'
  // The keys are joined by spaces and split at spaces again in furtherOf, so no key may contain
  // one.
  return html`${next} <span data-further="${offered.join(' ')}">${actionsButton(name || 'this visit', act)}</span>`
}

/** What the "Actions" of a stop offer: the board may be drawn anew while somebody chooses. */
export function furtherOf(button: HTMLElement): { act: string; label: string; danger: boolean; apart: boolean }[] {
  // The button has to be a direct child of the span that steps() draws. An empty list would come
  // back as one empty key without a label; that doesn't arise, because jobActs always offers
  // 'visit-record' and visitCard always offers 'plan'.
  const acts = button.parentElement!.dataset.further!.split(' ') as Further[]
  return acts.map((act) => ({ act, label: FURTHER[act], danger: act === 'cancel', apart: act === 'cancel' }))
}

/**
 * A row with a job_id is one day of a job: it gets no data-kind or data-drag, and at most a "Mark
 * done" button. Without a job_id the row is the job itself, and jobActs decides what it offers.
 * Lists that mix several days pass a date as "when" in place of the times.
 */
export function jobCard(
  job: Job,
  who: Who,
  when: Markup | string = timesOf(job) || html`<i data-ic=tool></i> Job`,
): Markup {
  const { id, job_id, name, customer_name, lead_worker, visit_no, address, work_done_at } = job
  // Still open from an earlier day. Dates are compared as text, which works as long as they are
  // written year first with padded months and days. A job for today is not left behind yet.
  const left = !work_done_at && job.scheduled_date! < who.today
  const clash = `${nameAmong(who.people, lead_worker, 'Crew') ?? 'This crew member'} has another visit at the same time — move one of them`
  return card(
    html`data-id="${id}" ${!job_id && html`data-kind="job" data-drag="${customer_name || name || 'Job'}"`}`,
    when,
    html`<b data-no-tr>${customer_name || '—'}</b> ${crewPill(who, lead_worker, !work_done_at)}
      ${who.doubleBooked.has(id) && html`<span class="pill overdue" title="${clash}"><span class="pic">⚠ </span>double-booked</span>`} ${stage(job, who)}
      <p><span data-no-tr>${name || 'Job'}</span>
        ${(visit_no || job_id) && recordButton(job)}
        ${mapChip(address, job)}</p>`,
    // A day that was done can be looked up; everything else happens where the job is by now.
    job_id ? html`${!work_done_at && button('finish-day', 'Mark done', DONE_THERE)}` : jobActs(job, left, who.today),
  )
}

/**
 * On a day of a job, data-job names the job it belongs to, since the card's data-id is the id of
 * the day's own row.
 */
function recordButton({ job_id, visit_no }: Job): Markup {
  return html`<button type="button" class="btn-pay" data-do="visit-record"${job_id && html` data-job="${job_id}"`} title="Open the visit record — timeline, report, photos, invoice">${visit_no || 'Record'}</button>`
}

/**
 * A job is in one of three states: left (undone, its day is over), ahead (undone, today or later)
 * or done. One button is the next step, and the list for steps() holds what else is possible.
 */
function jobActs(job: Job, left: boolean, today: string): Markup {
  const { work_done_at, customer_name, name, report_at, reported, invoice, scheduled_date, en_route_at, arrived_at } =
    job
  const isAhead = !work_done_at && !left
  const bills = hasView('view-invoices') && !invoice
  const isThere = isAhead && Boolean(arrived_at)
  // True only today and before anybody has set out or arrived. A job planned for tomorrow has
  // "Move" as its next step instead, with "on our way" among the further actions.
  const tells = isAhead && scheduled_date === today && !en_route_at && !arrived_at
  // The first match wins, so the order matters: a job left behind asks to be marked done even if
  // it is already billed, and an invoice comes before the steps of a visit that lies ahead. By the
  // time bills is tested, the work is known to be done.
  const next = () => {
    if (left) return button('finish', 'Mark done', 'It was done on its day, and nobody has said so')
    if (invoice) return button('visit-record', invoice, 'Billed — open the visit record to see the invoice')
    if (isThere) return button('finish', 'Mark done', DONE_THERE)
    if (tells) return button('on-our-way', 'Client: on our way', 'Email the client that your crew is on the way')
    if (isAhead) return button('move', 'Move', 'Push this visit to another day or time')
    if (bills) {
      return button(
        'invoice',
        '→ Invoice',
        'Draft invoice auto-filled from this visit — customer, service, price, visit #',
      )
    }
    // Done and not billed, but the page has no invoices view: there is no next step, just the
    // further actions.
    return html``
  }
  // A report_at without reported is an arrival note only, and leads to 'finish-report' once the
  // work is done. With neither, a finished job offers 'write-report'.
  const hasReport = Boolean(report_at && reported)
  // 'move' is listed exactly when next() doesn't already show it as the button, and 'invoice' is
  // listed just before the work is done, because afterwards it is the next step. A condition
  // changed in one place has to be changed in the other, or an action appears twice or not at all.
  return steps(customer_name || name, next(), [
    (!isAhead || tells || isThere || Boolean(invoice)) && 'move',
    isAhead && !tells && !isThere && 'on-our-way',
    hasReport && 'report',
    hasReport && 'edit-report',
    hasReport && 'mail-report',
    !hasReport && Boolean(work_done_at) && (report_at ? 'finish-report' : 'write-report'),
    bills && !work_done_at && 'invoice',
    'visit-record',
    isMarked(job) && 'undo',
    !work_done_at && !arrived_at && 'unschedule',
    !work_done_at && job.single && 'cancel',
  ])
}

const DONE_THERE = 'The work there is done, and the crew hasn’t said so'

/** Whether the office called it done, and nothing has come of that yet. */
const isMarked = ({ work_done_at, arrived_at, report_at, invoice }: Job) =>
  Boolean(work_done_at) && !arrived_at && !report_at && !invoice

function button(act: string, label: string, title: string): Markup {
  return html`<button type="button" class="mini" data-do="${act}" title="${title}">${label}</button>`
}

/** Who goes there, and whether somebody else has to because they have left. */
function crewPill(who: Pick<Schedule, 'people'>, id: string | null | undefined, liesAhead: boolean): Markup {
  // Returns before the leaver mark, which needs somebody to look up.
  if (!id) return html`<span class="pill unpaid">unassigned</span>`
  return html`<span class="pill plain" data-no-tr><i data-ic=user></i>${crewName(who, id)}</span>${liesAhead && leaverMark(who.people, id)}`
}

/** How far a visit has come. */
function stage(job: Job, who: Pick<Schedule, 'business' | 'people'>): Markup | false {
  // The furthest step is tested first and ends the search: a job with both en_route_at and
  // arrived_at reads "On site since", not "En route".
  const time = (at: string) => workTime(at, settingsOf(who.business))
  const { work_done_at, arrived_at, en_route_at, en_route_eta_min, client_confirmed_at, lead_worker } = job
  if (work_done_at) return html`<span class="pill paid"><span class="pic">✓ </span>Done ${time(work_done_at)}</span>`
  if (arrived_at) return html`<span class="pill paid">On site since ${time(arrived_at)}</span>`
  if (en_route_at) {
    // With an estimate of 15 this reads "En route · ~15 min"; without one, just "En route".
    return html`<span class="pill sent">En route${en_route_eta_min && ` · ~${en_route_eta_min} min`}</span>`
  }
  if (client_confirmed_at) {
    return html`<span class="pill paid" title="Crew reached the client — visit agreed">Client agreed ${time(client_confirmed_at)}</span>`
  }
  if (job.schedule_ack_at) {
    const by = nameAmong(who.people, job.schedule_ack_by, 'Crew')
    return html`<span class="pill paid"><span class="pic">✓ </span>Seen${by && ` by ${by}`}</span>`
  }
  // Nobody assigned means nobody who could have seen it, so there is no pill at all.
  return Boolean(lead_worker) && html`<span class="pill unpaid" title="Dispatched · crew notified">not seen</span>`
}

function mapChip(address?: string | null, place?: { lat?: number | null; lng?: number | null }): Markup | false {
  const point = pointOf(place)
  // Known coordinates win over the written address as the target of the link, for example
  // "1.5,2.5", while the chip still shows the address. Without an address there is no chip, even
  // if the point is known.
  const wanted = point ? `${point.lat},${point.lng}` : address
  return (
    Boolean(address) &&
    html`<a class="place" href="${mapAddress(wanted!)}" target="_blank" rel="noopener" data-no-tr><i data-ic=location></i>${address}</a>`
  )
}

/**
 * Cancelling is offered just for a job marked single, as in jobActs. The person's leaver mark is
 * asked for, because the work still lies ahead.
 */
export function undatedCard(
  { id, name, customer_name, lead_worker, single }: Job,
  who: Pick<Schedule, 'people'>,
): Markup {
  return card(
    html`data-id="${id}" data-kind="job" data-drag="${customer_name || name || 'Job'}"`,
    html`<span class="muted">No date</span>`,
    html`<b data-no-tr>${customer_name || name || '—'}</b> ${crewPill(who, lead_worker, true)}<p data-no-tr>${name || 'Job'}</p>`,
    html`${button('move', 'Schedule', 'Put this job on the calendar')}
      ${single && button('cancel', 'Cancel', 'Take it off the schedule and the crew’s phones for good')}`,
  )
}

/**
 * Unlike undatedCard it has no data-kind or data-drag, and it leaves out the pill when nobody was
 * assigned instead of saying "unassigned".
 */
export function archivedCard(job: Job, who: Pick<Schedule, 'people'>): Markup {
  const { id, name, customer_name, lead_worker, scheduled_date } = job
  return card(
    html`data-id="${id}"`,
    scheduled_date ? fmtDate(scheduled_date) : html`<span class="muted">No date</span>`,
    html`<b data-no-tr>${customer_name || name || '—'}</b> ${lead_worker && crewPill(who, lead_worker, false)}
      <p><span data-no-tr>${name || 'Job'}</span> ${recordButton(job)}</p>`,
    html`${button('restore', 'Restore', 'Put it back on the schedule')} ${button('delete', 'Delete', 'Delete this visit permanently')}`,
  )
}

/** A visit that a plan has on a day, or what became of it. */
export function visitCard(visit: PlanVisit, who: Pick<Schedule, 'business' | 'people' | 'today'>): Markup {
  // The day is where the visit stands now and the date where its plan had put it; if they differ,
  // the card says what it was moved from. The card can be dragged only while the visit is planned.
  const { key, plan, day, date, record, worker } = visit
  // A visit left behind has "Mark done" as its next step, so moving and skipping go among the
  // further actions, provided it is still planned. One that has been started gets neither.
  const isLeft = day < who.today && isOpen(visit)
  return card(
    html`data-id="${key}" ${isPlanned(visit) && html`data-kind="visit" data-drag="${plan.customer_name}"`}`,
    isLeft ? fmtDate(day) : html`<i data-ic=refresh></i> Visit`,
    html`<b data-no-tr>${plan.customer_name || '—'}</b> ${crewPill(who, worker, isPlanned(visit))} ${visitPill(record?.status)}
      ${record && onSite(record, who.business)} ${day !== date && html`<small class="moved">moved from ${fmtDate(date)}</small>`}
      <p><span data-no-tr>${plan.title || 'Service visit'}</span> ${mapChip(plan.address, plan)}</p>`,
    steps(plan.customer_name, visitStep(visit, isLeft), [
      isLeft && isPlanned(visit) && 'skip-visit',
      isLeft && isPlanned(visit) && 'move-visit',
      record?.pictured && 'photos',
      record?.status === 'started' && 'service-record',
      record && ['done', 'skipped'].includes(record.status) && !record.started_at && !record.invoiced && 'undo',
      'plan',
    ]),
  )
}

/**
 * Being left behind is tested before the status, so a started visit of an earlier day gets the
 * title about its day being over.
 */
function visitStep(visit: PlanVisit, isLeft: boolean): Markup {
  if (isLeft) return button('finish-visit', 'Mark done', 'It was done on its day, and nobody has said so')
  if (visit.record?.status === 'started') return button('finish-visit', 'Mark done', DONE_THERE)
  return isPlanned(visit)
    ? button('move-visit', 'Move', 'Give this visit another day or somebody else')
    : button('service-record', 'Record', 'Print the record of this visit')
}

function visitPill(status?: string): Markup {
  if (status === 'done') return html`<span class="pill paid"><span class="pic">✓ </span>Done</span>`
  if (status === 'started') return html`<span class="pill paid">On site</span>`
  if (status === 'skipped') return html`<span class="pill overdue">Skipped</span>`
  // Also for a visit whose record says 'planned', such as one that was moved, and for one without
  // a record.
  return html`<span class="pill plain">Recurring</span>`
}

function onSite({ started_at, completed_at }: NonNullable<PlanVisit['record']>, business: string): Markup {
  // A missing stamp drops out before joining, so a visit still under way shows its start without a
  // trailing dash.
  return html`<span class="muted">${[started_at, completed_at].flatMap((at) => (at ? workTime(at, settingsOf(business)) : [])).join(' – ')}</span>`
}

/**
 * Handed straight to map(), which also passes an index and the list; a second parameter added here
 * would receive the index.
 */
export function bookingCard({ id, name, service, detail, win, email, phone, address, status }: Booking): Markup {
  const choices = STATUSES.map((choice) => html`<option${choice === status && html` selected`}>${choice}</option>`)
  return card(
    html`data-id="${id}" data-kind="booking" data-drag="${name}"`,
    win || html`<span class="muted">Any time</span>`,
    html`<b data-no-tr>${name}</b>
      <p data-no-tr>${service}</p>${detail && html`<p class="written" data-no-tr>${detail}</p>`}
      <p>${phone && html`<a class="place" href="${callAddress(phone)}"><i data-ic=phone></i>${phone}</a>`}
        ${email && html`<a class="place" href="mailto:${email}"><i data-ic=mail></i>${email}</a>`} ${mapChip(address)}</p>`,
    html`<button type="button" class="mini strong" data-do="assign">⚡ Assign &amp; schedule</button>
      <select data-do="status" aria-label="Status of ${name}’s request">${choices}</select>
      ${button('customer', 'Customer', 'Add them to your customers')}`,
  )
}
