import { html, type Markup } from '../../core/html'

/** What the drawer says of something that could not be loaded, with the press that tries again. */
export function unread(what: string, press = 'load'): Markup {
  return html`<div class="empty"><p>${what} could not be loaded.</p><button type="button" class="btn quiet" data-do="${press}">Try again</button></div>`
}
