/*
 * Lays out the table of quote requests. Most columns give a plain `text` beside the `cell` that
 * draws it, so a change to what a column shows usually concerns both. The cells build their markup
 * through `html`, which keeps what visitors typed as text. Controls carry only a `data-do` name;
 * what they do is decided by the inbox, which answers those names.
 */
import { asRequested } from '../../business/preferred-time'
import { fmtDate, fmtTime } from '../../core/format'
import { html, type Markup, mailAddress } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { actionsButton } from '../../core/sheet'
import type { Database } from '../../core/tables'
import { callAddress } from '../../core/web-address'

export type QuoteRequest = Database['public']['Tables']['quote_requests']['Row']

/**
 * The options have no value of their own, so the browser takes their text as the value and that
 * text is what gets stored. The words must match the stored ones exactly.
 */
const STATUSES = ['new', 'contacted', 'quoted', 'closed']

export const { show: showRequests } = heldTable<QuoteRequest>({
  body: 'qr-list',
  called: 'quote requests',
  columns: [
    { head: 'Received', text: ({ created_at }) => fmtDate(created_at), cell: receivedCell, as: 'date' },
    { head: 'Name', text: ({ customer_name }) => customer_name, cell: nameCell, as: 'from' },
    {
      head: 'Contact',
      // Leaves out what is missing, so a request with only a phone number gives just that, without
      // a stray space.
      text: ({ email, phone }) => [email, phone].filter(Boolean).join(' '),
      cell: contactCell,
      as: 'contact',
    },
    {
      head: 'Needs',
      // 'Lawn mowing' with the message 'Weekly' gives 'Lawn mowing: Weekly'; without a message the
      // colon goes too.
      text: ({ service, message }) => [service, message].filter(Boolean).join(': '),
      cell: needsCell,
      as: 'needs',
    },
    { head: 'Status', text: ({ status }) => status, cell: statusCell },
    { head: '', cell: actionsCell },
  ],
  search: 'Search…',
  empty: 'No quote requests yet. Share your link above to start receiving them.',
  // Gives false for the other statuses, so only new requests stand out.
  rowAs: ({ status }) => status === 'new' && 'new',
})

function receivedCell({ created_at }: QuoteRequest): Markup {
  return html`${fmtDate(created_at)}<small>${fmtTime(created_at)}</small>`
}

function nameCell(request: QuoteRequest): Markup {
  const { customer_name, address } = request
  // A missing name becomes a dash, since the row still has to be recognisable, while a missing
  // address leaves out its line.
  return html`<b data-no-tr>${customer_name || '—'}</b>${referred(request)}${address && html`<small data-no-tr>${address}</small>`}`
}

function needsCell({ service, message }: QuoteRequest): Markup {
  // The message goes through `asRequested` for display, which is where a preferred time gets its
  // own wording; the column's `text` keeps the message as it was stored.
  return html`<b data-no-tr>${service || '—'}</b>${message && html`<small>${asRequested(message)}</small>`}`
}

function statusCell({ status, customer_name }: QuoteRequest): Markup {
  // The label names the customer because each row has such a select, and they would sound alike
  // otherwise.
  return html`<select data-do="status" aria-label="Status of ${customer_name}">${STATUSES.map((choice) => html`<option${choice === status && html` selected`}>${choice}</option>`)}</select>`
}

function actionsCell({ customer_name }: QuoteRequest): Markup {
  // `job` acts at once, while `change` opens a sheet with the rarer actions.
  return html`<div class="acts">
    <button type="button" class="mini" data-do="job" title="Creates the job with this customer, the kind of work and the request notes already filled">Open as job</button>
    ${actionsButton(customer_name || 'this request', 'change')}
  </div>`
}

function referred({ homeowner_code: code }: QuoteRequest): Markup | null {
  // Requests that came without a referrer's code get no mark.
  if (!code) return null
  const fee = `Sent by a homeowner referrer (code ${code}). A connection fee applies only if this job is later paid online through Wrenfold, at the published amounts.`
  return html` <span class="referred" title="${fee}">homeowner referral</span>`
}

function contactCell({ email, phone }: QuoteRequest): Markup {
  // The dash stands only when both are missing. With one of them, the other simply leaves no link.
  if (!email && !phone) return html`—`
  return html`<span data-no-tr>${email && html`<a href="mailto:${email}">${mailAddress(email)}</a>`}${phone && html`<a href="${callAddress(phone)}">${phone}</a>`}</span>`
}
