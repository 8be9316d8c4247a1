/*
 * Turns a customer's account into the five tabbed panes of the profile: invoices, jobs, visits,
 * estimates and notes. Each pane is a label, perhaps a count, and finished markup; profile.ts
 * draws the tabs and decides which pane is visible. The record panes share one table builder, and
 * rows that offer actions carry the record's id for the handlers in profile.ts. Nothing is read
 * here, and rows keep the order that the account has them in.
 */
import { agreedPrice } from '../../business/estimate-options'
import { shownStatus } from '../../business/estimate-status'
import { effStatus, leftToPay } from '../../business/owed'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { type Account, type Customer, type Estimate, type Invoice, isVisit, type Job } from './account'
import { summary } from './head'
import { strayBox } from './strays'
import { visitRows } from './visits'

interface Pane {
  label: string
  /**
   * Left out, the tab has no badge; 0 still shows one, because the drawing code tests for
   * undefined.
   */
  count?: number
  content: Markup
}

/**
 * The order matters beyond looks: profile.ts remembers the open pane by its place, so a pane that
 * came and went between two drawings would shift the choice.
 */
export function panes(customer: Customer, account: Account): Pane[] {
  const { invoices, jobs, visits, estimates } = account
  return [
    { label: 'Invoices', count: invoices.length, content: invoicePane(customer, account) },
    { label: 'Jobs / Projects', count: jobs.length, content: jobPane(jobs) },
    { label: 'Visits', count: visits.length + jobs.filter(isVisit).length, content: visitPane(account) },
    { label: 'Estimates', count: estimates.length, content: estimatePane(estimates) },
    { label: '🗒️ Activity / Notes', content: notesPane(customer, account) },
  ]
}

/** How a column head begins: over figures, and over what narrow pages do without. */
const KINDS = new Map([
  ['#', 'num'],
  ['~', 'ac-off'],
])

/**
 * Each row must have as many cells as there are heads, since the empty row spans heads.length
 * columns. With no rows, the text in none fills the body.
 */
function table(heads: string[], rows: Markup[], none: string): Markup {
  // The mark picks the class and is then cut off: '#Amount' gives class num and the text Amount,
  // while 'Job' has no entry in KINDS and stays as it is. Empty names never get here, so name[0]
  // exists.
  const head = (name: string) => html`<th class="${KINDS.get(name[0]!)}">${name.replace(/^[#~]/, '')}</th>`
  return html`<table class="ac">
    <thead><tr>${heads.map((name) => (name ? head(name) : html`<td></td>`))}</tr></thead>
    <tbody>${rows.length ? rows : html`<tr data-nohit><td colspan="${heads.length}">${none}</td></tr>`}</tbody>
  </table>`
}

const actions = (act: string) =>
  html`<div class="acts"><button type="button" class="mini" data-do="${act}">Actions ▾</button></div>`

function invoicePane(customer: Customer, { invoices, strays, jobNames }: Account): Markup {
  const heads = ['Invoice', 'Job', '~Issued', '~Due', '#Amount', '#Paid', '#Balance', 'Status', '']
  const row = (invoice: Invoice) => {
    const { id, number, job_id, issued_on, due_on, amount, amount_paid } = invoice
    // A balance of zero or less is shown as zero, so an overpaid invoice has no negative figure
    // here.
    const left = leftToPay(invoice)
    // Worked out once, so that the row's class, the balance and the pill agree on what is overdue.
    const status = effStatus(invoice)
    // The handlers look the invoice up again by its id, which the row carries in data-id.
    return html`<tr data-id="${id}"${status === 'overdue' && html` class="owing"`}>
      <td class="id"><b>${number || '—'}</b></td>
      <td class="ac-lead" data-no-tr>${jobNames.get(job_id ?? '') ?? '—'}</td>
      <td class="date ac-off">${fmtDate(issued_on)}</td>
      <td class="date ac-off">${fmtDate(due_on)}</td>
      <td class="num ac-third">${money(amount)}</td>
      <td class="num ac-third">${money(amount_paid)}</td>
      <td class="num ac-third ${status === 'overdue' && 'owed'}">${left > 0 ? html`<b>${money(left)}</b>` : money(0)}</td>
      <td><span class="pill ${status}">${status}</span></td>
      <td>${actions('invoice-actions')}</td>
    </tr>`
  }
  // The box for linking appears only while there are unlinked invoices under other names.
  return html`${table(heads, invoices.map(row), 'No invoices.')}${strays > 0 && strayBox(customer, strays)}`
}

