import { logAudit } from '../../../business/audit'
import { postalAddress } from '../../../business/customers/customers'
import { salesTax } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { supa } from '../../../core/client'
import { invMoney } from '../../../core/format'
import { $ } from '../../../core/page'
import { toast } from '../../../core/toast'
import { put, textIn } from '../../fields'
import { catalogueRead, isKnown, learnItem, teachCatalogue } from '../../form/catalogue'
import { customerIn } from '../../form/customer'
import { changeDocument, changesSince, isStored, kindOfWork, reasonFor } from '../../form/store'
import type { Totals } from '../../tax'
import { keptFiles, MOST_FILES, storeFiles } from './attachments'
import { storeDraft } from './autosave'
import type { Draft } from './draft'
import { itemTable, readForm, renewUsual } from './fields'
import { followCatalogue, isFromBefore, isNewItem } from './lines'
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
  const business = writing.business()
  const fault = faultIn(readForm(), business)
  if (fault) {
    showFault(fault)
    return null
  }
  hold(true)
  try {
    await writing.recognise()
    await catalogueRead(business)
    followCatalogue(itemTable())
    if (!confirmNewItems(business, readForm())) return null
    const customer = await customerIn('ib', business, writing.invoice, writing.newId)
    if (customer === undefined) {
      say('')
      return null
    }
    const shown = recalc().total
    // Nobody knows how long it took them to say which customer they mean.
    if (!writing.invoice) await renewUsual()
    const draft = readForm()
    const totals = recalc()
    if (totals.total !== shown) {
      say(
        `Prices or taxes have changed meanwhile: this invoice comes to ${invMoney(totals.total)} now. Press Save again.`,
        'warn',
      )
      return null
    }
    return await write(business, customer, draft, totals)
  } catch (error) {
    say(reasonFor('invoices', error as Error), 'err')
    return null
  } finally {
    hold(false)
  }
}

/** Tells once which names the catalogue is about to learn: one may be a slip of the pen. */
function confirmNewItems(business: string, { items }: Draft): boolean {
  const names = [...new Set(items.map(({ desc }) => desc.trim()).filter((name) => isNewItem(business, name)))]
  if (!names.length || writing.newItemsTold) return true
  writing.newItemsTold = true
  const listed = names.slice(0, 3).join(', ') + (names.length > 3 ? ' …' : '')
  say(
    `New item${names.length > 1 ? 's' : ''} — will be added to your catalog: ${listed}. Tap Save again to confirm.`,
    'warn',
  )
  return false
}

async function write(business: string, customer: string | null, draft: Draft, totals: Totals): Promise<Saved> {
  const { invoice, newId } = writing
  const files = [...($<HTMLInputElement>('ib-files')!.files ?? [])]
  const kind = kindOfWork('ib-worktype', invoice)
  const { stored, failed, beyond } = await storeFiles(business, files)
  const settings = settingsOf(business)
  const row = {
    ...rowOf(draft, totals, settings, invoice),
    ...kind,
    ...(await billTo(customer)),
    owner: business,
    attachments: [...keptFiles(), ...stored],
  }
  const changes = invoice && (await changesSince('invoices', invoice, row, { attachments: MOST_FILES }))
  const id = changes ? await changeDocument('invoices', invoice.id, changes) : await add(newId, row)
  tellLost(failed)
  // Somebody else may have added some meanwhile.
  const held = changes?.attachments ?? row.attachments
  beyond.unshift(...stored.filter((file) => !held.includes(file)).map(({ name }) => name))
  if (beyond.length) toast(`An invoice holds ${MOST_FILES} files. Left out: ${beyond.join(', ')}.`)
  // What is included in a package has its price there.
  const priced = row.line_items.filter(({ desc, rate }) => !isFromBefore(desc) && (rate || !isKnown(business, desc)))
  const sold = linesToLearn(priced, salesTax(settings).charged)
  void teachCatalogue(business, sold)
  for (const { desc, rate, gst, pst } of sold) {
    if (!isKnown(business, desc)) learnItem(business, { name: desc, rate, is_gst_eligible: gst, is_pst_eligible: pst })
  }
  if (id) logAudit('invoice', invoice ? 'updated' : 'created', id, `Invoice ${textIn('ib-number').trim()}`)
  return { isNew: !invoice, id }
}

async function add(id: string, row: { owner: string; number: string }): Promise<string | null> {
  // An earlier try whose answer got lost may have arrived. What was typed since belongs into that invoice.
  if (writing.tried && (await isStored('invoices', id))) {
    const { number: _given, ...typed } = row
    return changeDocument('invoices', id, typed)
  }
  const number = row.number === writing.nextNumber ? null : row.number
  writing.tried = true
  storeDraft()
  const { data, error } = await supa.rpc('make_invoice', { p_invoice: { ...row, id, number } })
  if (error) throw error
  put('ib-number', data.number)
  return id
}

/** The customer's record, and how it says to reach them today. */
async function billTo(customer_id: string | null) {
  if (!customer_id) return { customer_id }
  const record = supa.from('customers').select('address, city, province, postal_code, phone, mobile')
  const { data } = await record.eq('id', customer_id).maybeSingle()
  if (!data) return { customer_id }
  return {
    customer_id,
    customer_address: postalAddress(data),
    customer_phone: data.phone?.trim() || data.mobile?.trim() || null,
  }
}

function tellLost(names: string[]): void {
  if (!names.length) return
  toast(
    `${names.join(', ')} could not be stored, so the invoice was saved without. To add it, edit the invoice and choose it again.`,
  )
}

/** Whose invoice it is and which one the form is about stay as they are until it is saved. */
function hold(saving: boolean): void {
  writing.saving = saving
  $<HTMLSelectElement>('ib-client')!.disabled = saving
}
