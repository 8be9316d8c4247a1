/*
 * Shows, prints and emails the paper of a payment. Both the paper and the printing are reached by
 * name through `run`, with the payment, the worker's name and the current business. The two emails
 * differ only in their wording and share `sendPaper`, which asks for an address first and builds
 * the paper for it afterwards.
 */
import { logAudit } from '../../business/audit'
import { notifyEmail, type Wording } from '../../business/messages'
import { payRef } from '../../business/pay'
import { openDialog } from '../../core/dialog'
import { fmtDate, money } from '../../core/format'
import { html, safe } from '../../core/html'
import { pictured } from '../../core/label'
import { onlyLooks } from '../../core/looking'
import { showModal } from '../../core/modal'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { manager } from '../manager'
import type { Payment } from '../team'

/** Shows the paper of a payment, to be printed and, of the latest one, sent from there. */
export async function showStub(payment: Payment, name: string, isLatest = false): Promise<void> {
  // Awaited before the dialog opens, so nothing shows until the paper is there or has turned out
  // null, in which case a message takes its place.
  const paper = await paperOf(payment, name)
  const dialog = showModal(html`<section class="dlg stub">
    <h2 class="sr">Pay stub · ${name}</h2>
    ${paper ?? html`<p class="msg err">Could not build the pay stub.</p>`}
    <footer><button type="button" class="btn quiet" data-cancel>Close</button>
      ${isLatest && !onlyLooks() && html`<button type="button" class="btn quiet" data-email>Email</button>`}
      <button type="button" class="btn" data-print>${pictured('🖨️ Print / PDF')}</button></footer>
  </section>`)
  dialog.querySelector('[data-print]')!.addEventListener('click', () => printStub(payment, name))
  // Optional, unlike the print button: the email button exists only for the latest payment and for
  // somebody who does more than look.
  dialog.querySelector('[data-email]')?.addEventListener('click', () => emailStub(payment, name))
}

export function printStub(payment: Payment, name: string): void {
  void run('_printPayslip', payment, name, manager.business)
}

/** The same from the history of payments, whose trail tells of it. */
export function printFromHistory(payment: Payment, name: string): void {
  void logAudit('payroll', 'printed', payment.id, () => `${name} · ${money(payment.amount)}`)
  printStub(payment, name)
}

export function emailStub(payment: Payment, name: string): Promise<void> {
  return sendPaper(payment, name, {
    title: '📧 Email pay stub',
    note: `Send ${name} their latest pay stub (${money(payment.amount)} · ${fmtDate(payment.paid_on)}).`,
    subject: `Your pay stub · ${payRef(payment.id)}`,
    sent: 'Pay stub emailed',
  })
}

export function emailReceipt(payment: Payment, name: string): Promise<void> {
  return sendPaper(payment, name, {
    title: '📧 Email receipt',
    note: `Send this payment receipt to ${name}.`,
    // A function, so the amount is formatted when the subject is asked for and not when the dialog
    // opens.
    subject: () => `Payment receipt · ${money(payment.amount)}`,
    sent: 'Receipt emailed',
  })
}

async function sendPaper(
  payment: Payment,
  name: string,
  { title, note, subject, sent }: Record<'title' | 'note' | 'sent', string> & { subject: Wording },
): Promise<void> {
  // Proposes the address on file; the operator can type another, which is used for this message
  // and not stored here.
  const value = emailOf(payment.worker)
  const values = await openDialog({
    title,
    note,
    fields: [{ name: 'email', label: 'Email', type: 'email', value, placeholder: 'name@example.com', required: true }],
    validate: ({ email }) => !/.@.+\../.test(email) && 'Enter a valid email.',
    okText: 'Send',
  })
  if (!values) return
  const address = values.email.trim()
  const paper = await paperOf(payment, name, { to: address })
  // Without a paper nothing is sent, and the operator is told so.
  if (!paper) return toast("Couldn't email: the pay stub isn't ready. Reload the page, then try again.")
  const { ok, error } = await notifyEmail(address, subject, paper)
  toast(ok ? `${sent} to ${address}.` : `Couldn't email: ${error}`)
}

async function paperOf(payment: Payment, name: string, { to = '' } = {}) {
  const paper = await run('_payslipDoc', payment, name, manager.business, { to })
  // Only a string counts as a paper. It is marked with `safe` because it is markup already and
  // goes into the template of `showStub` as such; anything else becomes null, which both callers
  // check for.
  return typeof paper === 'string' ? safe(paper) : null
}

export function emailOf(worker: string): string | null | undefined {
  // Looks in the team as it is loaded now, and gives undefined for a worker who isn't in it.
  return manager.team.workers.find(({ id }) => id === worker)?.email
}
