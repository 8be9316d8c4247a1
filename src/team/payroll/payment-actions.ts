/*
 * Offers what can be done about pay in two sheets, one for a person and one for a single payment.
 * The person's sheet works on the payments already loaded, while the payment's sheet reads its row
 * from the database first. Requesting money back, cancelling that, voiding and un-voiding share
 * one path: a dialog asks, `change` writes the columns and starts the reload, and the audit entry
 * follows only if `change` answers true.
 */
import { logAudit } from '../../business/audit'
import { notifyEmail } from '../../business/messages'
import { whyVoid } from '../../business/pay'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain, isConnectionLost } from '../../core/failure'
import { fmtDate, money } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { html } from '../../core/html'
import { chooseAction, openSheet } from '../../core/sheet'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { load, manager, nameOf } from '../manager'
import type { Ledger, Payment } from '../team'
import { signsInElsewhere } from '../workers/known'
import { _payAdjEditor } from './adjustments'
import { _connectLogin } from './login'
import { _recordPay } from './record-payment'
import { mayChangePay, mayPay } from './rights'
import { emailOf, emailReceipt, emailStub, printFromHistory, printStub, showStub } from './stub'

/** What can be done about one person's pay. */
export function openPayActions(worker: string, ledger: Ledger): Promise<unknown> {
  const name = nameOf(worker)
  // Looked up once, so all the stub entries of this sheet mean the same payment, even if the team
  // is read anew while it is open.
  const latest = _latestPay(worker)
  const none = `No payments recorded for ${name} yet`
  // Makes the `run` of an entry: it calls `act` with the latest payment, or shows `missing` where
  // there is none. The entries thus stay in the sheet for somebody who was never paid.
  const stub = (act: (payment: Payment) => unknown, missing: string) => () => (latest ? act(latest) : toast(missing))
  return chooseAction(html`<span data-no-tr>${name}</span> · pay`, [
    {
      label: '🧾 View latest pay stub',
      run: stub(
        (payment) => showStub(payment, name, true),
        `${none} — record a payment, then each payment has its own pay stub.`,
      ),
    },
    { label: '🖨️ Print latest / Save PDF', run: stub((payment) => printStub(payment, name), `${none}.`) },
    {
      label: '📧 Email latest to worker',
      run: stub((payment) => emailStub(payment, name), 'No payment to send a stub for yet.'),
    },
    mayPay() && { label: '⚙️ Adjustments', apart: true, run: () => _payAdjEditor(worker, ledger) },
    mayPay() && { label: '💵 Record payment', run: () => _recordPay(worker) },
    mayPay() && { label: "🔗 Connect worker's login", run: () => _connectLogin(worker) },
  ])
}

/** The newest payment that counts. */
function _latestPay(worker: string): Payment | undefined {
  // `find` takes the first match, so this is the newest one only as long as `pays` is sorted with
  // the newest first.
  return manager.team.pays.find((payment) => payment.worker === worker && !whyVoid(payment))
}

/** What can be done about one payment, as it stands now: the worker may have answered since the page was read. It is never deleted. */
export async function openPaymentActions(id: string): Promise<void> {
  // `maybeSingle` gives null without an error when no row matches, so a failed read and a missing
  // payment can be told apart below.
  const { data: payment, error } = await supa.from('worker_payments').select('*').eq('id', id).maybeSingle()
  if (error) return toast(`That payment could not be read: ${explain(error.message)}`)
  // The page lists a payment that cannot be found any more, so the list is read anew instead of
  // opening a sheet.
  if (!payment) return load()
  const name = nameOf(payment.worker)
  const label = `${name} · ${money(payment.amount)}`
  const { voided, return_requested_at: asked, return_confirmed_at: returned } = payment
  // A request is open from the asking until the worker confirms. After that `asked` is still set,
  // so neither a new request nor a cancellation is offered.
  const isAsked = Boolean(asked && !returned)
  // Whoever pays it back confirms that in their own app.
  const { workers, byId } = manager.team
  const person = byId.get(payment.worker)
  // A managed record counts too if `signsInElsewhere` finds a login for that person. For a worker
  // who is not in `byId` this is undefined, and no money can be requested back.
  const signsIn = person && (!person.managed || signsInElsewhere(workers)(person))
  // Conditions that fail leave a falsy value in place of an entry. With an open request on a
  // payment that counts, whoever may pay sees the cancellation and the voiding, but no second
  // request.
  openSheet(label, [
    { label: '🧾 View pay stub', run: () => showStub(payment, name) },
    { label: '🖨️ Print / Save PDF', run: () => printFromHistory(payment, name) },
    { label: '📧 Email pay stub', run: () => emailReceipt(payment, name) },
    { label: '🕓 Activity', run: () => run('activityTimeline', 'payroll', payment.id, label) },
    mayPay() &&
      !voided &&
      !asked &&
      signsIn && { label: '↩︎ Request money back', apart: true, run: () => askBack(payment, name) },
    mayPay() && isAsked && { label: '✖ Cancel money-back request', apart: true, run: () => stopAsking(payment) },
    mayPay() && !voided && { label: '🚫 Void payment', danger: true, apart: true, run: () => annul(payment) },
    mayPay() && voided && { label: '↩︎ Un-void', apart: true, run: () => revive(payment) },
  ])
}

