/*
 * Draws the incident register as table rows in two groups, those that need action and those
 * resolved, and opens the photo of an incident. Each entry becomes one row whose last cell says
 * how serious it is and what was done. Just the incidents that the office can answer carry an id
 * and a button; injured shifts and site incidents are shown for information.
 */
import { fmtHrs } from '../../business/hours'
import { openPhoto } from '../../core/device/photos'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { byStatus } from '../hub/groups'
import { type Entry, isNearMiss, isResolved } from './register'

/**
 * Severities with a pill of their own. Any other value is shown as plain text by triage.
 */
const SEVERITY = new Map([
  ['first_aid', html`<span class="pill unpaid">First aid</span>`],
  ['medical', html`<span class="pill unpaid">Medical</span>`],
  ['lost_time', html`<span class="pill overdue">Lost time</span>`],
  ['fatality', html`<span class="pill overdue"><span class="pic">☠ </span>Fatality</span>`],
])

/** A shift that ended before this many hours may have ended with the injury. */
const FULL_SHIFT = 7.5

export function drawRegister(entries: Entry[], incomplete: boolean): void {
  // The last function picks the group. Shifts and site incidents have no status that could be
  // resolved, so they stay under “Needs action”.
  const rows = byStatus(
    entries,
    4,
    row,
    [
      ['open', '⚠️ Needs action'],
      ['resolved', '✓ Resolved'],
    ],
    (entry) => (isResolved(entry) ? 'resolved' : 'open'),
  )
  const note = html`<tr data-nohit><td colspan="4"><span class="msg err">Some incidents could not be loaded, so this list isn't complete.</span> <button type="button" class="mini" data-read-again>Try again</button></td></tr>`
  const none = html`<tr data-nohit><td colspan="4">No incidents on record — clean sheet.<span class="pic"> 🎉</span></td></tr>`
  // The clean sheet appears solely when the list is empty and everything was read. After a failed
  // read the note stands above whatever rows there are, so a gap is not mistaken for no incidents.
  draw($('incident-list'), html`${incomplete && note}${entries.length || incomplete ? rows : none}`)
}

function row(entry: Entry): Markup {
  // Hours are compared with undefined and not tested for truth, so a shift of 0 hours still shows
  // its length. A shift without an end shows neither its hours nor its flag here.
  const { date, who, trade, job, detail, hours, flagged, incident } = entry
  return html`<tr${incident && html` data-id="${incident.id}"`}>
    <td class="date ac-lead">${fmtDate(date)}</td>
    <td class="ac-lead"><div><b data-no-tr>${who}</b>${trade && ` · ${trade}`}<small data-no-tr>${job}</small></div></td>
    <td class="ac-lead"><div><span${incident?.description && html` data-no-tr`}>${detail}</span>${incident?.photo && html` <button type="button" class="btn-pay" data-do="photo"><i data-ic=camera></i><span class="pic">📷 </span>photo</button>`}
      ${hours !== undefined && html`<small>Shift ${fmtHrs(hours)}h${flagged && ' · ⚠ ended early / flagged'}</small>`}</div></td>
    <td class="ac-lead"><div class="triage">${triage(entry)}</div></td>
  </tr>`
}

function triage(entry: Entry): Markup {
  const { type, hours, flagged, trade, incident } = entry
  if (type === 'site') return html`<span class="pill unpaid">Site incident · review recordability</span>`
  if (!incident) {
    // A flag is enough by itself. Otherwise 6 hours count as lost time and 8 do not, and a shift
    // that hasn't ended, having no hours, counts as first aid.
    const lostTime = flagged || (hours !== undefined && hours < FULL_SHIFT)
    return html`${
      lostTime
        ? html`<span class="pill overdue">Lost-time risk · WCB Form 7 within 3 business days</span>`
        : html`<span class="pill unpaid">First-aid · log &amp; monitor</span>`
    }${trade && html`<small>(${trade})</small>`}`
  }
  const { severity, status, corrective_action: action } = incident
  // Wider than isResolved: any status but open shows its pill and the “Update action” button,
  // while the group depends on resolved or closed.
  const answered = status && status !== 'open'
  // The near miss comes first, so its severity is never looked at. Otherwise an unknown severity
  // shows its own text, and a missing one shows “logged”.
  const kind = isNearMiss(entry)
    ? html`<span class="pill unpaid">Near-miss</span><small>leading indicator · not recordable</small>`
    : (SEVERITY.get(severity ?? '') ?? html`<span class="pill draft">${severity || 'logged'}</span>`)
  return html`${kind}${answered && html` <span class="pill paid">${status}</span>`}
    ${action && html`<small>↪ ${action}</small>`}
    <button type="button" class="mini" data-do="answer">${answered ? 'Update action' : 'Action & resolve'}</button>`
}

export function openIncidentPhoto(entries: Entry[], id: string): Promise<void> {
  // Entries without an incident never match. If none does, openPhoto gets undefined.
  return openPhoto(entries.find(({ incident }) => incident?.id === id)?.incident?.photo, 'Incident photo')
}
