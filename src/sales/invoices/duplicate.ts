import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { toast } from '../../core/toast'
import { tellOfDraft } from '../../shell/drafts'
import { copied, isOneOfSeveral } from './copied'
import type { WholeInvoice } from './invoice'
import { called } from './naming'

/** Copies that are not known to be stored, by what they are copied from. Tried again, each keeps its id. */
const begun = new Map<string, string>()

const ALONE =
  'The copy stands by itself: it asks for all of it, and no later invoice takes it off. To correct this invoice, edit it instead.'

/** Writes the same invoice again as a new draft. */
export async function duplicateInvoice(invoice: WholeInvoice): Promise<void> {
  const title = `Copy ${called(invoice)} as a new draft?`
  const note = isOneOfSeveral(invoice) ? ALONE : undefined
  if (!(await openDialog({ title, note, okText: 'Copy invoice' }))) return
  const id = begun.get(invoice.id) ?? uuid()
  begun.set(invoice.id, id)
  const { data, error } = await supa.rpc('make_invoice', { p_invoice: { ...copied(invoice), id } })
  if (error) return toast(`Couldn't duplicate: ${explain(error.message)}`)
  begun.delete(invoice.id)
  tellOfDraft(`Draft invoice ${data.number} created ✓ — edit & send it.`, id)
}
