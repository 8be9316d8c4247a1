/*
 * Shows the operator the latest emails with their status, tries and error, and can send off again
 * those still pending. The view does the reading, while `heldTable` supplies the two functions
 * that draw the rows and set up the table.
 */
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { fmtMoment } from '../../core/format'
import { html, mailAddress } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { say } from '../../core/page'
import { view } from '../../core/view'

interface Mail {
  id: string
  created_at: string
  event: string
  to_email: string
  status: string
  attempts: number
  error: string | null
}

/**
 * The look of the pill for each status. A new status needs an entry here to get a look of its own.
 */
const LOOKS: Record<string, string> = { sent: 'paid', pending: 'draft', failed: 'overdue' }
/** What was pushed is on its way for a moment. */
const SETTLED = 2500

const { show, mount } = heldTable<Mail>({
  body: 'mkt-outbox-list',
  called: 'emails',
  columns: [
    { head: 'When', text: ({ created_at }) => fmtMoment(created_at), as: 'ac-lead date' },
    { head: 'Event', text: ({ event }) => event, as: 'ac-title' },
    { head: 'To', text: ({ to_email }) => to_email, cell: ({ to_email }) => mailAddress(to_email) },
    {
      head: 'Status',
      text: ({ status }) => status,
      cell: ({ status }) => html`<span class="pill ${LOOKS[status]}">${status}</span>`,
    },
    { head: 'Tries', text: ({ attempts }) => String(attempts), as: 'num' },
    { head: 'Error', text: ({ error }) => error, cell: ({ error }) => html`<small class="muted">${error}</small>` },
  ],
  empty: 'Nothing sent yet.',
  exported: false,
})

/** The latest mails that the marketplace wrote, and what became of them. */
export const outbox = view<Mail[]>({
  id: 'mkt-outbox',
  ofRecord: true,
  unread: 'The emails could not be loaded.',
  async read() {
    // At most 100 emails are asked for, so the table is an excerpt and not the whole record.
    const { data } = await supa.rpc('admin_marketplace_outbox', { p_limit: 100 }).throwOnError()
    return data
  },
  draw: show,
  wire: mount,
  respond: {
    async again() {
      // `data` is the number of emails sent off again, and the message tells either that count or
      // the error.
      const { data: count, error } = await supa.rpc('admin_marketplace_outbox_redispatch')
      say(
        'mkt-outbox-msg',
        error ? explain(error.message) : `Re-dispatched ${count} pending email(s).`,
        error ? 'err' : 'ok',
      )
      // The list is read again 2.5 seconds later, after a failure too. Read at once, it could
      // still show the emails as they were before.
      setTimeout(outbox.load, SETTLED)
    },
  },
})
