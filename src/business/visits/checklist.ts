/*
 * Turns the title of a plan into a checklist card: checkboxes while the visit is started, plain
 * marks once it is done, nothing before that. Stored ticks are matched to the lines by their exact
 * text.
 */
import { html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'

interface Entry {
  key: string
  plan: { title?: string | null }
}

export interface Tick {
  t: string
  d: boolean
}

interface Visit {
  status?: string | null
  checklist?: unknown
}

/** What is to be ticked off at a visit, once it has begun; afterwards what was. */
export function visitChecklist({ key, plan }: Entry, visit?: Visit | null): Markup {
  const lines = WF._packChecklist?.(plan.title)
  if (!lines || (visit?.status !== 'started' && visit?.status !== 'done')) return html``
  // Lines are counted, not ticks, so a tick whose text fits no line is left out. With 4 lines and
  // 3 ticks, one of them for an old wording, the card says 2/4.
  const ticks = new Set(
    ticksOf(visit)
      .filter(({ d }) => d)
      .map(({ t }) => t),
  )
  const done = visit.status === 'done'
  return html`<div class="wv-checklist" data-ckcard="${key}">
    <p><i data-ic=clipboard></i> <b>Checklist</b> <span data-ckprog>${lines.filter((line) => ticks.has(line)).length}/${lines.length}</span></p>
    <ul>${lines.map((line) => html`<li>${done ? `${ticks.has(line) ? '✅' : '⬜'} ${line}` : box(key, line, ticks.has(line))}</li>`)}</ul>
  </div>`
}

export function ticksOf({ checklist }: Visit): Tick[] {
  return Array.isArray(checklist) ? checklist : []
}

const box = (key: string, line: string, ticked: boolean) =>
  html`<label><input type="checkbox" class="wv-ck" data-ckkey="${key}" data-cktask="${line}"${ticked && html` checked`}> ${line}</label>`
