/*
 * Draws the briefing form and moves values between its fields and a record, for two forms that
 * differ in the prefix of their ids. `drawTalkForm` has to run first, because the other functions
 * look the fields up by id each time and keep no state. `talkIn` reads the form, while `clearTalk`
 * and `repeatTalk` write to it. The project list is drawn empty, and the callers fill it.
 */
import { renewDay } from '../../core/controls'
import { attachVoice } from '../../core/device/voice'
import { today10 } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import type { Talk } from '../signing/papers'

/** The office's form and that of the crew leads. */
type Form = 'si' | 'ws'

/** Protective equipment by the names that briefings store, with their signs. */
const PPE: [sign: string, label: string][] = [
  ['⛑️', 'Hard hat'],
  ['🥽', 'Safety glasses'],
  ['🧤', 'Gloves'],
  ['🦺', 'Hi-vis vest'],
  ['🥾', 'Steel-toe boots'],
  ['🎧', 'Hearing protection'],
  ['🪢', 'Fall protection'],
  ['😷', 'Respirator'],
]

/**
 * What `clearTalk` empties. Type, date and project are left out, so a caller that wants those
 * changed has to do it.
 */
const TEXTS = ['title', 'by', 'hazards', 'body', 'actions'] as const

/**
 * Some of these are selects or text areas; the input type serves for all because only `value` is
 * used.
 */
const field = (form: Form, name: string) => $<HTMLInputElement>(`${form}-${name}`)!
/**
 * Blanks alone count as nothing: "  " gives null.
 */
const text = (form: Form, name: string) => field(form, name).value.trim() || null
/**
 * Searched within one form, as the boxes of both forms share the name "ppe".
 */
const ticks = (form: Form) => [...$(`${form}-form`)!.querySelectorAll<HTMLInputElement>('[name="ppe"]')]

/** Puts the fields of a briefing into its form, above `end`. */
export function drawTalkForm(form: Form, presenter: string, end: Markup): void {
  const area = (name: string, label: string, hint: string, placeholder: string) =>
    html`<div class="field all"><label for="${form}-${name}">${label}${hint && html` <small>${hint}</small>`}</label><textarea id="${form}-${name}" rows="3" placeholder="${placeholder}"></textarea></div>`
  draw(
    $(`${form}-form`),
    html`<div class="grid" style="--cols:3">
      <div class="field"><label for="${form}-kind">Type</label><select id="${form}-kind"><option value="toolbox">Toolbox talk</option><option value="checklist">Safety checklist</option></select></div>
      <div class="field"><label for="${form}-date">Date</label><input type="date" id="${form}-date" value="${today10()}"></div>
      <div class="field"><label for="${form}-job">Project</label><select id="${form}-job"></select></div>
      <div class="field w2"><label for="${form}-title" class="req">Topic / title</label><input id="${form}-title" placeholder="Hot work — fire watch required" autocomplete="off"></div>
      <div class="field"><label for="${form}-by">Presented by</label><input id="${form}-by" placeholder="${presenter}" autocomplete="off"></div>
      ${area('hazards', 'Hazards identified on site', '', 'Open flame near combustibles; sparks; hot surfaces…')}
      ${area('body', 'Key points / discussion', '', 'Safe work steps; what to watch for…')}
      <fieldset class="field all"><legend class="label">PPE required</legend><div class="ppe ticks">${PPE.map(
        ([sign, label]) =>
          html`<label class="tick"><input type="checkbox" name="ppe" value="${label}"> <span><span class="pic">${sign} </span>${label}</span></label>`,
      )}</div></fieldset>
      ${area('actions', 'Corrective actions / follow-ups', '(optional)', 'Order fire extinguisher; tag damaged ladder…')}
    </div>${end}`,
  )
  // The text areas exist only after the drawing above, so this can't come earlier.
  for (const area of $(`${form}-form`)!.querySelectorAll('textarea')) attachVoice(area)
  WF._applySafetyPresets?.()
}

/**
 * Fields left empty become null, except the title, which becomes '' for the callers to test. With
 * Gloves and Hi-vis vest ticked, `ppe` is ['Gloves', 'Hi-vis vest']; with no tick it is null, not
 * an empty list.
 */
export function talkIn(form: Form) {
  const ppe = ticks(form).flatMap(({ checked, value }) => (checked ? value : []))
  return {
    kind: field(form, 'kind').value || 'toolbox',
    job_id: field(form, 'job').value || null,
    topic_date: field(form, 'date').value || null,
    title: text(form, 'title') ?? '',
    presented_by: text(form, 'by'),
    hazards: text(form, 'hazards'),
    body: text(form, 'body'),
    ppe: ppe.length ? ppe : null,
    actions: text(form, 'actions'),
  }
}

/** The clock asks for today's briefings. */
export const renewTalkDay = (form: Form) => renewDay(field(form, 'date'))

/** Type and date stay for the next briefing. */
export function clearTalk(form: Form): void {
  for (const name of TEXTS) field(form, name).value = ''
  for (const tick of ticks(form)) tick.checked = false
}

/** Takes over what an earlier briefing said. Who presents it is new every time, and so is the day. */
export function repeatTalk(form: Form, talk: Pick<Talk, 'title' | 'hazards' | 'body' | 'actions' | 'ppe'>): void {
  // Null empties the field, so nothing typed before is mixed with the earlier briefing. Type,
  // project and presenter aren't touched.
  for (const name of ['title', 'hazards', 'body', 'actions'] as const) field(form, name).value = talk[name] ?? ''
  // Boxes that the briefing doesn't name are unticked. A stored name without a box of its own is
  // dropped when the form is read again.
  for (const tick of ticks(form)) tick.checked = Boolean(talk.ppe?.includes(tick.value))
  field(form, 'date').value = today10()
}
