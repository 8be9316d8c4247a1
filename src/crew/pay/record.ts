/*
 * Builds the printable record of one pay period from what the timesheet already holds. The entry
 * point settles whether there are shifts and what the business is called, then hands finished
 * markup to the print area. Period, shifts and sums come from the timesheet's own functions, so
 * paper and screen rest on the same figures. The helpers below add the attestation line, a table
 * row for each shift and the place of its clock-in.
 */
import { workDate, workTime } from '../../business/calendar'
import { fmtHrs, hoursSoFar } from '../../business/hours'
import { cadenceOf, hasOvertime, isSalary, rateOf, totalHours } from '../../business/pay'
import { mapAddress } from '../../core/device/position'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { distanceText } from '../../core/point'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { crew, ownTerms } from '../context'
import type { Shift } from '../shift'
import { lunchNote, splitText, statusOf } from '../timesheet/period'
import { _mtInPeriod, _mtRange, CADENCES, countedInPeriod, sumsOfPeriod } from '../timesheet/view'

/** Opens the person's own record of the pay period that the timesheet shows. */
export async function _printMyShiftRecord(): Promise<void> {
  const shifts = countedInPeriod()
  if (!shifts.length) return toast('No shifts in this period to open.')
  // The phone knows it without signal.
  const { business_name, brand_name } = crew.lunchCfg
  // The names are tried in order, and an empty one counts as none. Only when both are blank is
  // another area asked, and that can come back without a name.
  const business = business_name || brand_name || (await run('_bizName', crew.profile.employer!))
  if (!business) {
    return toast("This document can't be opened now: the connection dropped. Try again when there is signal.")
  }
  void run('_printDoc', `${crew.profile.full_name || 'Worker'} — pay stub`, record(shifts, business))
}

/**
 * The rows come from the shifts passed in, but the totals come from the period's sums. Whoever
 * changes which shifts count has to keep the two in step.
 */
function record(shifts: Shift[], business: string): Markup {
  const { profile, otOn } = crew
  const { full_name, trade, level } = profile
  const name = full_name || 'Worker'
  const cadence = CADENCES[cadenceOf(ownTerms())]
  const period = _mtRange()
  // The terms belong to the sums, so the printed rate and the choice between salary and estimated
  // gross fit the amount beside them.
  const { hours, amount, terms } = sumsOfPeriod()
  const rate = rateOf(terms)
  const salary = isSalary(terms)
  const fact = (label: string, value: string | Markup) => html`<tr><th>${label}</th><td>${value}</td></tr>`
  const heads = ['Date', 'In', 'Out', 'Hours', 'Job', 'Location', 'Status']
  return html`<div class="hdr">
      <div><h1 data-no-tr>${name}</h1><div class="muted">Pay stub &amp; work record — ${business}</div></div>
      <div class="muted r">Printed ${fmtDate(new Date())}</div>
    </div>
    <table><tbody>${fact('Worker', html`<b data-no-tr>${name}</b>`)}${fact('Trade', [trade, level].filter(Boolean).join(' · ') || '—')}
      ${rate && fact('Pay rate', rate)}
      ${fact('Pay period', `${cadence} · ${fmtDate(period.firstDay)} – ${fmtDate(period.lastDay)}`)}</tbody></table>
    ${attestation(_mtInPeriod(), name)}
    <h2>Shifts this period</h2>
    <table><thead><tr>${heads.map((head) => html`<th>${head}</th>`)}</tr></thead><tbody>${shifts.map(row)}
      <tr class="tot"><td colspan="3">Total (closed shifts)</td><td>${fmtHrs(totalHours(hours))}</td><td colspan="3"></td></tr></tbody></table>
    <h2>Pay period totals</h2>
    <table><tbody>${fact('Period hours', html`<b>${fmtHrs(totalHours(hours))}</b>`)}
      ${(otOn || hasOvertime(hours)) && !salary && fact('Reg / OT×1.5 / OT×2', splitText(hours))}
      ${fact(salary ? `Salary (per ${cadence})` : 'Estimated gross', html`<b>${money(amount)}</b>`)}</tbody></table>
    <p class="muted">Your own record of hours worked, kept for your files. “Estimated gross” reflects hours &amp; the pay rate on file in this app — your actual pay may include items recorded outside it. Locations shown are the GPS check at clock-in.</p>
    <div class="sign"><div>Worker signature</div><div>Supervisor</div></div>`
}

/**
 * Gives the line only if there is a closed shift and each closed one is attested. Shifts still
 * open are passed over: two attested ones and an open one give the line, while one closed shift
 * without attestation withholds it. The date is that of the first closed shift in the list.
 */
function attestation(shifts: Shift[], name: string): Markup | false {
  const closed = shifts.filter(({ clock_out }) => clock_out)
  if (!closed.length || closed.some(({ attested_at }) => !attested_at)) return false
  return html`<p><b>Attested by ${name} on ${fmtDate(closed[0]!.attested_at)} — I affirm the hours below are accurate.</b></p>`
}

function row(shift: Shift): Markup {
  const { clock_in, clock_out, job_id, attested_at, approved } = shift
  const lunch = lunchNote(shift, crew.lunchCfg)
  // Attested outranks approved, so a shift that is both reads "attested". The general status is
  // asked for only when it is neither.
  const status = attested_at ? 'attested' : approved ? 'approved' : statusOf(shift)
  return html`<tr><td class="whole">${workDate(clock_in, crew.lunchCfg)}</td><td class="whole">${workTime(clock_in, crew.lunchCfg)}</td><td class="whole">${clock_out ? workTime(clock_out, crew.lunchCfg) : 'open'}</td>
    <td>${fmtHrs(hoursSoFar(shift, crew.lunchCfg))}${lunch && html`<div class="muted">${lunch}</div>`}</td><td data-no-tr>${crew.jobName[job_id ?? ''] ?? '—'}</td><td>${place(shift)}</td><td>${status}</td></tr>`
}

function place({ in_lat, in_lng, geo_flag, geo_distance }: Shift): Markup {
  // The loose comparison catches null and undefined but lets 0 through, which is a valid
  // coordinate.
  if (in_lat == null || in_lng == null) {
    return html`<span title="No GPS was captured for this clock-in (location was off or unavailable).">no GPS</span>`
  }
  // A distance of 0 is still printed. Only a missing one is left out.
  const distance = geo_distance != null && ` · ${distanceText(Number(geo_distance))}`
  return html`<a href="${mapAddress(`${in_lat},${in_lng}`)}" target="_blank" rel="noopener" title="Where you clocked in — tap to open the map">${geo_flag ? 'off-site' : 'on-site'}${distance}</a>`
}
