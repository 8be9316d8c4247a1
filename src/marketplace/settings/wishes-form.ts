/*
 * Draws the form in which a business ticks trades and kinds of work and enters its area. `fill`
 * sets everything from what is stored and so overwrites unsaved entries; `showWork` draws just the
 * work list, for the trades that are ticked at that moment. Ticked trades live in the page and are
 * read from there by `tickedTrades`, whereas ticked work lives in `does`. So the trades must be
 * drawn before the work list is.
 */
import { managedFields } from '../../business/managing'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { nameOf } from '../words'
import type { Stored, Trade } from './stored'

/** The kinds of work that are ticked, also those of trades that aren't ticked at the moment. */
export let does = new Set<string>()

export function fill(stored: Stored): void {
  const { trades, wanted, pack, area, mails } = stored
  // A new set, so that ticking work doesn't alter the stored list. Modules that import `does` see
  // the new one, since imports follow the variable.
  does = new Set(stored.does)
  // Null and an empty list differ. Who never saved gets the trades of its own industry ticked, for
  // example `landscaping` for that pack; who saved an empty list gets none.
  const isWanted = ({ key, pack: its }: Trade) => (wanted ? wanted.includes(key) : its === pack)
  draw(
    $('mkt-trades'),
    managedFields(
      html`<div class="ticks">${trades.map(
        (trade) =>
          html`<label class="tick"><input type="checkbox" value="${trade.key}" data-do="trade"${isWanted(trade) && html` checked`}> ${nameOf(trade)}</label>`,
      )}</div>`,
    ),
  )
  draw(
    $('mkt-area'),
    managedFields(html`<div class="grid pairs" style="--cols:3">
        <div class="field all" id="mkt-cities-wrap"><label for="mkt-cities">Cities and towns you work in</label>
          <input id="mkt-cities" value="${area.cities.join(', ')}" placeholder="Calgary, Airdrie, Cochrane" autocomplete="off">
          <span class="hint">Separate them with commas. With no cities listed you receive nothing — add at least one to start seeing homeowner jobs.</span></div>
        <div class="field"><label for="mkt-country">Country</label><input id="mkt-country" value="${area.country}" maxlength="80"></div>
        <div class="field"><label for="mkt-region">Province / state <small>(blank = whole country)</small></label><input id="mkt-region" value="${area.region}" maxlength="80"></div>
        <div class="field"><label for="mkt-city">City <small>(shown to homeowners)</small></label><input id="mkt-city" value="${area.city}" maxlength="80"></div>
      </div>
      <label class="tick"><input type="checkbox" id="mkt-email-jobs" data-do="mailJobs"${mails && html` checked`}>
        <span>Email me when a homeowner posts a job in my trades and area <small>(at most 10 a day; the homeowner's contact is never in the email)</small></span></label>`),
  )
  // Comes last because it reads the trade boxes that were drawn above.
  showWork(stored)
}

/**
 * Gives the keys in the order of the boxes, which is that of the catalogue and not the order of
 * ticking.
 */
export const tickedTrades = () =>
  [...$('mkt-trades')!.querySelectorAll<HTMLInputElement>(':checked')].map(({ value }) => value)

/**
 * Work whose trade was unticked disappears from the page but stays in `does`, so it is ticked
 * again when the trade comes back. A trade for which the catalogue has no work gets no heading.
 */
export function showWork({ trades, services }: Stored): void {
  const ticked = tickedTrades()
  const groups = trades
    .filter(({ key }) => ticked.includes(key))
    .map((trade) => ({ ...trade, offered: services.filter(({ trade_key }) => trade_key === trade.key) }))
    .filter(({ offered }) => offered.length)
  // An empty list has two causes. If the catalogue has entries, no ticked trade offers any; if it
  // has none at all, ticking a trade wouldn't help, and the text says so.
  const none = services.length
    ? html`<p>Tick a trade above first — the work list appears here.</p>`
    : html`<p class="msg err">The work catalogue did not load, so nothing can be ticked. Reload the page; if it keeps happening, tell us.</p>`
  draw(
    $('mkt-services'),
    groups.length
      ? managedFields(
          html`${groups.map(
            (
              trade,
            ) => html`<h3>${nameOf(trade)} <small class="muted">— nothing ticked yet, so no jobs in this trade will reach you</small></h3>
              <div class="ticks">${trade.offered.map(
                (work) =>
                  html`<label class="tick"><input type="checkbox" value="${work.id}" data-do="service"${does.has(work.id) && html` checked`}> ${nameOf(work)}</label>`,
              )}</div>`,
          )}`,
        )
      : none,
  )
}
