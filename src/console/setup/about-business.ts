/*
 * Draws the setup steps that ask about the business itself: who runs it, where and in which trade
 * it works, and what else is worth telling. Each step is built from the one Setup object, with its
 * texts from wordsOf and its values from the answers, so drawing it again restores what was
 * entered. Nothing is changed here: the fields carry the names of the answers, and the buttons and
 * inputs carry data-do words for the code that handles them. Lists that change while a step is
 * open have functions and containers of their own.
 */
import { isInCanada } from '../../business/tax-name'
import { html, type Markup } from '../../core/html'
import { tags } from '../../core/tags'
import { CREDENTIALS, type Credential } from './answers'
import { placeTags } from './places'
import { foundTrades, labelOf, type Setup, tradeLabel, wordsOf } from './setup'

/**
 * The most trades that are asked for at once below the search field.
 */
const SHOWN_TRADES = 60

/**
 * The name of each input is the key of its answer, such as business_name; the ids serve the
 * labels. Renaming one of the names cuts the field off from its answer.
 */
export function who(setup: Setup): Markup {
  const { answers } = setup
  const words = wordsOf(setup)
  return html`<h2>${words.s1}</h2><p class="note">${words.s1note}</p>
    <div class="field"><label for="bs-biz">${words.biz}</label>
      <input id="bs-biz" name="business_name" value="${answers.business_name}" maxlength="120" autocomplete="organization" required></div>
    <div class="field"><label for="bs-who">${words.who}</label>
      <input id="bs-who" name="contact_name" value="${answers.contact_name}" maxlength="120" autocomplete="name" required></div>
    <div class="field"><label for="bs-phone">${words.phone}</label>
      <input id="bs-phone" name="phone" value="${answers.phone}" maxlength="40" type="tel" autocomplete="tel" required>
      <span class="hint">${words.phoneNote}</span></div>`
}

export function where(setup: Setup): Markup {
  const { answers, trades } = setup
  const words = wordsOf(setup)
  // Compares with the answer so that the chosen option is selected again after each drawing. A
  // comparison that fails puts nothing into the tag.
  const option = (value: string, label: string, chosen: string) =>
    html`<option value="${value}"${value === chosen && html` selected`}>${label}</option>`
  // The field for another area has no name, because its text isn't an answer itself: the places
  // are kept in service_areas. The main trade is required only if there are trades to choose from,
  // as otherwise the empty first option would block the step. Choosing the mode or the trade asks
  // for another drawing, since the mode decides whether the other trades are shown at all, and the
  // main trade is left out of them.
  return html`<h2>${words.s2}</h2><p class="note">${words.s2note}</p>
    <div class="field"><label for="bs-city">${words.city}</label>
      <input id="bs-city" name="city" value="${answers.city}" maxlength="80" data-places required></div>
    <div class="field"><label for="bs-area-add">${words.areas}</label><span class="hint">${words.areasNote}</span>
      <div id="bs-areas">${areas(setup)}</div>
      <input id="bs-area-add" placeholder="Surrey" data-places data-do="addArea" enterkeyhint="done"></div>
    <div class="field"><label for="bs-mode">${words.mode}</label><select id="bs-mode" name="trade_mode" data-do="again">
      ${option('single', words.single, answers.trade_mode)}${option('gc', words.gc, answers.trade_mode)}</select></div>
    <div class="field"><label for="bs-trade">${words.trade}</label><select id="bs-trade" name="primary_trade" data-do="again"${trades.length > 0 && html` required`}>
      ${option('', words.choose, answers.primary_trade)}
      ${trades.map((trade) => option(trade.key, labelOf(setup, trade), answers.primary_trade))}</select></div>
    ${answers.trade_mode === 'gc' && others(setup)}`
}

/**
 * Fills #bs-areas, either with a tag for each place or with a line saying that there is none yet.
 */
export function areas(setup: Setup): Markup {
  if (setup.answers.service_areas.length) return placeTags(setup, 'service_areas')
  return html`<p class="none">${wordsOf(setup).areasNone}</p>`
}

/**
 * Shown only in the gc mode. The ticked trades stand apart from the search results, so they stay
 * visible when a search no longer finds them.
 */
