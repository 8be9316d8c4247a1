import { SPECIALTY_LABELS, TRADES } from '../business/constants'
import { draw, html, type Markup } from '../core/html'
import { publish } from '../core/namespace'
import { $ } from '../core/page'
import { type Certificate, TRADE_CERTS } from './trade-certificates'

const TRADES_FULL = [
  'General Contractor (all trades)',
  'General laborer',
  'Carpenter',
  'Framer',
  'Cabinet / millwork',
  'Electrician',
  'Low-voltage / data tech',
  'Plumber',
  'Pipefitter / steamfitter',
  'Gasfitter',
  'HVAC/R technician',
  'Sheet metal worker',
  'Welder',
  'Boilermaker',
  'Ironworker / structural steel',
  'Millwright / industrial mechanic',
  'Heavy equipment operator',
  'Crane operator',
  'Mason / bricklayer',
  'Concrete finisher',
  'Rebar / reinforcing',
  'Painter',
  'Drywall / taper',
  'Insulator',
  'Roofer',
  'Glazier',
  'Flooring installer',
  'Tile setter',
  'Landscaper',
  'Demolition',
  'Scaffolder',
  'Elevator mechanic',
  'Fire sprinkler fitter',
  'Fire alarm technician',
  'Solar / PV installer',
  'Powerline technician',
  'Telecom / cabling',
  'Arborist',
  'Locksmith',
  'Automotive / diesel mechanic',
  'Appliance technician',
  'Pest control',
  'Cleaning / janitorial',
  'Other',
]

// Whoever took the lists from the core before sees these.
TRADES.splice(0, TRADES.length, ...TRADES_FULL)
Object.assign(SPECIALTY_LABELS, Object.fromEntries(Object.values(TRADE_CERTS).flat()))

const { _common: COMMON = [], ...BY_TRADE } = TRADE_CERTS

/** The certificates to offer for a trade, its own first; whoever runs all trades, or one without its own, gets all. */
function groupsFor(trade?: string | null): [title: string, Certificate[]][] {
  const name = trade?.trim().toLowerCase()
  const own = Object.entries(BY_TRADE).find(([title]) => title.toLowerCase() === name)
  return [...(own ? [own] : Object.entries(BY_TRADE)), ['Common / safety', COMMON]]
}

/** The choices of a picker for certificates. */
function certOptionsForTrade(trade?: string | null, selected?: string | null): Markup {
  const group = ([title, certificates]: [string, Certificate[]]) =>
    html`<optgroup label="${title}">${certificates.map(([key, label]) => option(key, label, selected))}</optgroup>`
  return html`${groupsFor(trade).map(group)}`
}

/** The same as a list, each certificate once. */
function certsForTrade(trade?: string | null): { key: string; label: string }[] {
  const labels = new Map<string, string>()
  for (const [key, label] of groupsFor(trade).flatMap(([, certificates]) => certificates)) {
    if (!labels.has(key)) labels.set(key, label)
  }
  return [...labels].map(([key, label]) => ({ key, label }))
}

/** The choices of a picker for trades. */
function tradeOptions(selected?: string | null): Markup {
  return html`${TRADES_FULL.map((trade) => option(trade, trade, selected))}`
}

function option(value: string, label: string, selected?: string | null): Markup {
  return html`<option value="${value}"${value === selected && html` selected`}>${label}</option>`
}

/** The pickers of the forms that take somebody on, on the pages that have them. */
function tradePickers(): HTMLSelectElement[] {
  return ['worker-trade', 'm-trade', 'aw-trade']
    .map((id) => $<HTMLSelectElement>(id))
    .filter((picker) => picker !== null)
}

/** Fills the pickers that nothing has filled yet: an industry may have put its own roles there. The general contractor who heads the list is seldom hired. */
function fillTradeSelects(): void {
  for (const picker of tradePickers()) if (!picker.options.length) draw(picker, tradeOptions('General laborer'))
}

/** Where a business runs a single trade, nobody is asked for it. */
function _applyTradeMode(): void {
  fillTradeSelects()
  const trade = window.__tradeMode === 'single' && window.__primaryTrade?.trim()
  if (!trade) return
  for (const picker of tradePickers()) {
    let choice = [...picker.options].find(({ value, text }) => value === trade || text === trade)
    if (!choice) picker.add((choice = new Option(trade)))
    // It also holds for the next person, when the form is cleared.
    choice.defaultSelected = choice.selected = true
    const row = picker.closest<HTMLElement>('.field')
    if (row) row.hidden = true
  }
}

const trades = {
  TRADES_FULL,
  TRADE_CERTS,
  certOptionsForTrade,
  certsForTrade,
  tradeOptions,
  fillTradeSelects,
  _applyTradeMode,
}

declare module '../core/namespace' {
  interface Namespace extends Partial<typeof trades> {}
}
publish(trades)
_applyTradeMode()
