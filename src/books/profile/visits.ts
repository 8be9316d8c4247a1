/*
 * Makes the table rows of the visits pane from two kinds of record: visits of recurring services,
 * and jobs that count as visits. Both give the same five cells: date, visit, times, status, and
 * proof with its buttons. The data-do values differ by kind, because profile.ts looks one id up
 * among the visits and the other among the jobs. Some buttons appear only if the function behind
 * them has been published on WF.
 */
import { workDate, workTime } from '../../business/calendar'
import { settingsOf } from '../../business/settings'
import { dayOfVisit } from '../../business/visits/planned'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { type Account, isVisit, type Job, type ServiceVisit } from './account'

/** Visits of recurring services first, then those to jobs. */
export function visitRows(account: Account): Markup[] {
  // Each group keeps the order of the account; the two are not merged by date.
  return [
    ...account.visits.map((visit) => serviceRow(visit, account)),
    ...account.jobs.filter(isVisit).map((job) => jobRow(job, account.billedJobs.has(job.id))),
  ]
}

function span(start: string | null, end: string | null, business: string): string {
  // A missing time leaves no gap or stray dash: a start alone is shown by itself, and neither
  // gives '—'.
  return [start, end].flatMap((at) => (at ? workTime(at, settingsOf(business)) : [])).join(' – ') || '—'
}

function button(act: string, hint: string, content: Markup): Markup {
  return html`<button type="button" class="mini" data-do="${act}" title="${hint}">${content}</button>`
}
const camera = (act: string) => button(act, 'Photo', html`<i data-ic=camera></i><span class="sr">Photo</span>`)

const TONES: Record<string, string> = { done: 'paid', skipped: 'overdue' }

function serviceRow(visit: ServiceVisit, { schedules }: Account): Markup {
  // The visit holds only the id of its schedule. If none is found, the row falls back to a general
  // title.
  const schedule = schedules.find(({ id }) => id === visit.schedule_id)
  // A visit without a status counts as done and gets the paid colour. Words other than done and
  // skipped are shown in the unpaid one.
  const status = visit.status || 'done'
  return html`<tr data-id="${visit.id}">
    <td class="date">${fmtDate(dayOfVisit(visit))}</td>
    <td data-no-tr><b>${schedule?.title || 'Service visit'}</b></td>
    <td class="id">${span(visit.started_at, visit.completed_at, visit.employer)}</td>
    <td><span class="pill ${TONES[status] ?? 'unpaid'}">${status}</span></td>
    <td><div class="acts">
      ${(visit.photo || visit.photo_before) && camera('service-photo')}
      ${button('service-record', 'Print the visit record', html`Record`)}
    </div></td>
  </tr>`
}

function jobRow(job: Job, isBilled: boolean): Markup {
  const { id, name, visit_no, scheduled_date, en_route_at, arrived_at, work_done_at } = job
  // The furthest stage reached wins. This time stands in for the date when the job was never
  // scheduled.
  const stamp = work_done_at || arrived_at || en_route_at
  // Finished work comes before arrival: with arrived_at alone the row says on site, and once
  // work_done_at is set it says done. With neither, it says en route.
  const [state, tone] = work_done_at ? ['done', 'paid'] : [arrived_at ? 'on site' : 'en route', 'unpaid']
  // The button needs a text even when the visit has no number.
  const record = visit_no || 'record'
  return html`<tr data-id="${id}">
    <td class="date">${scheduled_date ? fmtDate(scheduled_date) : workDate(stamp, settingsOf(job.employer))}</td>
    <td data-no-tr><b>${name || 'Job visit'}</b> ${WF.openVisitRecord ? button('job-record', 'Open the visit record', html`${record}`) : html`<small>${visit_no}</small>`}</td>
    <td class="id">${span(arrived_at, work_done_at, job.employer)}</td>
    <td><span class="pill ${tone}">${state}</span></td>
    <td><div class="acts">${work_done_at ? billing(isBilled) : '—'}${reporting(job)}
      ${(job.photo_after || job.photo_before) && camera('job-photo')}</div></td>
  </tr>`
}

function billing(isBilled: boolean): Markup {
  // Comes from the billed job ids that readAccount fetched, so a visit with an invoice does not
  // offer to write another.
  if (isBilled) return html`<span class="pill paid">invoiced</span>`
  return button(
    'bill',
    'Write the draft invoice of this visit',
    html`<i data-ic=receipt></i><span class="pic">🧾 </span>→ Invoice`,
  )
}

function reporting({ report_at, work_done_at }: Job): Markup | false {
  const pen = html`<i data-ic=edit></i><span class="sr">Adjust the report</span>`
  // Without a report, the only offer is to write one, and only after the work is done. Boolean
  // turns an empty time into false, which prints nothing.
  if (!report_at) {
    const hint = 'No report filed — write it from the office'
    return Boolean(work_done_at) && button('write-report', hint, html`<i data-ic=edit></i>Write report`)
  }
  const letter = html`<i data-ic=mail></i><span class="sr">Email the report</span>`
  // Adjusting uses the same action as writing and is always offered here; printing and mailing
  // depend on their functions being there.
  return html`${WF.printJobReport && button('print-report', 'Print the visit report', html`<i data-ic=clipboard></i>Report`)}
    ${button('write-report', 'Adjust the report (office edit)', pen)}
    ${WF.emailJobReport && button('mail-report', 'Email the visit report to the customer', letter)}`
}
