/*
 * Keeps a half-written expense as a draft and can put it back into the form. What typed reads from
 * the fields, restore writes into them again. The draft goes under the id in writing.newId, so
 * that a resumed expense is still the same one when it is sent.
 */
import { draftsOf } from '../../core/drafts'
import { $ } from '../../core/page'
import { put, textIn } from '../fields'
import { chooseCategory } from './categories'
import { business, idOf } from './desk'
import { expenseForm, nameCustomer, writing } from './form'

/** What the form says, as it was typed. */
type Typed = Record<'vendor' | 'cat' | 'amount' | 'tax' | 'date' | 'job' | 'customer' | 'note', string> & {
  customerId: string
  billable: boolean
}

export const { keepDraft, offerDraft, clearDraft, watchDraft } = draftsOf<Typed>({
  prefix: 'c-exp',
  table: 'expenses',
  called: 'expense',
  business,
  isNew: () => !writing.edited,
  read: () => ({ id: writing.newId, data: typed() }),
  isMeaningful,
  restore({ id, data }) {
    const { customerId, billable, cat, ...texts } = data
    // Emptying comes first: beginNew runs with it, and would replace the id and clear the customer
    // that are set below.
    expenseForm()!.reset()
    writing.newId = id!
    for (const [field, text] of Object.entries(texts)) put(idOf(field), text)
    chooseCategory(cat)
    nameCustomer(customerId)
    $<HTMLInputElement>(idOf('billable'))!.checked = billable
  },
})

function typed(): Typed {
  const text = (field: string) => textIn(idOf(field))
  return {
    vendor: text('vendor'),
    cat: text('cat'),
    amount: text('amount'),
    tax: text('tax'),
    date: text('date'),
    job: text('job'),
    customer: text('customer'),
    note: text('note'),
    customerId: $(idOf('customer'))!.dataset.custId ?? '',
    billable: $<HTMLInputElement>(idOf('billable'))!.checked,
  }
}

function isMeaningful({ vendor, amount, note }: Typed): boolean {
  // The date doesn't count, as a new form already has today's.
  return [vendor, amount, note].some((text) => text?.trim())
}

/** Offers what was left half written, unless the form is being filled. */
export function offerWritten(): void {
  if (!isMeaningful(typed())) offerDraft()
}
