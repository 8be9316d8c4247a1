/*
 * Builds a customer's account page as markup from one Account: the sums, then tables of invoices
 * and estimates, and of projects and visits when there are some. It makes no requests and keeps no
 * state. Each table goes through one helper that adds a last column for links, so each row
 * function has to return one cell more than there are heads. Whether an invoice is settled is
 * asked of the same function for the sums, the status and the way to pay, which keeps the three in
 * step.
 */
import { balanceOf, effStatus, isSettled } from '../../business/owed'
import { invMoney } from '../../core/format'
import { html, type Markup, mailAddress } from '../../core/html'
import { webAddress } from '../../core/web-address'
import { type Company, companyBlock, dayText } from '../company'
import { STAGES, standOf } from '../progress/progress'
import { canPayOnline } from '../share/online'

/**
 * Fields may be null or absent, so the rows below give each one a dash, a zero or another
 * fallback.
 */
interface Invoice {
  number?: string | null
  subject?: string | null
  issued_on?: string | null
  due_on?: string | null
  amount?: number | null
  amount_paid?: number | null
  not_owed?: number | null
  status?: string | null
  /** Opens the invoice on a page of its own, where it is paid. */
  pay_token?: string | null
  /**
   * Used only when there is no pay_token, and only after webAddress has accepted it.
   */
  pay_url?: string | null
  takes_cards?: boolean
}

interface Estimate {
  number?: string | null
  issued_on?: string | null
  amount?: number | null
  status?: string | null
  share_token?: string | null
}

/**
 * The phase and progress are not shown as they stand; standOf turns them into a stage and a
 * percentage.
 */
interface Project {
  name?: string | null
  start_date?: string | null
  phase?: number | null
  progress?: number | null
  /** Opens the page on which the project is followed. */
  progress_token?: string | null
}

interface Visit {
  day?: string | null
  /** "09:00 – 11:00" */
  hours?: string | null
  title?: string | null
  status?: string | null
  /** What was done. */
  notes?: string | null
}

/**
 * An account without projects or visits may leave the lists out; they then count as empty and
 * their sections are not drawn.
 */
export interface Account {
  company: Company | null
  customer: { name?: string | null; email?: string | null }
  invoices: Invoice[]
  estimates: Estimate[]
  projects?: Project[]
  visits?: Visit[]
}

/**
 * The stored status matters only for being settled. Otherwise it is replaced by "unpaid" before
 * the due date is looked at, so an open invoice due on 2020-01-01 reads "overdue" whatever was
 * stored.
 */
const statusOf = (invoice: Invoice) => (isSettled(invoice) ? 'paid' : effStatus({ ...invoice, status: 'unpaid' }))
const sum = (invoices: Invoice[], part: (invoice: Invoice) => number) =>
  invoices.reduce((total, invoice) => total + part(invoice), 0)

export function accountView({ company, customer, invoices, estimates, projects = [], visits = [] }: Account): Markup {
  const email = company?.contact_email
  // Outstanding is summed from the open invoices and is not billed less paid. An invoice of 100
  // marked as paid with only 40 received adds 100 to billed and 40 to paid, but nothing to
  // outstanding. Amounts that are missing count as 0.
  return html`<p class="acts no-print">
      <button type="button" class="btn quiet" data-print><i data-ic=print></i>Print</button>
      <button type="button" class="btn quiet" data-print><i data-ic=doc></i>Download PDF</button>
    </p>
    <article class="inv-doc fold account">
      <header>${companyBlock(company ?? {})}<div><h1${customer.name && html` data-no-tr`}>${customer.name || 'Your account'}</h1><p class="muted">${mailAddress(customer.email)}</p></div></header>
      <dl class="sums">
        <div><dt>Total billed</dt><dd>${invMoney(sum(invoices, ({ amount }) => amount ?? 0))}</dd></div>
        <div class="in"><dt>Paid</dt><dd>${invMoney(sum(invoices, ({ amount_paid }) => amount_paid ?? 0))}</dd></div>
        <div class="due"><dt>Outstanding</dt><dd>${invMoney(
          sum(
            invoices.filter((invoice) => !isSettled(invoice)),
            balanceOf,
          ),
        )}</dd></div>
      </dl>
    </article>
    <section class="panel"><header><h2>Invoices</h2></header>
      ${table(['Invoice', 'Issued', 'Due', '#Amount', 'Status'], invoices.map(invoiceRow), 'No invoices yet.')}</section>
    <section class="panel"><header><h2>Estimates &amp; quotes</h2></header>
      ${table(['Estimate', 'Date', '#Amount', 'Status'], estimates.map(estimateRow), 'No estimates yet.')}</section>
    ${
      projects.length > 0 &&
      html`<section class="panel"><header><h2>Projects</h2></header>
        ${table(['Project', 'Started', '#Done', 'Stage'], projects.map(projectRow))}</section>`
    }
    ${
      visits.length > 0 &&
      html`<section class="panel"><header><h2>Visits</h2></header>
        ${table(['Visit', 'Day', 'Time', 'Status'], visits.map(visitRow))}</section>`
    }
    <footer>Secure account view${email && html` · Questions? <a href="mailto:${email}">${email}</a>`}<br>Powered by Wrenfold</footer>`
}

/** A head that begins with "#" stands over figures. The last column leads on. */
function table(heads: string[], rows: Markup[], none = ''): Markup {
  // "#Amount" becomes the head "Amount" with the class for figures; the sign itself is not shown.
  const head = (text: string) => html`<th${text.startsWith('#') && html` class="num"`}>${text.replace('#', '')}</th>`
  // The unnamed cell after the heads stands over the links and is left out in print. The text for
  // an empty table spans it too: five heads make a colspan of 6.
  return html`<table class="ac">
    <thead><tr>${heads.map(head)}<td class="no-print"></td></tr></thead>
    <tbody>${rows.length ? rows : html`<tr><td colspan="${heads.length + 1}">${none}</td></tr>`}</tbody>
  </table>`
}

