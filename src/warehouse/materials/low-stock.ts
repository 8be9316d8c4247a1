/*
 * Warns of materials that have fallen below their reorder level, and more sharply when crews are
 * on site today. One read gathers the shortages and today's trades side by side, and the banner is
 * built from both. Its buttons each send a request for one material, using the name and unit from
 * that same read. Without a shortage nothing is drawn, whoever is on site.
 */
import { lowMaterials } from '../../business/materials/materials'
import { people } from '../../business/people/people'
import { supa } from '../../core/client'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { sendDraft } from '../stock/requisition'

/**
 * The banner shows at most this many buttons, though its count still covers the whole shortage: 14
 * low materials give "14 items" and ten buttons.
 */
const MOST_BUTTONS = 10
const MOST_TRADES = 4

interface Low {
  id: string
  name: string
  unit: string | null
  qty_on_hand: number | null
  reorder_level: number | null
}

interface Shortage {
  low: Low[]
  /** Who is on site today and may run out of it. */
  trades: string[]
}

/** What the business is short of, before the crews are. It stands above the orders, which open it. */
export const lowStock: View<Shortage> = view<Shortage>({
  id: 'mo-low',
  ofRecord: true,
  unread:
    'Stock levels could not be checked, so no shortage warning is shown here. This is not an all-clear — reload before relying on it.',
  async read(business) {
    const [low, trades] = await Promise.all([lowMaterials(business), readTrades(business)])
    return { low, trades }
  },
  draw: (shortage, element) => draw(element, shortage.low.length ? banner(shortage) : html``),
  respond: {
    // The request goes out without a quantity. On success the button is disabled, so the same
    // banner can't queue the material twice; after a fault it stays usable for another try.
    async reorder(id, { low }, button) {
      const { name, unit } = low.find((material) => material.id === id)!
      const fault = await sendDraft(lowStock.business, [{ name, unit, quantity: null }])
      if (fault) return toast(`Couldn't queue reorder: ${fault}`)
      button.textContent = '✓ queued'
      button.setAttribute('disabled', '')
    },
  },
})

/** The trades of those who clocked in today. When that can't be read, the shortage is still one. */
async function readTrades(business: string): Promise<string[]> {
  // The day begins at midnight on this device's clock, and is sent as the same moment in UTC.
  const midnight = new Date()
  midnight.setHours(0, 0, 0, 0)
  const entries = await supa
    .from('time_entries')
    .select('worker')
    .eq('employer', business)
    .gte('clock_in', midnight.toISOString())
  // Somebody who clocked in several times today is looked up once. Failed entries carry no data,
  // which leaves an empty list here.
  const workers = [...new Set(entries.data?.flatMap(({ worker }) => worker ?? []))]
  const there = await people.byId(workers, ['trade']).catch(() => [])
  // Somebody may have several: "Plumber, gasfitter".
  const trades = there.flatMap(({ trade }) => trade?.split(',').map((one) => one.trim()) ?? []).filter(Boolean)
  // Spellings that differ only in capitals become one trade, and the last one read wins: "Plumber"
  // and "plumber" give "plumber".
  return [...new Map(trades.map((one) => [one.toLowerCase(), one])).values()]
}

function banner({ low, trades }: Shortage): Markup {
  const count = `${low.length} item${low.length > 1 ? 's' : ''}`
  // Six trades name the first four and end in "crews are"; a single one reads "Plumber crew is".
  const crews = `${trades.slice(0, MOST_TRADES).join(', ')} crew${trades.length > 1 ? 's are' : ' is'}`
  const text = trades.length
    ? html`<span class="pic">🔥 </span><b>Critical path shortage risk</b> — ${count} below reorder while ${crews} on site today:`
    : html`<span class="pic">⚠ </span><b>${count} below reorder level:</b>`
  return html`<div class="msg ${trades.length ? 'err' : 'warn'}">${text}<div class="acts">
    ${low
      .slice(0, MOST_BUTTONS)
      .map(
        ({ id, name, qty_on_hand, reorder_level }) =>
          html`<button type="button" class="mini" data-id="${id}" data-do="reorder" title="Ask for more of it">${pictured(`＋ ${name} (${qty_on_hand ?? 0}/${reorder_level})`)}</button>`,
      )}</div></div>`
}
