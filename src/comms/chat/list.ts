/*
 * Draws the first screen of the drawer from what `chat` holds: a line for loading, for a failed
 * load or for no conversations, otherwise the channels that fit the search. `body` picks the case,
 * and `row` draws a channel as a button with its id, which `open` in `respond` gives back. No list
 * is kept here, so a redraw reads `chat` afresh.
 */
import { html, type Markup } from '../../core/html'
import { type Channel, chat, countText, loadChannels } from './channels'
import type { Screen } from './drawer'
import { holds, marked, noneFound } from './search'
import { unread } from './unread'

/**
 * A type without an entry here, or none at all, gets 'users' in `row`.
 */
const ICONS: Record<string, string> = { announce: 'bell', job: 'briefcase', direct: 'chat' }

export const list: Screen = {
  title: 'Messages',
  isFirst: true,
  isSearched: true,
  body(query) {
    if (chat.state === 'loading') return html`<p class="empty">Loading…</p>`
    // Asked before the length, or a failed load that left no channels would be told as "No
    // conversations yet".
    if (chat.state === 'unread') return unread('Your conversations')
    if (!chat.channels.length) {
      return html`<div class="empty"><i data-ic=chat></i><b>No conversations yet.</b><p>Job channels and messages will appear here.</p></div>`
    }
    // An empty query is contained in any text, so it keeps all channels, also those without a last
    // message.
    const found = chat.channels.filter(
      ({ display_name, last_body }) => holds(display_name, query) || holds(last_body, query),
    )
    return found.length
      ? html`<ul>${found.map((channel) => row(channel, query))}</ul>`
      : noneFound('conversations', query)
  },
  foot: () =>
    html`<button type="button" class="btn full" id="chat-new" data-do="new"><i data-ic=add></i>Start a conversation</button>`,
  respond: { load: loadChannels, open: (channel) => channel },
}

function row({ id, type, display_name, last_body, unread }: Channel, query: string): Markup {
  const count = countText(unread ?? 0)
  return html`<li><button type="button" data-do="open" data-id="${id}">
    <span class="sign" aria-hidden="true"><i data-ic=${ICONS[type ?? ''] ?? 'users'}></i></span>
    <span><b data-no-tr>${marked(display_name, query)}</b>${last_body ? html`<small data-no-tr>${marked(last_body, query)}</small>` : html`<small>No messages yet</small>`}</span>
    ${count && html`<span class="badge" aria-label="${count} unread">${count}</span>`}</button></li>`
}
