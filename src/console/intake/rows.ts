import { fmtDate, fmtTime } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { Database } from '../../core/tables'

export type QuoteRequest = Database['public']['Tables']['quote_requests']['Row']

const STATUSES = ['new', 'contacted', 'quoted', 'closed']

export function requestRow(request: QuoteRequest): Markup {
  const { id, created_at, customer_name, address, email, phone, service, message, status } = request
  const answered = status === 'quoted' || status === 'closed'
  return html`<tr data-id="${id}"${status === 'new' && html` class="new"`}>
    <td class="date">${fmtDate(created_at)}<small>${fmtTime(created_at)}</small></td>
    <td class="from" data-no-tr><b>${customer_name || '—'}</b>${referred(request)}${address && html`<small>${address}</small>`}</td>
    <td class="contact" data-no-tr>${contact(email, phone)}</td>
    <td class="needs"><b>${service || '—'}</b>${message && html`<small>${message}</small>`}</td>
    <td><div class="standing">
      <span class="pill ${answered ? 'paid' : 'unpaid'}">${status}</span>
      <select data-do="status" aria-label="Status of ${customer_name}">${STATUSES.map((choice) => html`<option${choice === status && html` selected`}>${choice}</option>`)}</select>
    </div></td>
    <td><div class="acts">
      <button type="button" class="mini" data-do="open" title="Creates the job with this customer, the kind of work and the request notes already filled">Open as job</button>
      <button type="button" class="mini" data-do="customer">Add as customer</button>
      <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>
    </div></td>
  </tr>`
}

function referred({ homeowner_code: code }: QuoteRequest): Markup | null {
  if (!code) return null
  const fee = `Sent by a homeowner referrer (code ${code}). A connection fee applies only if this job is later paid online through Wrenfold, at the published amounts — $0 today.`
  return html` <span class="referred" title="${fee}">homeowner referral</span>`
}

function contact(email: string, phone: string | null): Markup | string {
  if (!email && !phone) return '—'
  const address = email.split(/(?<=@)/).map((part) => html`${part}<wbr>`)
  return html`${email && html`<a href="mailto:${email}">${address}</a>`}${phone && html`<a href="tel:${phone}">${phone}</a>`}`
}
