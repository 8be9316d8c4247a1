import { LEVELS, SUGGESTED, SUGGESTED_BY_TRADE, TRADES } from '../../business/constants'
import { supa } from '../../core/client'
import { money } from '../../core/format'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import { element, manager } from '../manager'
import { mayPay } from '../payroll/rights'
import { GENERAL } from './cards'

/** What the business pays by trade and level. Invitations begin with it. */
export const rateCards = { wire, draw: drawRates }

/** Whose card the fields hold: a reload leaves alone what somebody is typing. */
let filledFor = ''

const curTrade = () => element<HTMLSelectElement>('ratesTrade')?.value || GENERAL
const inputOf = (level: string) => $<HTMLInputElement>(`${manager.ids.ratePrefix}${level}`)

function wire(): void {
  const trades = element<HTMLSelectElement>('ratesTrade')
  if (!trades) return
  if (!trades.options.length) draw(trades, html`${TRADES.map((trade) => html`<option>${trade}</option>`)}`)
  trades.addEventListener('change', fillRateInputs)
  element('ratesForm')?.addEventListener('submit', saveRates)
  element('ratesPreset')?.addEventListener('click', suggestRates)
}

function drawRates(): void {
  if (filledFor !== manager.business) fillRateInputs()
  renderRatesSummary()
}

function fillRateInputs(): void {
  filledFor = manager.business
  fill(manager.rates.get(curTrade()))
  say(element('ratesMsg'))
}

function fill(card?: Map<string, number>): void {
  for (const level of LEVELS) {
    const input = inputOf(level)
    if (input) input.value = String(card?.get(level) ?? '')
  }
}

function renderRatesSummary(): void {
  const { rates } = manager
  const row = ([trade, card]: [string, Map<string, number>]) =>
    html`<tr><td><b>${trade}</b></td>${LEVELS.map((level) => html`<td class="num">${card.has(level) ? money(card.get(level)) : '—'}</td>`)}</tr>`
  draw(
    element('ratesSummary'),
    rates.size
      ? html`<table><thead><tr><th>Trade</th>${LEVELS.map((level) => html`<th class="num">${level}</th>`)}</tr></thead><tbody>${[...rates].map(row)}</tbody></table>`
      : html`<p class="empty">No pay rates set yet — pick a trade and save.</p>`,
  )
  window.WFAutoCard?.()
}

function suggestRates(): void {
  const trade = curTrade()
  fill(new Map(Object.entries(Object.hasOwn(SUGGESTED_BY_TRADE, trade) ? SUGGESTED_BY_TRADE[trade]! : SUGGESTED)))
  say(element('ratesMsg'), `Filled current market estimate for ${trade} — adjust, then Save.`)
}

async function saveRates(event: SubmitEvent): Promise<void> {
  event.preventDefault()
  const line = element('ratesMsg')
  if (!mayPay()) return say(line, 'Only the firm owner or a manager can change pay rates.', 'err')
  const { business, rates } = manager
  const trade = curTrade()
  const card = new Map(LEVELS.map((level) => [level as string, Number(inputOf(level)?.value) || 0]))
  say(line, 'Saving…')
  const rows = [...card].map(([level, rate]) => ({ employer: business, trade, level, rate }))
  const { error } = await supa.from('rate_cards').upsert(rows, { onConflict: 'employer,trade,level' })
  if (error) return say(line, error.message, 'err')
  rates.set(trade, card)
  renderRatesSummary()
  say(line, `Pay rates saved for ${trade} ✓`, 'ok')
}
