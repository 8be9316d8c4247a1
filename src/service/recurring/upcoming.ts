/*
 * Draws the table of visits around today, with where each one stands and what can be done about
 * it. Both follow from the visit's record: `standing` turns its status into a label, and `actions`
 * picks the buttons that fit. The row carries the visit's key, by which `list.ts` finds the visit
 * again when a button is pressed.
 */
import { leaverMark } from '../../business/people/leaver'
import { nameAmong, type Person } from '../../business/people/people'
import { todayAt } from '../../business/settings'
import { isPlanned, type PlannedVisit } from '../../business/visits/planned'
import { mapLink } from '../../core/device/position'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { showPortion } from '../../core/lists/portion'
import { $ } from '../../core/page'
import { pointOf } from '../../core/point'
import type { Plan, Visit } from '../visits/plans'

export type Upcoming = PlannedVisit<Plan, Visit>

export function drawUpcoming(upcoming: Upcoming[], people: Person[]): void {
  // The 14 days are written out here but set by `AHEAD` in `list.ts`; change both together.
  const none = html`<tr data-nohit><td colspan="6">No visits scheduled in the next 14 days.</td></tr>`
  draw($('svc-visits'), upcoming.length ? html`${upcoming.map((visit) => visitRow(visit, people))}` : none)
  // Comes after the draw because it works on the rows that are now in the table.
  showPortion($('svc-visits')!)
}

function visitRow(visit: Upcoming, people: Person[]): Markup {
  // `date` is the day the plan had set and `day` the one on which the visit now stands. Where they
  // differ, the row shows the new day and names the old one.
  const { key, plan, date, day, worker } = visit
  return html`<tr data-id="${key}">
    <td class="date">${fmtDate(day)}${day !== date && html`<small class="moved">moved from ${fmtDate(date)}</small>`}</td>
    <td class="ac-title" data-no-tr><b>${plan.customer_name || '—'}</b></td>
    <td data-no-tr>${plan.title || '—'}</td>
    <td><div><span data-no-tr>${nameAmong(people, worker, 'Worker') ?? '—'}</span>${isPlanned(visit) && leaverMark(people, worker)}</div></td>
    <td>${standing(visit)}</td>
    <td><div class="acts">${actions(visit)}</div></td>
  </tr>`
}

/**
 * A visit without a record, or with one that is merely planned, falls to the default. There the
 * day decides: yesterday's is "still open", today's is still "scheduled".
 */
function standing({ record, day, plan }: Upcoming): Markup {
  switch (record?.status) {
    case 'done':
      return html`<span class="pill paid"><span class="pic">✓ </span>done</span> ${pointOf(record) && mapLink(record.lat, record.lng)}`
    case 'started':
      return html`<span class="pill paid">on site</span>`
    case 'skipped':
      return html`<span class="pill unpaid">skipped</span>`
    default:
      return day < todayAt(plan.employer)
        ? html`<span class="pill overdue">still open</span>`
        : html`<span class="pill sent">scheduled</span>`
  }
}

function actions(visit: Upcoming): Markup {
  if (isPlanned(visit)) {
    return html`<button type="button" class="mini" data-do="edit"><i data-ic=edit></i>Edit</button>
      <button type="button" class="mini" data-do="done">Mark done</button>
      <button type="button" class="mini" data-do="skip">Skip</button>`
  }
  // Past the check above a record is expected, since the status that makes a visit no longer
  // planned is kept there. A done visit offers Record and Undo, a started one Mark done and Undo,
  // a skipped one just Undo.
  const { status } = visit.record!
  return html`${status === 'done' && html`<button type="button" class="mini" data-do="record"><i data-ic=print></i>Record</button>`}
    ${status === 'started' && html`<button type="button" class="mini" data-do="done">Mark done</button>`}
    <button type="button" class="mini" data-do="undo">Undo</button>`
}
