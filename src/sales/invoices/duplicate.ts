import { takeInvoiceNumber } from '../../business/take-number'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { saveNew } from '../../core/save-new'
import { toast } from '../../core/toast'
import { copiedSums } from '../copied'
import { dueDate, termsOf } from './builder/due-date'
import type { WholeInvoice } from './invoice'
import { called } from './naming'

/** Copies that are not known to be stored, by what they are copied from. Tried again, each keeps its number. */
const begun = new Map<string, { id: string; number: string }>()

/** Writes the same invoice again as a new draft. */
export async function duplicateInvoice(invoice: WholeInvoice): Promise<void> {
  const title = `Copy ${called(invoice)} as a new draft?`
  if (!(await openDialog({ title, okText: 'Copy invoice' }))) return
  const copy = begun.get(invoice.id) ?? { id: uuid(), number: await takeInvoiceNumber(invoice.owner) }
  begun.set(invoice.id, copy)
  const { error } = await saveNew('invoices', { ...copied(invoice), ...copy })
  if (error) return toast(`Couldn't duplicate: ${explain(error.message)}`)
  begun.delete(invoice.id)
  toast(`Draft invoice ${copy.number} created ✓ — edit & send it.`)
}

function copied(invoice: WholeInvoice) {
  const issued_on = today10()
  return {
    owner: invoice.owner,
    customer_name: invoice.customer_name || null,
    customer_id: invoice.customer_id || null,
    customer_email: invoice.customer_email || null,
    issued_on,
    due_on: dueDate(invoice.terms ?? '', issued_on, termsOf(invoice.owner)) || null,
    terms: invoice.terms || null,
    subject: invoice.subject || null,
    customer_notes: invoice.customer_notes || null,
    terms_conditions: invoice.terms_conditions || null,
    ...copiedSums(invoice),
    amount_paid: 0,
    pay_url: invoice.pay_url || null,
    status: 'draft',
  }
}
