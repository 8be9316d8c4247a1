import type { Tier } from '../../business/connection-fees'
import { html, type Markup } from '../../core/html'
import { dollars } from '../words'

/** The rows of a price list, under "Paid on the job", "Connection fee" and "Homeowner receives". */
export function tierRows(tiers: Tier[]): Markup {
  return html`${tiers.map(
    ({ min, max, fee, reward }) => html`<tr>
      <td>${dollars(min)}${max === null ? ' and up' : ` – ${dollars(max - 0.01)}`}</td>
      <td class="num">${dollars(fee)}</td><td class="num">${dollars(reward)}</td></tr>`,
  )}`
}
