/*
 * Lists the message threads with partners and opens the one that is clicked. The thread and the
 * announcement form both get the list's load function, so they can refresh it after something was
 * written. The id of the opened thread is kept here, because each redraw builds the entries anew.
 */
import { html, type Markup } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { lazyView } from '../../core/views'
import { startAnnouncing } from './announce'
import { openThread } from './thread'
import { waiting } from './waiting'

export interface Thread {
  /** The partner's user id. */
  id: string
  affiliate_code: string | null
  email: string | null
  unread_count: number
  last_sender: 'affiliate' | 'admin'
  last_body: string
}

/**
 * Empty until a thread is opened; entry compares each row with it to mark the current one.
 */
let opened = ''

const threads = table<Thread>({
  id: 'affmsg-list',
  ofRecord: true,
  body: 'affmsg-threads',
  called: 'threads',
  source: stored('admin_list_affiliate_message_threads'),
  columns: [{ head: 'Partner', cell: entry }],
  search: 'Search affiliates…',
  exported: false,
  empty: 'No messages yet.',
  changed: () => waiting.load(),
  respond: {
    async open(id, { rows }) {
      opened = id
      // Comes before the thread is opened, so the mark moves at once and doesn't wait for the
      // messages.
      threads.redraw()
      await openThread(rows.find((row) => row.id === id)!, threads.load)
    },
  },
})

/** What partners ask and the operator tells them. */
export function startMessages(): void {
  startAnnouncing(threads.load)
  lazyView('affmsg-threads', () => threads.open(''))
}

/**
 * A partner without a code goes by their email, and the operator's own last message is preceded by
 * 'You: '.
 */
function entry({ id, affiliate_code, email, unread_count, last_sender, last_body }: Thread): Markup {
  return html`<button type="button" class="entry" data-do="open"${id === opened && html` aria-current="true"`} data-no-tr>
    <b data-no-tr>${affiliate_code || email}</b>${unread_count > 0 && html` <span class="badge">${unread_count}</span>`}
    <small>${email}</small>
    <span>${last_sender === 'admin' && 'You: '}${last_body}</span></button>`
}
