/*
 * Draws a tool as a list item around the lines and buttons that a caller hands in. The service
 * line is made here too, as one of the lines that a caller may pass, and its wording follows how
 * near the next service is.
 */
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { svcDue } from './due'
import { type Item, statusPill } from './item'

/** A tool as it stands in every list. `lines` say where it is, `buttons` what can be done with it. */
export function card(item: Item, lines: (Markup | false | null | undefined)[], buttons: Markup): Markup {
  const { id, name, category, identifier, photo, status } = item
  return html`<li data-id="${id}" class="${status === 'retired' && 'past'}">
    <header>
      ${photo && html`<img data-photo-ref="${photo}" alt="">`}
      <div><h3 data-no-tr>${name}</h3>${category && html`<small>${category}</small>`}</div>
      ${statusPill(status)}
    </header>
    ${identifier && html`<p data-no-tr><span class="pic">🔖 </span>${identifier}</p>`}
    ${lines.map((line) => line && html`<p>${line}</p>`)}
    <div class="acts">${buttons}</div></li>`
}

/**
 * The places stand for the results 0, 1 and 2 of svcDue, so the order here has to follow that
 * function.
 */
const URGENCY = ['due ', html`<span class="soon">due </span>`, html`<span class="late">overdue </span>`]

/**
 * Without a date this gives false, which card skips among its lines. A service 14 days away still
 * counts as soon, one 15 days away is plainly due, and yesterday's is overdue.
 */
export function serviceLine({ next_service }: Item): Markup | false {
  return next_service
    ? html`<i data-ic=tool></i><span data-meant="upkeep">Service ${URGENCY[svcDue(next_service)]}${fmtDate(next_service)}</span>`
    : false
}
