/*
 * Fills a form with the hourly rates of one trade, level by level, draws a table of all filed
 * cards, and writes back the levels that were changed. `manager.team.rates` is the source: null
 * means unreadable, an empty map means that nothing is filed yet. Filling and saving share two
 * variables: `filledFor` keeps a redraw from overwriting what is being typed, and `shown` is the
 * baseline against which a save finds the changes. A save reads the stored cards anew before it
 * writes, then puts the result into the team so that the table and the fields follow.
 */
import { LEVELS, SUGGESTED, SUGGESTED_BY_TRADE, TRADES } from '../../business/constants'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { element, manager, teamView } from '../manager'
import { mayPay } from '../payroll/rights'
import type { Team } from '../team'
import { GENERAL, type RateCards, readRates } from './cards'

/** What the business pays by trade and level. Invitations begin with it. */
teamView<Team>({ list: 'ratesForm', read: (team) => team, draw: drawRates, wire })

/** Whose card the fields hold: a reload leaves alone what somebody is typing. */
let filledFor = ''
/** The card that they were filled with. */
let shown: Map<string, number> | undefined

const curTrade = () => element<HTMLSelectElement>('ratesTrade')?.value || GENERAL
const inputOf = (level: string) => $<HTMLInputElement>(`${manager.ids.ratePrefix}${level}`)

function wire(): void {
  const trades = element<HTMLSelectElement>('ratesTrade')!
  if (!trades.options.length) draw(trades, html`${TRADES.map((trade) => html`<option>${trade}</option>`)}`)
  trades.addEventListener('change', fillRateInputs)
  element('ratesForm')?.addEventListener('submit', saveRates)
  element('ratesForm')?.addEventListener('reset', forget)
  element('ratesPreset')?.addEventListener('click', suggestRates)
}

const ONLY_LOOKS = 'Only the firm owner or a manager can change pay rates.'
const UNREADABLE = 'Your pay rates could not be loaded. Reload to try again.'

function drawRates({ rates }: Team): void {
  const { business } = manager
  // A card that was never read would be saved over the stored one.
  const barred = !rates ? UNREADABLE : mayPay() ? '' : ONLY_LOOKS
  // True for a business just opened and after a reset. Any other redraw leaves the fields as they
  // are.
  if (rates && filledFor !== business) fillRateInputs()
  const buttons = [element('ratesPreset'), element('ratesForm')?.querySelector('.btn')]
  for (const control of [...LEVELS.map(inputOf), ...buttons] as (HTMLButtonElement | null)[]) {
    if (control) control.disabled = Boolean(barred)
  }
  if (barred) say(element('ratesMsg'), barred, rates ? '' : 'err')
  renderRatesSummary()
}

/** Whoever empties the form has taken off nobody's rates. */
function forget(): void {
  // Without a baseline `saveRates` takes an empty field for untouched, and the next `drawRates`
  // fills the form again.
  filledFor = ''
  shown = undefined
}

function fillRateInputs(): void {
  filledFor = manager.business
  // Unlike `cardRate`, this doesn't fall back to the general card: a trade without a card of its
  // own shows empty fields.
  shown = manager.team.rates?.get(curTrade())
  fill(shown)
  if (mayPay()) say(element('ratesMsg'))
}

function fill(card?: Map<string, number>): void {
  for (const level of LEVELS) fillLevel(level, card)
}

function fillLevel(level: string, card?: Map<string, number>): void {
  const input = inputOf(level)
  if (input) input.value = String(card?.get(level) ?? '')
}

function renderRatesSummary(): void {
  draw(element('ratesSummary'), summary(manager.team.rates))
  window.WFAutoCard?.()
}

function summary(rates: RateCards | null): Markup {
  if (!rates?.size) {
    return html`<p class="empty">${rates ? 'No pay rates set yet — pick a trade and save.' : UNREADABLE}</p>`
  }
  // A filed 0 is shown as money. The dash is for levels that were never filed.
  const row = ([trade, card]: [string, Map<string, number>]) =>
    html`<tr><td><b>${trade}</b></td>${LEVELS.map((level) => html`<td class="num">${card.has(level) ? money(card.get(level)) : '—'}</td>`)}</tr>`
  return html`<table><thead><tr><th>Trade</th>${LEVELS.map((level) => html`<th class="num">${level}</th>`)}</tr></thead><tbody>${[...rates].map(row)}</tbody></table>`
}

function suggestRates(): void {
  const trade = curTrade()
  // Only the fields change. `shown` keeps the filed card, so a save still finds each suggestion
  // that differs from it.
  fill(new Map(Object.entries(Object.hasOwn(SUGGESTED_BY_TRADE, trade) ? SUGGESTED_BY_TRADE[trade]! : SUGGESTED)))
  say(element('ratesMsg'), `Filled current market estimate for ${trade} — adjust, then Save.`)
}

async function saveRates(event: SubmitEvent): Promise<void> {
  event.preventDefault()
  const line = element('ratesMsg')
  // Taken before the first `await`, because `manager` may have moved on to another business by the
  // time the answers arrive.
  const { business, team } = manager
  if (!mayPay()) return say(line, ONLY_LOOKS, 'err')
  if (!team.rates) return say(line, UNREADABLE, 'err')
  const trade = curTrade()
  const before = shown
  const entered = new Map(LEVELS.map((level) => [level, inputOf(level)?.value ?? '']))
  say(line, 'Saving…')
  const rates = await readRates(business)
  if (!rates) return say(line, UNREADABLE, 'err')
  // What somebody else has filed or changed since the card was shown stays.
  const filed = rates.get(trade)
  // With 46 shown for a level, a typed 48 is written, 46 is left out, and an emptied field is
  // written as 0. A level that was empty and is filed nowhere is written as 0 too, but if somebody
  // has filed it meanwhile it is skipped, or that 0 would replace their rate.
  const changed = [...entered].flatMap(([level, typed]): [string, number][] => {
    const rate = Number(typed) || 0
    if (!before?.has(level) && !typed && filed?.has(level)) return []
    return rate === before?.get(level) ? [] : [[level, rate]]
  })
  const rows = changed.map(([level, rate]) => ({ employer: business, trade, level, rate }))
  const { error } = await supa.from('rate_cards').upsert(rows, { onConflict: 'employer,trade,level' })
  if (error) return say(line, explain(error.message), 'err')
  // Another client's rates may be open by now.
  if (manager.business !== business) return
  // Later entries win in a `Map`, so the changes lie over what was read: a filed 25 for one level
  // survives a changed 48 for another.
  const card = new Map([...(filed ?? []), ...changed])
  manager.team.rates = rates.set(trade, card)
  renderRatesSummary()
  say(line, `Pay rates saved for ${trade} ✓`, 'ok')
  // The table and the message hold for any trade on view, but the fields and `shown` must not take
  // a card that isn't theirs.
  if (filledFor !== business || curTrade() !== trade) return
  shown = card
  // What is typed by now belongs to the next save.
  for (const [level, typed] of entered) if (inputOf(level)?.value === typed) fillLevel(level, card)
}
