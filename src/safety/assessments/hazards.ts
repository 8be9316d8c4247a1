import { hazardName } from '../../business/hazards'
import { html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'

/** What the form of an assessment says beside each hazard of the building trades. */
const CHECKLIST: Record<string, string> = {
  slip_trip: 'Slip / trip hazards',
  heights: 'Working at heights (>10 ft)',
  confined_space: 'Confined space entry',
  live_services: 'Live services / utilities (electrical, gas, water)',
  heavy_lifting: 'Heavy lifting / manual handling',
  hot_work: 'Hot work (welding, grinding, open flame)',
  mobile_equipment: 'Mobile equipment / vehicles on site',
  overhead: 'Overhead work / falling objects',
  high_voltage: 'High voltage / arc flash',
  refrigerant: 'Refrigerant handling',
  open_trench: 'Open trenching / excavation',
}

/** The hazards that a trade meets first, by a word in its name. */
const TRADE_HAZARDS: Record<string, string[]> = {
  plumb: ['confined_space', 'hot_work', 'open_trench', 'live_services'],
  gas: ['confined_space', 'hot_work', 'live_services', 'high_voltage'],
  hvac: ['high_voltage', 'refrigerant', 'heights', 'mobile_equipment'],
  refrig: ['refrigerant', 'high_voltage', 'confined_space'],
  electric: ['high_voltage', 'live_services', 'heights', 'overhead'],
  sheet: ['heights', 'hot_work', 'mobile_equipment'],
  excav: ['open_trench', 'confined_space', 'mobile_equipment'],
}

export interface Hazard {
  key: string
  text: string
  /** The trade of somebody on the crew meets it often. */
  likely: boolean
}

/** The hazards to tick: those of the industry, or of the building trades with what the crew's trades meet first on top. */
export function hazardsFor(trades: (string | null | undefined)[]): Hazard[] {
  const likely = likelyFor(trades)
  const hazards = Object.entries(WF._packHazards?.() ?? CHECKLIST)
  return hazards
    .map(([key, text]) => ({ key, text, likely: likely.has(key) }))
    .sort((one, other) => Number(other.likely) - Number(one.likely))
}

function likelyFor(trades: (string | null | undefined)[]): Set<string> {
  const words = trades.map((trade) => trade?.toLowerCase() ?? '')
  const rows = Object.entries(TRADE_HAZARDS).filter(([word]) => words.some((trade) => trade.includes(word)))
  return new Set(rows.flatMap(([, keys]) => keys))
}

export function hazardChips(risks: string[] | null, most?: number): Markup {
  if (!risks?.length) return html`<span class="pill draft">no major hazards</span>`
  return html`${risks.slice(0, most).map((key) => html`<span class="pill overdue">${hazardName(key)}</span> `)}`
}