function jobPane(jobs: Job[]): Markup {
  const row = (job: Job) => html`<tr>
    <td data-no-tr><b>${job.name || 'Job'}</b></td>
    <td class="date">${fmtDate(job.scheduled_date || job.created_at)}</td>
    <td class="num">${job.contract_value ? money(job.contract_value) : '—'}</td>
    <td>${standing(job)}</td>
  </tr>`
  return table(['Job', 'Date', '#Contract', 'Status'], jobs.map(row), 'No jobs yet.')
}

function standing({ active, progress, visit_no, status, work_done_at }: Job): Markup {
  // Anything but false is active, null included. Progress is tested against null so that 0 still
  // prints as 0%.
  if (active !== false) return html`<span class="pill unpaid">active</span>${progress != null && ` ${progress}%`}`
  // A visit that was switched off with neither a status nor a finishing time never took place, so
  // it reads archived. With work_done_at set, the same job reads complete, as does any inactive
  // job without a visit_no.
  const isCalledOff = visit_no && !status && !work_done_at
  return isCalledOff ? html`<span class="pill draft">archived</span>` : html`<span class="pill paid">complete</span>`
}

function visitPane(account: Account): Markup {
  const none =
    'No visits yet — completed visits (Recurring services) and lifecycle-stamped jobs land here automatically.'
  // The five heads match the five cells of both kinds of row from visitRows, and the tab's count
  // equals the number of those rows.
  return html`${table(['Date', 'Visit', 'In – out', 'Status', 'Proof'], visitRows(account), none)}
    <p class="note">Every completed visit is a record — times, photos, notes — you can print or email when a customer asks "when were you here?"</p>`
}

/**
 * Borrows the colours of the invoice pills. A status that is not listed falls back to unpaid, but
 * its own word is still printed.
 */
const TONES: Record<string, string> = { accepted: 'paid', invoiced: 'paid', declined: 'overdue', expired: 'overdue' }

function estimatePane(estimates: Estimate[]): Markup {
  const row = (estimate: Estimate) => {
    const { id, number, issued_on } = estimate
    // The status and the price come from shared helpers rather than straight from the record's
    // fields, so a change of either rule belongs there.
    const status = shownStatus(estimate)
    return html`<tr data-id="${id}">
      <td class="id"><b>${number || '—'}</b></td>
      <td class="date">${fmtDate(issued_on)}</td>
      <td class="num">${money(agreedPrice(estimate))}</td>
      <td><span class="pill ${TONES[status] ?? 'unpaid'}">${status}</span></td>
      <td>${actions('estimate-actions')}</td>
    </tr>`
  }
  return table(['Estimate', 'Date', '#Amount', 'Status', ''], estimates.map(row), 'No estimates.')
}

/**
 * Both buttons reuse actions of the profile head. They need no disabled state, because panes are
 * drawn only once the account is read.
 */
function notesPane(customer: Customer, account: Account): Markup {
  return html`<div class="acts">
      <button type="button" class="btn quiet" data-do="statement" title="Print / save the full account statement"><i data-ic=print></i>Print statement</button>
      <button type="button" class="btn quiet" data-do="change" title="Edit this customer's internal notes"><i data-ic=edit></i>Edit notes</button>
    </div>
    <h3>Notes</h3>
    <p class="written" data-no-tr>${customer.notes || 'No internal notes yet — add them when you edit this customer.'}</p>
    <h3>Activity summary</h3><p>${summary(customer, account)}</p>`
}