function others(setup: Setup): Markup {
  const words = wordsOf(setup)
  return html`<div class="field"><label for="bs-osearch">${words.others}</label><span class="hint">${words.othersNote}</span>
    <div id="bs-others">${tickedTrades(setup)}</div>
    <input id="bs-osearch" type="search" value="${setup.search}" placeholder="${words.othersSearch}" data-search="otherTrades">
    <div class="found" id="bs-found">${otherTrades(setup)}</div></div>`
}

export function tickedTrades(setup: Setup): Markup {
  const { otherTrades: ticked, primary_trade } = setup.answers
  // A trade may have been ticked before it was chosen as the main one. It is skipped here but
  // stays in the set: with plumbing and roofing ticked and roofing as the main trade, only
  // plumbing is listed. If all that is ticked is the main trade, the line for "none" appears.
  const entries = [...ticked].filter((key) => key !== primary_trade)
  const words = wordsOf(setup)
  if (!entries.length) return html`<p class="none">${words.othersNone}</p>`
  const named = entries.map((key) => ({ label: tradeLabel(setup, key), value: key }))
  return tags(named, words.remove, 'dropTrade')
}

export function otherTrades(setup: Setup): Markup {
  const { otherTrades: ticked, primary_trade } = setup.answers
  // The ticks come from the set of keys and not from the page, so a trade ticked in an earlier
  // search is ticked again when another search brings it back.
  return html`${foundTrades(setup, (key) => key === primary_trade, SHOWN_TRADES).map(
    (trade) =>
      html`<label class="tick"><input type="checkbox" value="${trade.key}" data-do="tickTrade"${ticked.has(trade.key) && html` checked`}> ${labelOf(setup, trade)}</label>`,
  )}`
}

export function more(setup: Setup): Markup {
  const { answers } = setup
  const words = wordsOf(setup)
  const inCanada = isInCanada(setup)
  // Has one entry for each credential, as the fields below look up their label by kind. A new kind
  // also needs an answer named after it: licence gives the id bs-licence and the name licence_no.
  const papers = { licence: words.lic, insurance: words.ins, wcb: words.wcb }
  // The wcb field appears only for a business in Canada, and the note on photos changes with the
  // same test, so that the two agree.
  return html`<h2>${words.s3}</h2><p class="note">${words.s3note}</p>
    <div class="grid pairs" style="--cols:2">
      <div class="field"><label for="bs-crew">${words.crew}</label>
        <input id="bs-crew" name="crew_size" value="${answers.crew_size}" min="0" max="999" inputmode="numeric"></div>
      <div class="field"><label for="bs-years">${words.years}</label>
        <input id="bs-years" name="years_in_business" value="${answers.years_in_business}" min="0" max="99" inputmode="numeric"></div>
    </div>
    ${CREDENTIALS.filter((kind) => kind !== 'wcb' || inCanada).map(
      (kind) => html`<div class="field"><label for="bs-${kind}">${papers[kind]}</label>
        <input id="bs-${kind}" name="${kind}_no" value="${answers[`${kind}_no`]}" maxlength="80" autocomplete="off">${photo(setup, kind, papers[kind])}</div>`,
    )}
    <p class="note">${words.declared}</p>
    <p class="note">${inCanada ? words.photoNote : words.photoNoteAbroad}</p>
    <div class="field"><label for="bs-heard">${words.heard}</label>
      <input id="bs-heard" name="heard_from" value="${answers.heard_from}" maxlength="120" autocomplete="off"></div>`
}

function photo(setup: Setup, kind: Credential, paper: string): Markup {
  const words = wordsOf(setup)
  // A kind without a photo is missing from the record. Then there is neither preview nor remove
  // button, and the label offers to add a photo instead of changing it.
  const held = setup.answers.photos[kind]
  // The file input has an empty name, which keeps it out of the form's data; data-value tells
  // which credential a photo belongs to. The paper's name is repeated for screen readers, because
  // the buttons for the different papers would otherwise sound alike.
  return html`<div class="acts">
    ${
      held &&
      html`<img src="${held}" alt=""><span>${words.photoOn}</span>
      <button type="button" class="mini" data-do="dropPhoto" data-value="${kind}" aria-label="${words.remove}: ${paper}">${words.remove}</button>`
    }
    <label class="mini"><i data-ic=camera></i>${held ? words.changePhoto : words.addPhoto}<span class="sr"> (${paper})</span>
      <input type="file" class="sr" id="bs-photo-${kind}" name="" accept="image/*" capture="environment" data-do="photo" data-value="${kind}"></label>
  </div>`
}
