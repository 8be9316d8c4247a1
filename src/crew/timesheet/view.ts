/*
 * Draws the timesheet for the pay period chosen on the page: where the hours come from, the
 * totals, one row for each shift, and the panel for signing. The period isn't stored but read from
 * the select each time, so table, totals and requests agree on it. Shifts come from countedShifts
 * and are narrowed twice, to the period for the table and then to those outside the warehouse for
 * signing. How well the hours are known, kept in crew, decides whether figures, dashes or a
 * signing panel appear. Buttons carry only a data-do name; the handlers are attached where the
 * view is wired.
 */
import { timeNote, workDate, workTime } from '../../business/calendar'
import { PP_LABEL } from '../../business/constants'
import { earnedIn } from '../../business/earned'
import { fmtHrs, hoursSoFar } from '../../business/hours'
import { correctionIn } from '../../business/hours-notes'
import { cadenceOf, hasOvertime, isSalary, paidHours, totalHours } from '../../business/pay'
import { isWithin, type Period, payPeriodRange } from '../../business/pay-period'
import { fmtDate, money } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { $ } from '../../core/page'
import { crew, ownTerms } from '../context'
import { countedShifts } from '../hours'
import { type Shift, WAREHOUSE } from '../shift'
import { attestationOf, lunchNote, mayDispute, splitText, statusOf } from './period'

export const CADENCES = { weekly: 'weekly', biweekly: 'bi-weekly', semimonthly: 'semi-monthly', monthly: 'monthly' }
/**
 * Turns a status into the class that colours its pill. Approved has no entry, because it gets a
 * pill of its own in statusCell.
 */
const PILLS = { flagged: 'overdue', pending: 'unpaid' }

/** The pay period that the timesheet shows. */
export function _mtRange(): Period {
  return payPeriodRange(cadenceOf(ownTerms()), $<HTMLSelectElement>('mt-period')!.value, crew.lunchCfg)
}

/** Its shifts, the newest first. */
export function _mtInPeriod(): Shift[] {
  // Used for signing: warehouse shifts are shown and paid here, but they are not part of what the
  // worker attests on this page.
  return countedInPeriod().filter(({ job_id }) => job_id !== WAREHOUSE)
}

/** The same with the hours in the warehouse, which are paid with them. */
export function countedInPeriod(): Shift[] {
  const period = _mtRange()
  return countedShifts().filter((shift) => isWithin(period, shift))
}

/** What it comes to, as the office counts it. */
export function sumsOfPeriod() {
  const { profile, lunchCfg } = crew
  // The sums take all counted shifts along with the period, not the list already narrowed to it,
  // so hours and pay are worked out from the same input.
  const [period, shifts] = [_mtRange(), countedShifts()]
  return { hours: paidHours(shifts, lunchCfg, period), ...earnedIn(period, profile, shifts, lunchCfg) }
}

export function drawTimesheet(): void {
  const shifts = countedInPeriod()
  // Both sources must have been read. If only the warehouse is missing, the sums would be too low
  // without saying so, and dashes are shown.
  const readable = crew.hoursFrom !== 'nowhere' && crew.warehouse !== null
  draw($('mt-source'), sourceNote())
  draw($('mt-totals'), html`${caption(_mtRange())}<div class="cards">${totals(shifts, readable)}</div>`)
  // Shifts that are known are listed even when a source is missing; the failure row appears only
  // when there is nothing to list.
  draw($('timesheet'), readable || shifts.length ? rows(shifts) : unreadable())
  // Signing needs hours fresh from the backend. A copy on the phone may lack shifts, and the
  // worker would attest to an incomplete period.
  draw($('mt-attest'), crew.hoursFrom === 'backend' ? attestPanel(_mtInPeriod()) : html``)
}

/** What the phone keeps may be less than the period had. */
function sourceNote(): Markup {
  if (crew.hoursFrom !== 'phone') return html``
  return html`<p class="msg warn">There is no connection, so you see what this phone remembers: your newest shifts. Totals may be missing some.</p>`
}

function caption({ firstDay, lastDay }: Period): Markup {
  // Empty when there is nothing to say about the zone, and then the second line is left out.
  const elsewhere = timeNote(crew.lunchCfg)
  return html`<p class="muted">${CADENCES[cadenceOf(ownTerms())]} pay period: ${fmtDate(firstDay)} – ${fmtDate(lastDay)}</p>
    ${elsewhere && html`<p class="muted">${elsewhere}</p>`}`
}

function totals(shifts: Shift[], readable: boolean): Markup {
  const { hours, amount, terms } = sumsOfPeriod()
  const salary = isSalary(terms)
  const pay = money(amount)
  // A tile shows a dash unless its figure is known. The salary tile passes true, so it keeps its
  // amount when the hours can't be read.
  const tile = (label: string, figure: string | number, known = readable) =>
    html`<span>${label}</span><b>${known ? figure : '—'}</b>`
  // The split by kind appears when overtime is switched on or the hours contain some anyway, for
  // example after it was switched off, but not for a salary.
  return html`<div class="tile">${tile('Period hours', fmtHrs(totalHours(hours)))}</div>
    ${(crew.otOn || hasOvertime(hours)) && !salary && html`<div class="tile three">${tile('Reg / OT / 2×', splitText(hours))}</div>`}
    <div class="tile">${salary ? tile(`Salary / ${PP_LABEL[cadenceOf(terms)]}`, pay, true) : tile('Est. gross', pay)}</div>
    <div class="tile">${tile('Shifts', shifts.length)}</div>`
}

