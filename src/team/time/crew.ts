/*
 * Fills the crew table and the count above it from sums that were worked out beforehand. The
 * search text is read from the page at every call and nothing is kept, so a redraw is enough after
 * typing.
 */
import { fmtHrs } from '../../business/hours'
import { money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import type { Member } from './lines'

/** Who logged time, one row a person, with what waits for the office on top. */
export function drawCrew(crew: Member[]): void {
  const query = $<HTMLInputElement>('te-search')!.value.trim()
  const found = crew.filter(({ name }) => name.toLowerCase().includes(query.toLowerCase()))
  const match = query ? ` · ${found.length} match` : ''
  // The first number ignores the search: with 12 people and 3 hits it reads “12 crew logged time
  // in this range · 3 match”.
  $('te-count')!.textContent = crew.length ? `${crew.length} crew logged time in this range${match}` : ''
  const none = query ? `No crew match “${query}”.` : 'No time entries in this range.'
  draw($('te-crew'), found.length ? html`${found.map(row)}` : html`<tr data-nohit><td colspan="5">${none}</td></tr>`)
}

/**
 * The action and the worker's id sit on the row, and the button has no action of its own. A cost
 * of 0 is shown as a dash.
 */
function row({ worker, name, sum }: Member): Markup {
  const open =
    sum.open > 0 && html` <span class="pill sent"><span class="pic">🟢 </span>${sum.open} on the clock</span>`
  const flagged = sum.flagged > 0 && html` <span class="pill unpaid">${sum.flagged} to review</span>`
  return html`<tr data-id="${worker}" data-do="person">
    <td class="ac-title"><div><b data-no-tr>${name}</b>${open}${flagged}</div></td>
    <td class="num ac-third" data-label="Shifts">${sum.shifts}</td>
    <td class="num ac-third" data-label="Hours">${fmtHrs(sum.hours)}</td>
    <td class="num ac-third" data-label="Cost">${sum.cost ? money(sum.cost) : '—'}</td>
    <td><div class="acts"><button type="button" class="mini">Open →</button></div></td>
  </tr>`
}
