/*
 * Draws the payments to the crew as a table with a summary of confirmed receipts above or beside
 * it, and exports them as CSV. The table stops at a fixed number of rows, while the summary and
 * the export go through the whole list. Names are looked up in the manager's current team, so that
 * has to be loaded before anything is drawn.
 */
import { deduction, payRef, whyVoid } from '../../business/pay'
import { fmtDate, fmtPeriod, money, writeFor } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { downloadCSV } from '../../core/lists/csv'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { element, manager } from '../manager'
import type { Payment, Team } from '../team'

/** The export holds them all. */
const MOST = 300

/** What was paid to the crew, the newest first. */
export function drawHistory({ pays }: Team): void {
  // Spans the seven columns that `row` fills, and has to change along with them.
  const told = (text: string) => html`<tr data-nohit><td colspan="7">${text}</td></tr>`
  const rest = `Showing the ${MOST} most recent of ${pays.length} payments — the ⬇ CSV export still includes them all.`
  // Takes the first 300 as they come: nothing is sorted here, so the list must already have the
  // newest first. With 301 payments there are 300 rows and the note, with 300 no note.
  const rows = html`${pays.slice(0, MOST).map(row)}${pays.length > MOST && told(rest)}`
  draw(element('payHist'), pays.length ? rows : told('No payments recorded yet.'))
  drawReceipts(pays)
}

function drawReceipts(pays: Payment[]): void {
  // Voided payments need no confirmation. Of five payments, one voided and three confirmed, this
  // tells of three confirmed and one awaiting.
  const counted = pays.filter(({ voided }) => !voided)
  const confirmed = counted.filter(({ worker_confirmed_at }) => worker_confirmed_at).length
  const waiting = counted.length - confirmed
  // Without any payment that counts there is nothing to confirm, and neither text is shown.
  const rest = waiting
    ? html`<span class="pill unpaid">${waiting} awaiting confirmation</span>`
    : counted.length > 0 && html`<span>all payments confirmed <span class="pic">✓</span></span>`
  draw(
    $('wrenfold-payhist-confsum'),
    html`<small>Receipt confirmations</small> <span class="pill paid">${confirmed} confirmed by worker</span> ${rest}`,
  )
}

function row(payment: Payment): Markup {
  const {
    id,
    worker,
    amount,
    deducted,
    paid_on,
    method,
    period_start: start,
    period_end: end,
    note,
    recorded_by,
    voided,
  } = payment
  // A payment that names no recorder, or one the team doesn't know, simply goes without this
  // remark.
  const recorder = manager.team.nameOf.get(recorded_by ?? '')
  return html`<tr data-id="${id}" class="${voided && 'past'}">
    <td class="date"><div>${fmtDate(paid_on)}<small>${payRef(id)}</small></div></td>
    <td data-no-tr>${nameOf(worker)}</td>
    <td class="num"><div><b>${money(amount)}</b>${Boolean(deducted) && html`<small>${deduction(deducted).join(' ')}</small>`}${states(payment)}</div></td>
    <td>${method || '—'}</td>
    <td>${fmtPeriod(start, end)}</td>
    <td><div>${theirs(note) || '—'}${recorder && html`<small>recorded by ${recorder}</small>`}</div></td>
    <td><div class="acts"><button type="button" class="mini" data-do="payment" title="Receipt &amp; actions">Actions ▾</button></div></td>
  </tr>`
}

function nameOf(worker: string): string {
  // Payments outlast the worker's record, so a name may be missing.
  return manager.team.nameOf.get(worker) ?? '(removed worker)'
}

/** Whether it counts, arrived, and came back. */
function states(payment: Payment): Markup[] {
  const { voided, void_reason, worker_confirmed_at, return_requested_at, return_confirmed_at, return_reason } = payment
  const pill = (kind: string, label: string, hint: string) =>
    html` <span class="pill ${kind}" title="${hint}">${label}</span>`
  const because = (reason: string | null) => (reason ? `: ${reason}` : '')
  // A voided payment shows this alone, whatever was confirmed or asked back before.
  if (voided) return [pill('overdue', 'voided', `Payment voided${because(void_reason)}`)]
  const confirmed = fmtDate(worker_confirmed_at)
  // One label tells of the receipt, and at most one of a return: once the return is confirmed,
  // that takes the place of the request.
  return [
    worker_confirmed_at
      ? pill('paid', `confirmed ${confirmed}`, `Worker confirmed receipt ${confirmed}`)
      : pill('unpaid', 'awaiting worker confirmation', 'Waiting for the worker to confirm they received this'),
    ...(return_confirmed_at
      ? [pill('paid', 'returned', `Worker confirmed they returned this ${fmtDate(return_confirmed_at)}`)]
      : return_requested_at
        ? [pill('unpaid', 'return requested', `Money-back requested${because(return_reason)}`)]
        : []),
  ]
}

export function exportPayments(pays: Payment[]): void {
  // The rows are made inside the callback, as their dates are formatted there and are to follow
  // the language given to `writeFor`.
  if (pays.length)
    downloadCSV(
      'wrenfold-payroll.csv',
      writeFor('en', () => paymentRows(pays)),
    )
  else toast('No payments to export.')
}

/** What was deducted, and why a payment counts no more, has a column where that was anything. */
function paymentRows(pays: Payment[]): string[][] {
  // Both flags are worked out over the whole list and used for headings and rows alike, which
  // keeps the columns in line. As soon as one payment has a deduction, those with null there show
  // 0.00.
  const deducts = pays.some(({ deducted }) => deducted)
  const marks = pays.some(whyVoid)
  return [
    [
      'Reference',
      'Date',
      'Worker',
      'Amount',
      'Method',
      'Period start',
      'Period end',
      'Note',
      ...(deducts ? ['Deducted'] : []),
      ...(marks ? ['Status'] : []),
    ],
    ...pays.map((payment) => [
      payRef(payment.id),
      fmtDate(payment.paid_on),
      nameOf(payment.worker),
      Number(payment.amount).toFixed(2),
      payment.method ?? '',
      payment.period_start ?? '',
      payment.period_end ?? '',
      payment.note ?? '',
      ...(deducts ? [Number(payment.deducted).toFixed(2)] : []),
      ...(marks ? [whyVoid(payment) ?? ''] : []),
    ]),
  ]
}
