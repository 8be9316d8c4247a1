import { logAdmin } from '../../business/audit'
import { rememberMethod, usualMethod } from '../../business/customers/customers'
import { balanceOf, isOwed } from '../../business/owed'
import { askMethod } from '../../business/payment-method'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { invMoney, today10 } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { money2 } from '../../core/money'
import { toast } from '../../core/toast'
import { duplicateInvoice } from './duplicate'
import type { Invoice, WholeInvoice } from './invoice'
import { invoices, reloadInvoices } from './list'
import { called, lineFor } from './naming'
import { recordPayment } from './payments'
import { wholeInvoice } from './reading'
import { remind } from './reminders'
import { markSent, shareInvoice } from './sending'
import { textInvoice } from './texts'

type Act = (invoice: WholeInvoice) => unknown

/** Whatever becomes of these, the invoice is read again. */
const ACTIONS: Record<string, Act> = {
  copy: duplicateInvoice,
  send: markSent,
  share: (invoice) => shareInvoice(invoice),
  charge: (invoice) => shareInvoice(invoice, true),
  recpay: recordPayment,
  textinv: (invoice) => textInvoice(invoice, 'send'),
  textremind: (invoice) => textInvoice(invoice, 'remind'),
}

/** These answer false when the person thinks better of it, and then nothing follows. */
const REVOCABLE: Record<string, (invoice: WholeInvoice) => Promise<boolean>> = {
  remind,
  markpaid: markPaid,
  unpay: markUnpaid,
  del: deleteInvoice,
}

const REMINDERS = ['remind', 'textremind']

/** Does one thing with an invoice, as it stands in the database now. `after` follows unless the person declined. */
export async function invRowAction(
  action: string,
  given: Pick<Invoice, 'id'> | null | undefined,
  after?: () => unknown,
): Promise<void> {
  if (!given) return
  try {
    const invoice = await wholeInvoice(given.id)
    if (!(await perform(action, invoice))) return
    // The copy has no row yet, and nobody may have come to the list.
    await (action === 'copy' || !invoices.data ? reloadInvoices() : invoices.renew(invoice.id))
  } catch (error) {
    toast(`Action failed: ${explain((error as Error).message)}`)
  }
  try {
    await after?.()
  } catch {
    // What was to be done is done.
  }
}

const STEPS = {
  send: markSent,
  pay: recordPayment,
  markPaid,
  markUnpaid,
  delete: deleteInvoice,
} satisfies Record<string, (invoice: WholeInvoice) => Promise<boolean>>

export type Step = keyof typeof STEPS

/** Does one thing with an invoice of any business, for whoever lists them elsewhere. False when nothing has changed. */
export async function invoiceStep(step: Step, id: string): Promise<boolean> {
  return STEPS[step](await wholeInvoice(id))
}

/** False when the person thought better of it and nothing is to follow. */
async function perform(action: string, invoice: WholeInvoice): Promise<boolean> {
  if (REMINDERS.includes(action) && !isOwed(invoice)) {
    toast(`Invoice ${invoice.number ?? ''} has been paid by now, so nobody was reminded.`)
    return true
  }
  if ((await REVOCABLE[action]?.(invoice)) === false) return false
  await ACTIONS[action]?.(invoice)
  return true
}

async function markPaid(invoice: WholeInvoice): Promise<boolean> {
  const { id, owner, customer_name, customer_id, payment_method } = invoice
  const left = money2(balanceOf(invoice))
  const paid = `${lineFor(invoice)}\nBalance due ${invMoney(left)}`
  const method = await askMethod(payment_method || (await usualMethod(invoice)), paid)
  if (!method) return false
  const marked = { p_invoice: id, p_method: method, p_paid_on: today10(), p_shown: left }
  const { error } = await supa.rpc('mark_invoice_paid', marked)
  if (error) throw error
  rememberMethod(owner, customer_name, method, customer_id)
  return true
}

async function markUnpaid(invoice: WholeInvoice): Promise<boolean> {
  const title = `Mark ${called(invoice)} unpaid?`
  const note = 'Payments in its history stay, and count towards what is left to pay.'
  if (!(await openDialog({ title, note, okText: 'Mark unpaid' }))) return false
  const { data: status, error } = await supa.rpc('mark_invoice_unpaid', { p_invoice: invoice.id })
  if (error) throw error
  if (status === 'paid') {
    toast('The invoice stays paid: its payments cover it. If one never came, open the invoice and remove it there.')
  }
  return true
}

/** False when the person thinks better of it. */
export async function deleteInvoice(invoice: WholeInvoice): Promise<boolean> {
  const title = `Delete ${called(invoice)}?`
  const note = "This can't be undone — any recorded payments are removed with it."
  if (!(await openDialog({ title, note, okText: 'Delete invoice', danger: true }))) return false
  const { id, number, owner } = invoice
  if (await hasChanged(supa.from('invoices').delete().eq('id', id).select('id'))) {
    logAdmin('delete_invoice', 'invoice', id, number, null, owner)
  }
  return true
}
