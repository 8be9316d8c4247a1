import { logAudit } from '../../../business/audit'
import { registerItems } from '../../../business/catalogue'
import { custIdFor } from '../../../business/customers'
import { startsTaxed } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { takeInvoiceNumber } from '../../../business/take-number'
import { supa } from '../../../core/client'
import { isConnectionLost } from '../../../core/failure'
import { WF } from '../../../core/namespace'
import { $ } from '../../../core/page'
import { saveNew } from '../../../core/save-new'
import { toast } from '../../../core/toast'
import { writeResilient } from '../../../core/tolerant-write'
import { put, textIn } from '../../fields'
import type { Totals } from '../../tax'
import { storeFiles } from './attachments'
import { storeDraft } from './autosave'
import { catalogueRead, isKnown, learnItem } from './catalogue'
import type { Draft } from './draft'
import { readForm } from './fields'
import { markNewItems } from './lines'
import { clearFault, say, showFault } from './messages'
import { faultIn, linesToLearn, rowOf } from './row'
import { recalc } from './totals'
import { writing } from './writing'

export interface Saved {
  isNew: boolean
  /** Missing when the database doesn't show the row to whoever wrote it. */
  id: string | null
}

/** Saves what the form says. When nothing was saved it says why, and the form stays as it is. */
export async function saveForm(): Promise<Saved | null> {
  say('Saving…')
  clearFault()
  // Phones may leave the cursor in the customer's field, which only then knows again whom it meant.
  $('ib-customer')!.blur()
  const draft = readForm()
  const totals = recalc()
  const business = writing.business()
  const fault = faultIn(draft, business)
  if (fault) {
    showFault(fault)
    return null
  }
  hold(true)
  try {
    await catalogueRead()
    return confirmNewItems(draft) ? await write(business, draft, totals) : null
  } catch (error) {
    say(reason(error as Error), 'err')
    return null
  } finally {
    hold(false)
  }
}

/** Tells once which names the catalogue is about to learn: one may be a slip of the pen. */
function confirmNewItems({ items }: Draft): boolean {
  const names = [...new Set(items.map(({ desc }) => desc.trim()).filter((name) => !isKnown(name)))]
  if (!names.length || writing.newItemsTold) return true
  writing.newItemsTold = true
  const listed = names.slice(0, 3).join(', ') + (names.length > 3 ? ' …' : '')
  say(
    `New item${names.length > 1 ? 's' : ''} — will be added to your catalog: ${listed}. Tap Save again to confirm.`,
    'warn',
  )
  markNewItems()
  return false
}

async function write(business: string, draft: Draft, totals: Totals): Promise<Saved> {
  const { invoice, newId } = writing
  const files = [...($<HTMLInputElement>('ib-files')!.files ?? [])]
  const kind = kindOfWork()
  const { stored, failed } = await storeFiles(business, files)
  const settings = settingsOf(business)
  const row = { ...rowOf(draft, totals, settings), ...kind, ...(await billTo(business, draft)), owner: business }
  // Without new files an invoice keeps those that it has.
  const attachments = stored.length || !invoice ? { attachments: stored } : {}
  const id = invoice
    ? await change(invoice.id, { ...row, ...attachments })
    : await add(newId, { ...row, ...attachments })
  tellLost(failed)
  if (!invoice) await readCounter(business)
  const sold = linesToLearn(row.line_items, startsTaxed(settings))
  registerItems(business, sold)
  for (const { desc, rate, gst, pst } of sold) {
    if (!isKnown(desc)) learnItem({ name: desc, rate, is_gst_eligible: gst, is_pst_eligible: pst })
  }
  if (id) logAudit('invoice', invoice ? 'updated' : 'created', id, `Invoice ${textIn('ib-number').trim()}`)
  return { isNew: !invoice, id }
}

/** Its status and payments are none of the form's business. */
async function change(id: string, row: Record<string, unknown>): Promise<string> {
  const changed = await saveRow(row, id)
  if (changed) return changed
  throw new Error('Nothing was saved: this invoice has been deleted, or you may not change it.')
}

async function add(id: string, row: { owner: string; number: string }): Promise<string | null> {
  // An earlier try whose answer got lost may have arrived. What was typed since belongs into that invoice.
  if (writing.tried && (await isStored(id))) return change(id, row)
  const number = await takeInvoiceNumber(row.owner, row.number)
  put('ib-number', number)
  writing.tried = true
  storeDraft()
  const { error } = await saveNew('invoices', { ...row, id, number, status: 'draft', amount_paid: 0 })
  if (error) throw error
  return id
}

async function saveRow(row: Record<string, unknown>, id: string): Promise<string | null> {
  const answer = await writeResilient('invoices', row, { id, attempts: 12 })
  if (answer.error) throw answer.error
  return answer.id ?? null
}

async function isStored(id: string): Promise<boolean> {
  const { data, error } = await supa.from('invoices').select('id').eq('id', id).maybeSingle()
  if (error) throw error
  return Boolean(data)
}

/** The customer's record, found or made by name, and how it says to reach them today. */
async function billTo(business: string, { custId, customer }: Draft) {
  const customer_id = custId || (await custIdFor(business, customer))
  if (!customer_id) return { customer_id }
  const { data } = await supa.from('customers').select('address, phone').eq('id', customer_id).maybeSingle()
  if (!data) return { customer_id }
  return {
    customer_id,
    customer_address: data.address?.trim() || null,
    customer_phone: data.phone?.trim() || null,
  }
}

function kindOfWork() {
  const id = textIn('ib-worktype') || null
  const { workType } = WF as { workType?: { byId(id: string): { trade_key: string } | undefined } }
  const { invoice } = writing
  const before = id && id === invoice?.trade_service_id ? invoice.trade_key : null
  return {
    trade_service_id: id,
    trade_key: (id && workType?.byId(id)?.trade_key) || before,
    classified_by: id ? 'human' : null,
  }
}

function tellLost(names: string[]): void {
  if (!names.length) return
  toast(
    `${names.join(', ')} could not be stored, so the invoice was saved without. To add it, edit the invoice and choose all its files again.`,
  )
}

/** The next invoice shows the number that the backend will give it, as far as can be told. */
async function readCounter(business: string): Promise<void> {
  const { data } = await supa.from('client_settings').select('next_invoice_no').eq('client_id', business).maybeSingle()
  if (data?.next_invoice_no) settingsOf(business).next_invoice_no = data.next_invoice_no
}

/** Whose invoice it is and which one the form is about stay as they are until it is saved. */
function hold(saving: boolean): void {
  writing.saving = saving
  $<HTMLSelectElement>('ib-client')!.disabled = saving
}

function reason({ message }: Error): string {
  return isConnectionLost(message)
    ? "The invoice wasn't saved because the connection dropped. Nothing is lost — press Save again."
    : message
}