async function askBack(payment: Payment, name: string): Promise<void> {
  const { worker_confirmed_at: confirmed } = payment
  const known = confirmed ? `This worker confirmed they received this payment on ${fmtDate(confirmed)}. ` : ''
  const values = await openDialog({
    title: '↩︎ Request money back',
    note: `${known}Ask ${name} to return this ${money(payment.amount)}. It stays on record (not voided) — they'll see the request and confirm once returned. Enter a reason.`,
    fields: [{ name: 'reason', label: 'Reason', placeholder: 'e.g. overpayment, wrong amount', required: true }],
    // Spaces alone are no reason. The text is trimmed again below, as the dialog gives it back the
    // way it was typed.
    validate: ({ reason }) => !reason.trim() && 'A reason is required.',
    okText: 'Send request',
  })
  if (!values) return
  const reason = values.reason.trim()
  // `return_confirmed_at` is cleared along with it, since a request counts as open only while that
  // is empty.
  const columns = { return_requested_at: new Date().toISOString(), return_reason: reason, return_confirmed_at: null }
  if (!(await change(payment, columns, "Couldn't send the request"))) return
  void logAudit('payroll', 'request_return', payment.id, () => `${name} · ${money(payment.amount)}`, reason)
  // Neither the log nor the mail is waited for, so the message below speaks of the request that
  // was written, not of a mail that arrived.
  void notifyEmail(
    emailOf(payment.worker),
    () => `Payment return requested · ${money(payment.amount)}`,
    () =>
      html`<p>Your employer has requested the return of a ${money(payment.amount)} payment (${reason}). Open the app → My pay to confirm once you've returned it.</p>`,
  )
  toast(`Money-back request sent ✓ — ${name} will see it in their app and can confirm the return.`)
}

async function stopAsking(payment: Payment): Promise<void> {
  if (!(await openDialog({ title: 'Cancel the money-back request on this payment?', okText: 'Continue' }))) return
  // All three go back to null, so that the payment no longer counts as asked for and can be asked
  // for again.
  const columns = { return_requested_at: null, return_reason: null, return_confirmed_at: null }
  if (!(await change(payment, columns, "Couldn't cancel"))) return
  void logAudit('payroll', 'request_return_cancel', payment.id, nameOf(payment.worker))
}

async function annul(payment: Payment): Promise<void> {
  const { worker_confirmed_at: confirmed } = payment
  // Shown only for a payment that the worker confirmed, as voiding then contradicts what they said
  // themselves.
  const warning = confirmed
    ? `⚠ This worker CONFIRMED they received this payment on ${fmtDate(confirmed)}. Voiding removes it from their records — consider ↩︎ Request money back instead. `
    : ''
  const values = await openDialog({
    title: '🚫 Void payment',
    note: `${warning}Voiding keeps the record for your audit trail but removes it from the worker's Paid / Owing totals. Enter a reason.`,
    fields: [{ name: 'reason', label: 'Reason', placeholder: 'e.g. duplicate entry, wrong amount', required: true }],
    validate: ({ reason }) => !reason.trim() && 'A reason is required.',
    okText: 'Void payment',
  })
  if (!values) return
  const void_reason = values.reason.trim()
  // The row keeps its amount and is only marked. `voided_by` falls back to null because an
  // undefined value would drop out of the JSON that is sent, and the column would stay as it was.
  const columns = {
    voided: true,
    voided_at: new Date().toISOString(),
    voided_by: window.__auditActor ?? null,
    void_reason,
  }
  if (!(await change(payment, columns, "Couldn't void"))) return
  void logAudit('payroll', 'void', payment.id, nameOf(payment.worker), void_reason)
}

async function revive(payment: Payment): Promise<void> {
  const note = "It will count toward the worker's Paid total again."
  if (!(await openDialog({ title: 'Un-void this payment?', note, okText: 'Continue' }))) return
  // Clears the same four columns that `annul` sets. The reason is then gone from the row, but it
  // was handed to the audit log when the payment was voided.
  const columns = { voided: false, voided_at: null, voided_by: null, void_reason: null }
  if (!(await change(payment, columns, "Couldn't un-void"))) return
  void logAudit('payroll', 'unvoid', payment.id, nameOf(payment.worker))
}

/** Answers whether it was written. */
async function change({ id }: Payment, columns: Partial<Payment>, failed: string): Promise<boolean> {
  // Asked again right before writing, since the right may have changed while the sheet or the
  // dialog was open.
  if (!mayChangePay()) return false
  const answer = await supa.from('worker_payments').update(columns).eq('id', id).select('id')
  if (answer.error) {
    toast(`${failed}: ${explain(answer.error.message)}`)
    // It may have been written all the same.
    if (isConnectionLost(answer.error.message)) void load()
    // The callers stop at false, so nothing is logged and no success is shown. After a lost
    // connection the reload shows whether the change arrived.
    return false
  }
  // Started before the answer is judged, so the page is also read anew when the update met no row.
  // It is not waited for.
  void load()
  return hasChanged(answer)
}
