/*
 * Turns one stop into the markup of its card, without keeping state or calling the backend. The
 * status of the record, or planned where there is none, decides on the pill, the buttons and the
 * extra part: a photo field before the start, photo and notes during the visit, the result
 * afterwards. Buttons and file fields have a data-do name and the card a data-id with the stop's
 * key, by which the view finds the action and the stop. What was gathered but not saved comes in
 * as proof and is drawn back into the fields.
 */
import { visitChecklist } from '../../business/visits/checklist'
import { isPlanned } from '../../business/visits/planned'
import { directionsTo, mapLink } from '../../core/device/position'
import { fmtDate, fmtTime } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { WF } from '../../core/namespace'
import type { Stop, Visit } from './route'
import type { Proof } from './stop-actions'

/**
 * Planned has no entry here, so such a card shows no pill for its status.
 */
const PILLS: Record<string, Markup> = {
  done: html`<span class="pill paid"><span class="pic">✓ </span>done</span>`,
  started: html`<span class="pill paid"><span class="pic">🟢 </span>on site</span>`,
  skipped: html`<span class="pill unpaid">skipped</span>`,
}

/** `step`: its number on today's way, while it is to do. */
export function stopCard(stop: Stop, { step, today, late, proof = {}, waits }: Look): Markup {
  const { key, plan, record, day, date } = stop
  const status = record?.status ?? 'planned'
  // The class begun marks a visit in progress, and due one of today that is still planned. A
  // planned visit left over from an earlier day gets the Still open pill but not due.
  return html`<section class="panel visit ${status === 'started' && 'begun'} ${today && isPlanned(stop) && 'due'}" data-id="${key}">
    <header>${step > 0 && html`<span class="badge">${step}</span>`}<h3 data-no-tr>${plan.customer_name || 'Customer'}</h3>
      ${today && html`<span class="pill sent">Today</span>`}${late && html`<span class="pill overdue">Still open</span>`}${PILLS[status]}</header>
    ${plan.title && html`<p data-no-tr>${plan.title}</p>`}
    ${plan.address && html`<p class="muted" data-no-tr><i data-ic=location></i> ${plan.address}</p>`}
    ${plan.notes && html`<p class="at-the-door"><b>At the door:</b> <span data-no-tr>${plan.notes}</span></p>`}
    <p class="muted">${fmtDate(day)}${day !== date && html` <span class="moved">(moved)</span>`}${record && presence(record)}</p>
    ${waits && html`<p class="muted"><i data-ic=clock></i> ✓ Saved — will sync</p>`}
    ${visitChecklist(stop, record)}
    ${status === 'started' && finishing(proof)}
    <div class="acts">${actions(status, step === 1)}${
      plan.address &&
      html`<a class="btn quiet" href="${directionsTo(plan.address)}" target="_blank" rel="noopener"><i data-ic=compass></i>Directions</a>`
    }</div>
    ${status === 'planned' && photoField('before', '📷 Before photo (optional)', proof.before, PRIVACY)}
    ${status === 'done' && result(record!)}
  </section>`
}

interface Look {
  /**
   * Counts from 1 along today's open stops, and is 0 for a stop that isn't among them, which hides
   * the badge. The stop with 1 gets the prominent start button.
   */
  step: number
  today: boolean
  /** Nobody has settled it on its day. */
  late: boolean
  /**
   * May be left out; the card then takes an empty proof, with no photo and no notes.
   */
  proof?: Proof
  /** Something of it is still on this phone. */
  waits: boolean
}

/**
 * Undo serves three states with two labels: during a visit it reads Cancel, but the action is the
 * same and takes back the record.
 */
function actions(status: string, next: boolean): Markup {
  const undo = (label: string) => html`<button type="button" class="btn quiet" data-do="undo">${label}</button>`
  switch (status) {
    case 'done':
      return html`<button type="button" class="btn quiet" data-do="record"><i data-ic=print></i>Record</button>${undo('Undo')}`
    case 'skipped':
      return undo('Undo')
    case 'started':
      return html`<button type="button" class="btn on" data-do="finish">${pictured('✓ Finish visit')}</button>${undo('Cancel')}`
    // Planned ends up here, as would a status without a case of its own. Start is quiet unless the
    // stop is the next one, so that one button stands out on the route.
    default:
      return html`<button type="button" class="btn ${!next && 'quiet'} on" data-do="start"><i data-ic=play></i><span class="pic">▶ </span>Start visit</button>
        <button type="button" class="btn quiet" data-do="skip">Skip</button>`
  }
}

function presence({ status, started_at: start, completed_at: end, lat, lng }: Visit): Markup {
  // From 09:00 to 10:35 is 95 minutes, shown as 1h 35m; 45 minutes stay 45m. An end before the
  // start, as with a clock that was changed, gives 0 instead of a negative time. The test below is
  // against null because 0 is a valid length and shows as 0m.
  const minutes = start && end ? Math.max(0, Math.round((Date.parse(end) - Date.parse(start)) / 60_000)) : null
  const spent = minutes !== null && (minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`)
  // The position is compared with null rather than tested for truth, since 0 is a real latitude or
  // longitude. It belongs to the end of the visit; the one from the start has columns of its own.
  return html`${status === 'started' && start && html` · On site since ${fmtTime(start)}`}
    ${status === 'done' && spent && html` · <i data-ic=clock></i> ${spent} on site`}
    ${lat != null && lng != null && html` · ${mapLink(lat, lng)} proof-of-service`}`
}

const PRIVACY = html`<small title="Privacy">no faces, documents or medication in photos</small>`

/**
 * The notes typed so far are put back into the textarea, or a redraw would empty it.
 */
function finishing({ photo, notes }: Proof): Markup {
  return html`${photoField('photo', '📷 Completed photo (optional)', photo)}
    <label class="field"><span class="label">What did you do? <small>(optional)</small></span>
      <textarea rows="2">${notes}</textarea></label>`
}

/**
 * The value of does becomes data-do and must match a name the view responds to. The input lies
 * inside its label, so a tap on the label opens it, and capture asks a phone for the camera at the
 * back.
 */
function photoField(does: 'before' | 'photo', label: string, taken?: string, hint?: Markup): Markup {
  return html`<label class="btn quiet">${pictured(label)}<input type="file" class="sr" accept="image/*" capture="environment" data-do="${does}"></label>
    ${hint}${taken && html`<img src="${taken}" alt="The photo you took">`}`
}

/**
 * A photo from before is no result by itself: without a final photo or notes there is nothing to
 * show. With notes alone the figure has no pictures and an empty caption.
 */
function result({ photo, photo_before, notes }: Visit): Markup | false {
  if (!photo && !notes) return false
  const picture = (reference: string | null | undefined, name: string) =>
    reference && html`<img ${WF._imgRef!(reference)} alt="${name}">`
  return html`<figure><figcaption>${photo && photo_before ? 'before → after' : ''}</figcaption>
    ${photo && picture(photo_before, 'Before')}${picture(photo, 'After')}${notes && html`<p class="lines" data-no-tr>${notes}</p>`}</figure>`
}
