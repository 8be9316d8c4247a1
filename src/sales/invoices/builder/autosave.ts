/*
 * Keeps what is typed in the invoice form as a draft and brings it back. Untouched defaults are
 * left out on reading, so restoring fills the form first and then offers the current ones.
 */
import { draftsOf } from '../../../core/drafts'
import { isMeaningful, type Typed } from './draft'
import { fillForm, learnCustomer, offerUsual, typedInForm } from './fields'
import { tellJob } from './jobs'
import { recalc } from './totals'
import { writing } from './writing'

function showUsual(): void {
  offerUsual()
  recalc()
}

export const { stashDraft, keepDraft, storeDraft, offerDraft, clearDraft } = draftsOf<Typed>({
  prefix: 'ib',
  table: 'invoices',
  called: 'invoice',
  business: () => writing.business(),
  isNew: () => !writing.invoice,
  read() {
    const draft = typedInForm()
    // The number that the page proposes may be another invoice's by the time that this one is resumed.
    const number = draft.number === writing.nextNumber ? '' : draft.number
    return { id: writing.tried ? writing.newId : undefined, data: { ...draft, number } }
  },
  isMeaningful,
  restore({ id, data }) {
    // The id returns with its tried mark, so the next save first looks whether that invoice has
    // arrived.
    if (id) Object.assign(writing, { newId: id, tried: true })
    fillForm({ ...data, number: data.number || writing.nextNumber })
    // Offered a second time once it is known whether the customer is exempt from tax.
    void learnCustomer().then(showUsual)
    showUsual()
    void tellJob()
  },
})
