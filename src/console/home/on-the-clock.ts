/*
 * Builds the panel that lists who is clocked in, from data its caller has already read. Undefined,
 * null and a count of 0 all show no list, but each has its own sentence, so a failed read never
 * passes for an idle crew.
 */
import { html, type Markup, theirs } from '../../core/html'
import { hasView } from '../../core/page'
import type { Today } from './attention'

/** Who is clocked in, and at which job. Nothing while it is being read; null when it can't be. */
export function onTheClock(working?: Today['working']): Markup {
  return html`<section class="panel on-the-clock">
    <h2>On the clock now</h2>
    ${working?.count ? html`<ul>${people(working)}</ul>` : html`<p class="muted">${noneShown(working)}</p>`}
    ${hasView('view-team-time') && html`<button type="button" class="mini" data-do="follow" data-cc-view="view-team-time">Crew time</button>`}
  </section>`
}

function people({ count, first }: NonNullable<Today['working']>): Markup {
  // The list may hold fewer people than the count: 8 working with 5 listed ends in "and 3 more".
  const more = count - first.length
  return html`${first.map(({ name, job }) => html`<li><b data-no-tr>${name}</b>${job && html` · ${theirs(job)}`}</li>`)}${more > 0 && html`<li>and ${more} more</li>`}`
}

function noneShown(working?: Today['working']): string {
  if (working) return 'No one is clocked in right now.'
  return working === null ? 'Your crew could not be loaded. Reload to try again.' : '…'
}
