import { html, type Markup } from './html'

/** What was added, each with a way to take it off again. */
export function tags(entries: { label: string; value: string }[], remove: string, action: string): Markup {
  return html`<ul class="tags">${entries.map(
    ({ label, value }) =>
      html`<li>${label}<button type="button" data-do="${action}" data-value="${value}" aria-label="${remove} ${label}"><i data-ic=close></i></button></li>`,
  )}</ul>`
}