function invoiceRow(invoice: Invoice): Markup {
  const { number, subject, issued_on, due_on, amount, pay_token } = invoice
  // Serves as the word and as the class of the pill, so a new status also needs a style.
  const status = statusOf(invoice)
  const name = html`<b>${number || '—'}</b>`
  // The number links to the invoice whenever there is a token, even if it is settled and the last
  // column offers nothing more.
  return html`<tr>
    <td class="ac-title">${pay_token ? html`<a href="${shareLink(pay_token)}" target="_blank" rel="noopener">${name}</a>` : name}${subject && html`<small data-no-tr>${subject}</small>`}</td>
    <td class="date ac-third" data-label="Issued">${dayText(issued_on) || '—'}</td>
    <td class="date ac-third" data-label="Due">${dayText(due_on) || '—'}</td>
    <td class="num ac-third" data-label="Amount">${invMoney(amount)}</td>
    <td><span class="pill ${status}">${status}</span></td>
    <td class="no-print">${wayToPay(invoice)}</td>
  </tr>`
}

/**
 * Encoding keeps a token in one piece: "a&b" becomes "a%26b" and doesn't start a second parameter.
 */
const shareLink = (token: string) => `share.html?t=${encodeURIComponent(token)}`

function wayToPay(invoice: Invoice): Markup {
  // Has to come first, so that a paid invoice which still has its token or address doesn't ask for
  // money again.
  if (isSettled(invoice)) return html`<span class="muted">—</span>`
  const { pay_token, pay_url } = invoice
  // The token wins over the address. An address such as "javascript:alert(1)" is turned down by
  // webAddress, and the customer reads "contact us" and gets no link.
  const address = pay_token ? shareLink(pay_token) : webAddress(pay_url)
  if (!address) return html`<span class="muted">contact us</span>`
  // The button names the balance and not the amount: with 30 of 100 paid it would say $70.00.
  // Without online payment the same link only says "Open".
  return html`<a class="btn" href="${address}" target="_blank" rel="noopener">${canPayOnline(invoice) ? `Pay ${invMoney(balanceOf(invoice))}` : 'Open'}</a>`
}

/**
 * Estimates borrow the colours of the invoice pills. A status that isn't listed, or none, gets the
 * tone "unpaid".
 */
const TONES: Record<string, string> = { accepted: 'paid', invoiced: 'paid', declined: 'overdue', expired: 'overdue' }

/**
 * An estimate without a status is worded "sent". The link depends on the token alone, so it also
 * stays on estimates that were accepted or declined.
 */
function estimateRow({ number, issued_on, amount, status, share_token }: Estimate): Markup {
  return html`<tr>
    <td class="ac-title"><b>${number || '—'}</b></td>
    <td class="date ac-third" data-label="Date">${dayText(issued_on) || '—'}</td>
    <td class="num ac-third" data-label="Amount">${invMoney(amount)}</td>
    <td><span class="pill ${TONES[status ?? ''] ?? 'unpaid'}">${status || 'sent'}</span></td>
    <td class="no-print">${share_token ? html`<a class="btn quiet" href="estimate.html?t=${encodeURIComponent(share_token)}">Review &amp; approve →</a>` : html`<span class="muted">—</span>`}</td>
  </tr>`
}

function projectRow(project: Project): Markup {
  const { name, start_date, progress_token } = project
  // The stage counts from 1 and the list of names from 0, hence the subtraction below: stage 1
  // takes the first name.
  const { stage, done } = standOf(project)
  return html`<tr>
    <td class="ac-title" data-no-tr><b>${name}</b></td>
    <td class="date ac-third" data-label="Started">${dayText(start_date) || '—'}</td>
    <td class="num ac-third" data-label="Done">${done}%</td>
    <td><span class="pill plain sent">${STAGES[stage - 1]}</span></td>
    <td class="no-print">${progress_token && html`<a class="btn quiet" href="progress.html?t=${encodeURIComponent(progress_token)}">See progress →</a>`}</td>
  </tr>`
}

/**
 * The word and the tone for a visit's status. Any other status, or none, reads "planned", so a new
 * one has to be added here to be told apart.
 */
const VISITS: Record<string, [word: string, tone: string]> = { done: ['done', 'paid'], started: ['under way', 'sent'] }

/** One that is over opens to what was done. */
function visitRow({ day, hours, title, status, notes }: Visit): Markup {
  const [word, tone] = VISITS[status ?? ''] ?? ['planned', 'unpaid']
  const name = html`<b${title && html` data-no-tr`}>${title || 'Visit'}</b>`
  // Notes are shown only for a finished visit. Any other status, missing notes or mere spaces give
  // an empty value, and the name stands without anything to open.
  const told = status === 'done' && notes?.trim()
  // The last cell stays empty because visits lead nowhere, but it must be there to match the extra
  // column that table adds to the head.
  return html`<tr>
    <td class="ac-title">${told ? html`<details><summary>${name}</summary><small data-no-tr>${told}</small></details>` : name}</td>
    <td class="date ac-third" data-label="Day">${dayText(day)}</td>
    <td class="date ac-third" data-label="Time">${hours || '—'}</td>
    <td><span class="pill ${tone}">${word}</span></td>
    <td class="no-print"></td>
  </tr>`
}
