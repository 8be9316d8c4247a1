/*
 * Ties the estimate form to the shared draft keeping: `read` takes what the form says, `restore`
 * puts it back.
 */
import { draftsOf } from '../../../core/drafts'
import { type Draft, isMeaningful } from './draft'
import { fillForm, readForm } from './fields'
import { typedOptions } from './options'
import { writing } from './writing'

export const { stashDraft, keepDraft, storeDraft, offerDraft, clearDraft } = draftsOf<Draft>({
  prefix: 'eb',
  table: 'estimates',
  called: 'estimate',
  business: () => writing.business(),
  isNew: () => !writing.estimate,
  read() {
    const draft = readForm()
    // A photo that isn't stored yet is too large for the device's memory.
    const photos = draft.photos.filter((photo) => !photo.startsWith('data:'))
    // The id goes along only once a save was tried, so that a resumed draft looks for that same
    // estimate before it inserts one.
    return { id: writing.tried ? writing.newId : undefined, data: { ...draft, photos, options: typedOptions() } }
  },
  isMeaningful,
  restore({ id, data }) {
    if (id) Object.assign(writing, { newId: id, tried: true })
    fillForm(data)
  },
})