function rows(shifts: Shift[]): Markup {
  if (!shifts.length) return html`<tr><td colspan="6">No shifts in this period.</td></tr>`
  return html`${shifts.map(row)}`
}

function unreadable(): Markup {
  return html`<tr><td colspan="6">Your shifts could not be loaded, so none are shown and the totals above are blank.
    <button type="button" class="mini" data-do="again">Try again</button></td></tr>`
}

function row(shift: Shift): Markup {
  const { clock_in, clock_out } = shift
  // A shift without an end gets the pill "open" in place of a finish time. The id on the row tells
  // which shift a button in it is meant for.
  return html`<tr data-id="${shift.id}">
    <td class="date">${workDate(clock_in, crew.lunchCfg)}</td>
    <td class="num ac-third">${workTime(clock_in, crew.lunchCfg)}</td>
    <td class="num ac-third">${clock_out ? workTime(clock_out, crew.lunchCfg) : html`<span><span class="pill sent">open</span></span>`}</td>
    <td class="num ac-third">${hoursCell(shift)}</td>
    <td><span>${theirs(crew.jobName[shift.job_id ?? '']) || '—'}${shift.cost_category && html`<small>${shift.cost_category}</small>`}</span></td>
    <td><div class="shift-state">${statusCell(shift)}</div></td>
  </tr>`
}

function hoursCell(shift: Shift): Markup {
  const lunch = lunchNote(shift, crew.lunchCfg)
  // An open shift has a figure too, its hours up to now. The small note appears only when a lunch
  // was deducted.
  return html`${fmtHrs(hoursSoFar(shift, crew.lunchCfg))}${lunch && html`<small title="Time worked minus the auto lunch deduction">${lunch}</small>`}`
}

function statusCell(shift: Shift): Markup {
  const status = statusOf(shift)
  if (!status) return html`—`
  const {
    approved,
    approved_at,
    attested_at,
    edited_at,
    task_notes,
    correction_notes,
    clock_out,
    worker_added,
    unsigned_at,
  } = shift
  // Set until the office approves a shift that the worker added; it switches the explanation below
  // on.
  const added = worker_added && !approved
  // A shift added by the worker is flagged as well and may carry a note, but nobody asked for a
  // fix there, so it must not read "fix requested".
  const asked = status === 'flagged' && correction_notes && !added
  // The parts are independent of each other: a shift can be approved and attested at once. Each
  // condition that fails leaves its part out. "Edit" needs a lead of at least one job, a finished
  // shift and no approval yet.
  return html`${status !== 'approved' && html`<span class="pill ${PILLS[status]}">${status}</span>`}
    ${approved && html`<span class="pill paid"><span class="pic">✓ </span>approved${approved_at && ` ${fmtDate(approved_at)}`}</span>`}
    ${attested_at && html`<span class="pill paid">attested</span>`}
    ${asked && html`<span class="pill unpaid" title="You asked the office to fix this shift — waiting on them.">fix requested</span>`}
    <div class="acts">${mayDispute(shift) && html`<button type="button" class="mini" data-do="fix">fix</button>`}
      ${crew.ledJobs.length > 0 && clock_out && !approved && html`<button type="button" class="mini" data-do="edit">Edit</button>`}</div>
    ${unsigned_at && html`<small class="wish">These hours changed after you signed them${approved ? '' : ' — please sign again'}.</small>`}
    ${added && html`<small>You added this shift. It counts toward your pay once the office approves it.</small>`}
    ${edited_at && status !== 'flagged' && html`<small title="The office corrected this shift.">Office adjusted ${fmtDate(edited_at)}${task_notes && ` · ${correctionIn(task_notes)}`}</small>`}`
}

function attestPanel(shifts: Shift[]): Markup {
  // The three counts are kept apart: with 42 shifts of which 2 are flagged, the button offers 40,
  // and the line beneath names the 2 as excluded.
  const { signed, unsigned, flagged } = attestationOf(shifts)
  const count = (number: number) => `${number} shift${number > 1 ? 's' : ''}`
  // False when nothing is flagged, which the templates below draw as nothing.
  const left =
    flagged > 0 &&
    html`<p class="muted">${flagged} flagged ${flagged > 1 ? 'shifts are' : 'shift is'} excluded — the office will fix ${flagged > 1 ? 'those' : 'that'} first.</p>`
  // Unsigned shifts come first: if even one is left, the panel asks for it, although others in the
  // period are signed already.
  if (unsigned) {
    return html`<section class="panel attest"><p>Review your hours above, then attest this period for payroll.</p>
      <button type="button" class="btn" id="mt-attest-btn" data-do="attest">Sign &amp; attest ${count(unsigned)}</button>
      <p class="msg" id="mt-attest-msg" role="status"></p>${left}</section>`
  }
  if (signed)
    return html`<div class="attest"><p class="msg ok">You've attested this period (${count(signed)}).</p>${left}</div>`
  // Nothing to sign and nothing signed: either all shifts are flagged, and only that is said, or
  // the period is empty.
  return html`${left && html`<div class="attest">${left}</div>`}`
}
