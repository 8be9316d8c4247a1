import { logAudit } from '../../business/audit'
import { notifyEmail } from '../../business/messages'
import { payRef } from '../../business/pay'
import { openDialog } from '../../core/dialog'
import { fmtDate, money } from '../../core/format'
import { safe } from '../../core/html'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { manager } from '../manager'
import type { Payment } from '../team'

/** Shows the paper of a payment in a window of its own, where it can be printed or saved. */
export function openStub(payment: Payment, name: string): void {
  void logAudit('payroll', 'printed', payment.id, `${name} · ${money(payment.amount)}`)
  void run('_printPayslip', payment, name, manager.business)
}

export async function emailStub(payment: Payment, name: string): Promise<void> {
  const values = await openDialog({
    title: '📧 Email pay stub',
    note: `Send ${name} their latest pay stub (${money(payment.amount)} · ${fmtDate(payment.paid_on)}).`,
    fields: [
      {
        name: 'email',
        label: 'Email',
        type: 'email',
        value: emailOf(payment.worker),
        placeholder: 'name@example.com',
        required: true,
      },
    ],
    validate: ({ email }) => !/.@.+\../.test(email) && 'Enter a valid email.',
    okText: 'Send',
  })
  if (!values) return
  const address = values.email.trim()
  const paper = await run('_payslipDoc', payment, name, manager.business)
  if (typeof paper !== 'string')
    return toast("Couldn't email: the pay stub isn't ready. Reload the page, then try again.")
  const { ok, error } = await notifyEmail(address, `Your pay stub · ${payRef(payment.id)}`, safe(paper))
  toast(ok ? `Pay stub emailed to ${address}.` : `Couldn't email: ${error}`)
}

export function emailOf(worker: string): string | null | undefined {
  return manager.team.workers.find(({ id }) => id === worker)?.email
}
