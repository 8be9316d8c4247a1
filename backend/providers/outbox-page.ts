/*
 * Answers a request with the newest rows of `local.outbox`, either as JSON or as a page that lists
 * them beside one opened message. `outbox` reads the rows once, looks for the opened message among
 * them by the id in the path, and hands both to the small functions below, whose markup
 * `localPage` wraps. Nothing here writes to the database, and without `standIns` the request ends
 * in a 404 page before a query runs.
 */
import { html, type Markup } from '../../src/core/html'
import type { Context, Sender } from '../context'
import { json } from '../http'
import { howToOpen } from '../stand-ins'
import styles from './outbox.css?inline'
import { brand, localPage } from './page'

/**
 * One row of the query in `outbox`, whose column list has to match these names. The id is cast to
 * text there, so that it can be compared with a piece of the path.
 */
interface Message {
  id: string
  kind: 'mail' | 'text' | 'push'
  recipient: string
  reply_to: string | null
  subject: string | null
  body: string
  created_at: Date
  /**
   * Has to be a key of `ENDS`, because `pill` takes its entry apart without a fallback: a new
   * state needs an entry there first.
   */
  state: keyof typeof ENDS
  service: string | null
  reason: string | null
  due_at: Date | null
}

const KINDS = { mail: 'Mail', text: 'Text', push: 'Push' }
/** How a message ended, and the pill that says so. */
const ENDS = {
  kept: ['', 'Stays here'],
  waiting: ['unpaid', 'Waiting'],
  sending: ['unpaid', 'Being sent'],
  sent: ['sent', 'Sent'],
  refused: ['overdue', 'Refused'],
  unclear: ['overdue', 'Unclear'],
}

/** What was sent and what stays here, newest first: `/outbox`, one message at `/outbox/<id>`, all of it for tests at `/outbox?json`. */
export async function outbox(request: Request, context: Context, { standIns }: Sender): Promise<Response> {
  if (!standIns) return closed()
  const url = new URL(request.url)
  const { rows } = await context.database.query<Message>(
    `select id::text, kind, recipient, reply_to, subject, body, created_at, state, service, reason, due_at
     from local.outbox order by outbox.id desc limit 300`,
  )
  if (url.searchParams.has('json')) return json(rows)
  // `/outbox/17` gives '17'. `/outbox` gives undefined and `/outbox/` an empty string, which both
  // count as nothing opened.
  const id = url.pathname.split('/')[2]
  // Only the 300 rows read above are searched, so an older message shows as no longer kept even
  // while its row exists.
  const opened = rows.find((message) => message.id === id)
  return localPage(
    'Outbox',
    html`<div class="outbox ${id && 'opened'}">
      <header><a href="/outbox" class="brand">${brand}</a><h1>Outbox</h1><p>Every message, and how it ended. Without a service to send it, it stays here.</p></header>
      <main>
        <nav aria-label="Messages">${list(rows, id)}</nav>
        <section>${opened ? message(opened) : nothing(rows.length > 0, id)}</section>
      </main>
    </div>`,
    { styles },
  )
}

function closed(): Response {
  const body = html`<main class="door">${brand}
    <section class="fold"><h1>This page is closed</h1>${howToOpen}</section>
  </main>`
  return localPage('Outbox', body, { status: 404 })
}

function list(messages: Message[], opened: string | undefined): Markup {
  return html`<ul class="sent">${messages.map(
    ({ id, kind, recipient, subject, body, created_at, state }) => html`<li>
      <a href="/outbox/${id}" ${id === opened && html`aria-current="page"`}>
        <b>${subject ?? body}</b>${time(created_at)}
        <span>${KINDS[kind]} to ${recipient}</span>${state !== 'kept' && pill(state)}
      </a>
    </li>`,
  )}</ul>`
}

function pill(state: Message['state']): Markup {
  const [look, words] = ENDS[state]
  return html`<i class="pill ${look}">${words}</i>`
}

/**
 * The body of a mail is HTML and goes into a sandboxed frame, where scripts don't run. The
 * `<base>` in front of it sends its links to a new tab, which the popup permissions allow. Other
 * kinds are shown as text, through `withLinks`.
 */
function message({ kind, recipient, reply_to, subject, body, created_at, ...tried }: Message): Markup {
  const { state, service, reason, due_at } = tried
  return html`<div class="letter-head">
      <a class="back" href="/outbox">← All messages</a>
      <h2>${subject ?? 'Text message'}</h2>
      <dl>
        <dt>To</dt><dd>${recipient}</dd>
        ${reply_to && html`<dt>Replies to</dt><dd>${reply_to}</dd>`}
        <dt>Written</dt><dd>${time(created_at)}</dd>
        <dt>State</dt><dd>${pill(state)} ${service && `through ${service}`}${reason && `: ${reason}`}${state === 'waiting' && due_at && html`. Next try ${time(due_at)}`}</dd>
      </dl>
    </div>
    ${
      kind === 'mail'
        ? html`<iframe class="letter" title="The mail" sandbox="allow-popups allow-popups-to-escape-sandbox" srcdoc="${`<base target="_blank">${body}`}"></iframe>`
        : html`<p class="bubble">${withLinks(body)}</p>`
    }`
}

function nothing(any: boolean, asked: string | undefined): Markup {
  // Asked first, so an id without a message gets this answer even when the outbox is empty.
  if (asked)
    return html`<div class="empty"><b>This message is no longer kept.</b><a href="/outbox">All messages</a></div>`
  return any
    ? html`<div class="empty"><b>Choose a message</b>Its links work: confirmations, resets and customer pages open in a new tab.</div>`
    : html`<div class="empty"><b>Nothing has been sent yet</b>Sign up, invite somebody or send an invoice, and it appears here.</div>`
}

/**
 * Splitting by a pattern with one group keeps the matches, at the odd indexes; a text that starts
 * with a link has an empty string before it, so the count still holds. The last character of a
 * match can't be punctuation: a full stop after a link stays outside it.
 */
function withLinks(text: string): (string | Markup)[] {
  return text
    .split(/(https?:\/\/[^\s<>"]*[^\s<>".,;:!?)])/)
    .map((part, i) => (i % 2 ? html`<a href="${part}" target="_blank" rel="noopener">${part}</a>` : part))
}

/**
 * Both the day and the hour follow the server's time zone, while `datetime` holds UTC. A next try
 * that is due tomorrow gets its date too, since only today's times go without.
 */
function time(at: Date): Markup {
  const today = at.toDateString() === new Date().toDateString()
  const format: Intl.DateTimeFormatOptions = { hour: 'numeric', minute: '2-digit' }
  if (!today) Object.assign(format, { month: 'short', day: 'numeric' })
  return html`<time datetime="${at.toISOString()}">${at.toLocaleString('en-CA', format)}</time>`
}
