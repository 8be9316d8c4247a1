import { workDate, workTime } from '../../business/calendar'
import { fmtHrs, geoBadge } from '../../business/hours'
import { settingsOf } from '../../business/settings'
import { mapLink } from '../../core/device/position'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { manager, nameOf } from '../manager'
import type { Shift } from '../team'
import type { Line } from './lines'

/** One shift with what the office has to know of it, and what it can do. */
export function shiftRow({ shift, hours, cost }: Line): Markup {
  const job = manager.team.jobById.get(shift.job_id ?? '')
  const place = settingsOf(manager.business)
  return html`<tr data-id="${shift.id}" class="${shift.flagged_review && 'flagged'}">
    <td><div><b>${nameOf(shift.worker)}</b>${attention(shift)}${remarks(shift)}</div></td>
    <td class="date">${workDate(shift.clock_in, place)}</td>
    <td class="time ac-third">${workTime(shift.clock_in, place)}</td>
    <td class="time ac-third">${shift.clock_out ? workTime(shift.clock_out, place) : html`<span><span class="pill sent">on the clock</span></span>`}</td>
    <td class="num ac-third">${fmtHrs(hours)}</td>
    <td class="num cost">${cost ? money(cost) : '—'}</td>
    <td class="job">${job?.name ?? '—'}</td>
    <td class="ac-off">${manager.team.nameOf.get(job?.lead_worker ?? '') ?? '—'}</td>
    <td class="approval">${approval(shift)}</td>
    <td><div class="acts"><span class="where">${mapLink(shift.in_lat, shift.in_lng)}${geoBadge(shift)}</span>
      <button type="button" class="mini" data-do="edit">Edit</button>
      <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div></td>
  </tr>`
}

/** What the worker answered at clock-out, and what was noticed since. */
function attention({ injured, hours_accurate, breaks_taken, flagged_review, worker_added }: Shift): Markup[] {
  const pill = (label: string | Markup, title: string) =>
    html` <span class="pill overdue" title="${title}">${label}</span>`
  const pills = [
    injured && pill(html`<span class="pic">🩹 </span>injury`, 'Worker reported an injury on this shift'),
    hours_accurate === false && pill('hrs?', 'Worker said hours are NOT accurate'),
    breaks_taken === false && pill('no break', 'No breaks taken'),
  ].filter((one): one is Markup => Boolean(one))
  const unexplained = flagged_review && !pills.length && !worker_added
  return unexplained ? [pill('review', 'Auto-flagged (e.g. ran past 12h)')] : pills
}

function remarks(shift: Shift): Markup {
  const { correction_notes: wish, note, unsigned_at, edited_at, edited_by, task_notes, approved } = shift
  const editor = manager.team.nameOf.get(edited_by ?? '')
  const asked = request(shift, wish)
  return html`${asked}
    ${unsigned_at && html`<small class="wish" title="A signature holds for the hours that it was given for.${!approved && ' The worker is asked to sign again.'}">Hours changed after the worker signed them</small>`}
    ${wish && !asked && html`<small class="said" title="What was asked and answered about this shift">${pictured(wish)}</small>`}
    ${note && html`<small class="said" title="What was said when this shift began or was entered">${pictured(note)}</small>`}
    ${edited_at && html`<small title="This entry was manually adjusted by the office.">edited${editor && ` by ${editor}`} · ${fmtDate(edited_at)}</small>`}
    ${task_notes && html`<small class="said" title="Worker notes / adjustment reasons">${pictured(task_notes)}</small>`}`
}

function request({ worker_added, approved, flagged_review }: Shift, wish: string | null): Markup | null {
  if (worker_added && !approved) {
    return html`<small class="wish" title="The worker added this shift afterwards. It counts in hours and pay once you approve it.">Added by the worker: ${wish}</small>`
  }
  if (!flagged_review || !wish) return null
  return html`<small class="wish" title="The worker asked the office to fix this shift. Tap ✏️ Edit to correct it — that resolves the flag.">Worker asked to fix: ${wish}</small>`
}

function approval({ clock_out, approved, approved_by, approved_at }: Shift): Markup | string {
  if (!clock_out) return '—'
  if (!approved) return html`<button type="button" class="mini" data-do="approve">Approve</button>`
  const by = approved_by && `by ${manager.team.nameOf.get(approved_by) ?? 'office'}`
  const at = approved_at && ` · ${fmtDate(approved_at)}`
  return html`<span><span class="pill paid"><span class="pic">✓ </span>approved</span>${(by || at) && html`<small>${by}${at}</small>`}</span>`
}
