import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { cents } from '../../core/money'
import { toast } from '../../core/toast'
import { tellOfDraft } from '../../shell/drafts'
import { copiedSums } from '../copied'
import type { WholeInvoice } from './invoice'
import { called } from './naming'

/** Copies that are not known to be stored, by what they are copied from. Tried again, each keeps its id. */
const begun = new Map<string, string>()

/** Writes the same invoice again as a new draft. */
export async function duplicateInvoice(invoice: WholeInvoice): Promise<void> {
  const title = `Copy ${called(invoice)} as a new draft?`
  if (!(await openDialog({ title, okText: 'Copy invoice' }))) return
  const id = begun.get(invoice.id) ?? uuid()
  begun.set(invoice.id, id)
  const { data, error } = await supa.rpc('make_invoice', { p_invoice: { ...copied(invoice), id } })
  if (error) return toast(`Couldn't duplicate: ${explain(error.message)}`)
  begun.delete(invoice.id)
  tellOfDraft(`Draft invoice ${data.number} created ✓ — edit & send it.`, id)
}

const LESS = 'Less deposit/progress already billed: '

/** The copy asks for everything: what was billed before the first one was taken off that. */
function copied(invoice: WholeInvoice) {
  const sums = copiedSums(invoice)
  const less = Math.min(Number(invoice.less_billed) || 0, Math.max(0, -sums.adjustment))
  const notes = (invoice.customer_notes ?? '').split('\n').filter((line) => !less || !line.startsWith(LESS))
  return {
    owner: invoice.owner,
    customer_name: invoice.customer_name || null,
    customer_id: invoice.customer_id || null,
    customer_email: invoice.customer_email || null,
    issued_on: today10(),
    terms: invoice.terms || null,
    subject: invoice.subject || null,
    customer_notes: notes.join('\n') || null,
    terms_conditions: invoice.terms_conditions || null,
    ...sums,
    adjustment: cents(sums.adjustment + less),
    amount: cents(sums.amount + less),
    pay_url: invoice.pay_url || null,
  }
}
