/*
 * Draws the four steps about jobs from homeowners: whether they are wanted, which kinds of work,
 * in which cities, and under which terms. The functions read the answers in Setup and return
 * markup without changing anything. Their buttons and boxes name an action in data-do, which the
 * responders in jobs-wanted.ts and wizard.ts answer by changing Setup and mostly drawing again.
 * Boxes and search fields here have no name, so takeEntered doesn't collect them, and their state
 * has to reach Setup through those responders.
 */
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { placeTags } from './places'
import { foundTrades, labelOf, type Setup, tradeLabel, wordsOf } from './setup'

/**
 * An empty search fits every trade, so this also limits what is listed before anything is typed.
 */
const SHOWN_TRADES = 40

/**
 * The frame draws no "next" button for this step. "Yes" leads on to step 5, "no" saves at once.
 */
export function offer(setup: Setup): Markup {
  const words = wordsOf(setup)
  return html`<h2>${words.s4}</h2><p class="note">${words.s4note}</p>
    <button type="button" class="btn big full" id="bs-yes" data-do="yes">${words.optYes}</button>
    <button type="button" class="btn big full quiet" id="bs-no" data-do="no">${words.optNo}</button>`
}

/**
 * Trades come in the order in which they were added. The search field takes the place of the
 * button while addsTrade is set.
 */
export function work(setup: Setup): Markup {
  const { primary_trade, jobTrades } = setup.answers
  const words = wordsOf(setup)
  return html`<h2>${primary_trade && `${tradeLabel(setup, primary_trade)} — `}${words.s5any}</h2><p class="note">${words.s5note}</p>
    ${[...jobTrades].map((key) => servicesOf(setup, key))}
    ${
      setup.addsTrade
        ? html`<div class="field"><input id="bs-search" type="search" value="${setup.search}" placeholder="${words.searchTrades}" aria-label="${words.searchTrades}" data-search="furtherTrades">
            <div class="found" id="bs-found">${furtherTrades(setup)}</div></div>`
        : html`<button type="button" class="btn quiet" id="bs-more" data-do="moreTrades">${pictured(words.addTrade)}</button>`
    }
    <p class="note">${words.cred}</p>`
}

function servicesOf(setup: Setup, trade: string): Markup {
  const { primary_trade, jobServices } = setup.answers
  const words = wordsOf(setup)
  const name = tradeLabel(setup, trade)
  // Undefined means that reading failed, which offers another try. A trade that was read but has
  // no services gives an empty array, which is truthy and so shows no error.
  const services = setup.services.get(trade)
  return html`<fieldset><legend><b>${name}</b></legend>
    <div class="acts"><button type="button" class="mini" id="bs-all-${trade}" data-do="allServices" data-value="${trade}">${words.allTrade}</button>
      ${
        trade !== primary_trade &&
        html`<button type="button" class="mini" data-do="dropJobTrade" data-value="${trade}" aria-label="${words.remove}: ${name}">${words.remove}</button>`
      }</div>
    ${
      services
        ? html`<div class="services">${services.map(
            (service) =>
              html`<label class="tick"><input type="checkbox" value="${service.id}" data-do="tickService"${jobServices.has(service.id) && html` checked`}> ${labelOf(setup, service)}</label>`,
          )}</div>`
        : html`<p class="msg err">${words.unread} <button type="button" class="mini" data-do="readAgain" data-value="${trade}">${words.retry}</button></p>`
    }</fieldset>`
}

/**
 * Also called by itself while somebody types, to fill #bs-found without replacing the search
 * field.
 */
export function furtherTrades(setup: Setup): Markup {
  const found = foundTrades(setup, (key) => setup.answers.jobTrades.has(key), SHOWN_TRADES)
  return html`${found.map(
    (trade) =>
      html`<button type="button" data-do="addJobTrade" data-value="${trade.key}">${labelOf(setup, trade)}</button>`,
  )}`
}

export function cities(setup: Setup): Markup {
  const words = wordsOf(setup)
  return html`<h2>${words.s6}</h2><p class="note">${words.s6note}</p>
    <div id="bs-chips">${placeTags(setup, 'jobCities')}</div>
    <input id="bs-city-add" placeholder="Langley" aria-label="${words.s6}" data-places data-do="addCity" enterkeyhint="done">`
}

/**
 * The box stays disabled and the text hidden until hasReadTerms is set, so nobody can accept
 * before opening the terms.
 */
export function terms(setup: Setup): Markup {
  const { jobServices, jobCities, hasReadTerms, acceptsTerms } = setup.answers
  const words = wordsOf(setup)
  return html`<h2>${words.s7}</h2><p><b>${words.summary(jobServices.size, jobCities.length)}</b></p>
    <button type="button" class="btn quiet" id="bs-terms-open" data-do="readTerms">${words.termsLink}</button>
    <div id="bs-terms-body" tabindex="0"${!hasReadTerms && html` hidden`}>${words.termsBody.map((text) => html`<p>${text}</p>`)}</div>
    <label class="tick"><input type="checkbox" id="bs-terms" data-do="acceptTerms"${!hasReadTerms && html` disabled`}${acceptsTerms && html` checked`}> ${words.terms}${words.termsLink}</label>
    <p class="note">${hasReadTerms ? words.termsNote : words.termsOpen}</p>`
}
