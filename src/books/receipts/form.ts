import { logAudit } from '../../business/audit'
import { customers } from '../../business/customers/customers'
import { customerIn, NOBODY_MEANT } from '../../business/customers/whom'
import { readSettingsOf } from '../../business/read-settings'
import { salesTax } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { isSame } from '../../core/changes'
import { renewDay, textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { whyUnsaved } from '../../core/failure'
import { money, today10 } from '../../core/format'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import type { View } from '../../core/view'
import { mountSaleFields } from '../sale-fields'
import { splitOf } from './split'

const MESSAGE = 'sr-msg'

/** However often the form is sent, it is one receipt. */
let id = uuid()

const text = (field: string) => textIn(`sr-${field}`).trim() || null

export function wireForm(receipts: View<unknown>): void {
  const fields = { customer: 'sr-customer', item: 'sr-note', amount: 'sr-amount', treatment: 'sr-taxclass' }
  mountSaleFields(fields, () => receipts.business)
  $<HTMLInputElement>('sr-date')!.defaultValue = today10()
  $('sr-form')!.addEventListener('submit', (event) => {
    event.preventDefault()
    busy($('sr-submit'), () => save(receipts))
  })
  $('sr-list')!
    .closest('.panel')!
    .addEventListener('click', ({ target }) => {
      if (!(target as Element).closest('.cat-add')) return
      // The last one may be stored, though its answer got lost: this one must not take its place.
      id = uuid()
      say(MESSAGE)
      renewDay($<HTMLInputElement>('sr-date')!)
      $('sr-customer')!.focus({ preventScroll: true })
    })
}

async function save(receipts: View<unknown>): Promise<void> {
  say(MESSAGE, 'Saving…')
  // By the time that it is stored the form may be about the next one.
  const about = id
  const typed = receiptInForm(receipts.business)
  const { treatment, ...receipt } = typed
  let customer_id: string | null | undefined
  try {
    const whom = customerIn($('sr-customer')!, receipt.owner)
    // The taxes in it are those of today, however long the page has been open.
    ;[customer_id] = await Promise.all([whom, readSettingsOf(receipt.owner, { anew: true })])
  } catch (error) {
    return say(MESSAGE, whyUnsaved('receipt', error as Error), 'err')
  }
  if (customer_id === undefined) return say(MESSAGE, NOBODY_MEANT, 'err')
  const [customer] = await customers.byId([customer_id], ['tax_exempt']).catch(() => [])
  // No tax lies in what an exempt customer pays, whatever the form begins with.
  const taxes = customer?.tax_exempt ? 'exempt' : treatment
  const split = splitOf(receipt.amount, taxes, salesTax(settingsOf(receipt.owner)))
  const row = { ...receipt, ...split, id: about, ...(customer_id && { customer_id }) }
  const { error, id: stored } = await saveNew('sales_receipts', row)
  if (error) return say(MESSAGE, whyUnsaved('receipt', error), 'err')
  logAudit('receipt', 'created', stored, () => `${receipt.customer_name ?? 'Receipt'} · ${money(receipt.amount)}`)
  if (id === about || isSame(receiptInForm(receipt.owner), typed)) {
    id = uuid()
    $<HTMLFormElement>('sr-form')!.reset()
    $('sr-customer')!.dataset.custId = ''
    say(MESSAGE, 'Receipt added ✓', 'ok')
  }
  await receipts.load()
}

function receiptInForm(owner: string) {
  return {
    owner,
    customer_name: text('customer'),
    amount: Number(textIn('sr-amount')) || 0,
    received_on: text('date'),
    method: text('method'),
    number: text('number'),
    note: text('note'),
    treatment: textIn('sr-taxclass'),
  }
}
