/*
 * Shows the stock lines of a place, narrowed by a search and by state, in growing portions. The
 * module keeps the lines, the chosen state and the portion size; whatever changes one of them ends
 * in show(), which works out the whole list again from the three and the search field. stateOf()
 * is the one place that decides a state, so the counts, the filter and the pills agree.
 */
import { fmtCount } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import type { Line } from './shelves'

/** A browser takes seconds to draw the stock of a large business, so that it comes in portions. */
const PORTION = 200
const STATES = { Out: ['🔴', 'overdue'], Low: ['🟠', 'unpaid'], OK: ['✓', 'paid'] } as const
type State = keyof typeof STATES

let lines: Line[] = []
let chosen: State | '' = ''
let size = PORTION

/** What lies at a place. The search and the chosen state stay in force. */
export function drawOnHand(now: Line[]): void {
  lines = now
  show()
}

/**
 * Empties the table only. The lines, the chosen state and the size are kept for the next drawing.
 */
export function clearOnHand(): void {
  $('wh-list')!.replaceChildren()
}

/** What the buttons of the list do. */
export const onHandAnswers = {
  state(_id: string, _shelves: unknown, { dataset }: HTMLElement) {
    chosen = dataset.state as State | ''
    narrow()
    // show() has drawn the buttons again by now, so the focus is set on the one that is pressed.
    $('wh-states')!.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus()
  },
  more() {
    size += PORTION
    show()
  },
}

/**
 * A new search or state starts again with the first portion, while more() keeps what was already
 * opened.
 */
export function narrow(): void {
  size = PORTION
  show()
}

function show(): void {
  const query = $<HTMLInputElement>('wh-search')!.value.trim().toLowerCase()
  const counts = new Map<State, number>()
  for (const line of lines) counts.set(stateOf(line), (counts.get(stateOf(line)) ?? 0) + 1)
  // When the last line of the chosen state is gone, its button goes too. Without this reset the
  // list would stay empty with no pressed button to explain it.
  if (chosen && !counts.has(chosen)) chosen = ''
  const found = lines.filter(
    (line) =>
      (!chosen || stateOf(line) === chosen) &&
      (!query || `${line.material} ${line.category ?? ''}`.toLowerCase().includes(query)),
  )
  draw($('wh-states'), chips(counts))
  // With 450 found and a size of 200, 250 are left; after two more portions the size is 600, left
  // is -150 and the button is gone.
  const left = found.length - size
  const none = lines.length ? 'No matches.' : 'No stock at this location yet — receive some above, or transfer it in.'
  draw(
    $('wh-list'),
    html`${found.slice(0, size).map(row)}
      ${found.length === 0 && html`<tr data-nohit><td colspan="5">${none}</td></tr>`}
      ${left > 0 && html`<tr data-nohit><td colspan="5"><button type="button" class="btn bare full" data-do="more">Show more (${fmtCount(left)} left)</button></td></tr>`}`,
  )
}

function chips(counts: Map<State, number>): Markup {
  const states = (Object.keys(STATES) as State[]).filter((state) => counts.has(state))
  return html`${counts.size > 0 && html`<button type="button" data-do="state" data-state="" aria-pressed="${!chosen}">All stock</button>`}
    ${states.map(
      (state) => html`<button type="button" data-do="state" data-state="${state}" aria-pressed="${state === chosen}">
        <span class="pic">${STATES[state][0]} </span>${state} (${fmtCount(counts.get(state)!)})</button>`,
    )}`
}

function row(line: Line): Markup {
  const state = stateOf(line)
  const onHand = Number(line.on_hand) || 0
  return html`<tr><td><b data-no-tr>${line.material}</b></td>
    <td class="ac-third">${line.category || '—'}</td>
    <td class="num ac-third">${onHand < 0 ? html`<b class="less">${onHand}</b><small>to count</small>` : onHand}</td>
    <td class="num ac-third">${Number(line.reorder_level) || '—'}</td>
    <td><span class="pill ${STATES[state][1]}">${state}</span></td></tr>`
}

/**
 * Null, zero and negative stock count as Out, whatever low says. A stock of 3 is Low if low is
 * set, otherwise OK.
 */
function stateOf({ on_hand, low }: Line): State {
  if (!(Number(on_hand) > 0)) return 'Out'
  return low ? 'Low' : 'OK'
}
