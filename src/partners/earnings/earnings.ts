/*
 * Fills the earnings view from a dashboard that has been read already: three totals, the sums by
 * source and the sums by month. Nothing is fetched or kept here, and each call draws over the last
 * one.
 */
import { money } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Dashboard } from '../dashboard'
import { noRows } from '../texts'

const SOURCES: Record<string, string> = {
  L0: 'Activation bonuses (20% one-time)',
  L1: 'Your own clients (10–40%)',
  L2: 'Team level 2 (5%)',
  L3: 'Team level 3 (3%)',
  base: 'Senior Partner base',
}

export function drawEarnings(dash: Dashboard): void {
  $('e-month')!.textContent = money(dash.earned_this_month)
  $('e-life')!.textContent = money(dash.earned_lifetime)
  $('e-unpaid')!.textContent = money(dash.unpaid_total)
  // Capitals sort before small letters, so `L0` to `L3` come first and `base` after them. A source
  // without a label shows its key.
  const sources = Object.keys(dash.by_level).sort()
  draw(
    $('bylevel'),
    sources.length
      ? html`<ul class="rows">${sources.map((source) => html`<li><div>${SOURCES[source] ?? source}</div><b class="num">${money(dash.by_level[source])}</b></li>`)}</ul>`
      : html`<p class="muted">No earnings yet this month — share your link to get started.</p>`,
  )
  draw(
    $('months'),
    dash.months.length
      ? html`${dash.months.map(({ month, total }) => html`<tr><td>${month}</td><td class="num">${money(total)}</td></tr>`)}`
      : noRows(2, 'No history yet.'),
  )
}
