import { draftsOf } from '../../../core/drafts'
import { type Draft, isMeaningful } from './draft'
import { fillForm, readForm } from './fields'
import { recalc } from './totals'
import { writing } from './writing'

export const { stashDraft, keepDraft, storeDraft, offerDraft, clearDraft } = draftsOf<Draft>({
  prefix: 'ib',
  table: 'invoices',
  called: 'invoice',
  business: () => writing.business(),
  isNew: () => !writing.invoice,
  read: () => ({ id: writing.tried ? writing.newId : undefined, data: readForm() }),
  isMeaningful,
  restore({ id, data }) {
    if (id) Object.assign(writing, { newId: id, tried: true })
    fillForm(data)
    recalc()
  },
})
