import { optionsOf } from '../../../business/estimate-options'
import { choiceOf } from '../../../business/estimate-status'
import { salesTax } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { takeEstimateNumber } from '../../../business/take-number'
import { $ } from '../../../core/page'
import { forget, saveNew } from '../../../core/save-new'
import { put } from '../../fields'
import { catalogueRead, isListed, readCatalogue, teachCatalogue } from '../../form/catalogue'
import { customerIn } from '../../form/customer'
import { changeDocument, changesSince, isStored, kindOfWork, readCounter, reasonFor } from '../../form/store'
import { mintToken } from '../../token'
import { storeDraft } from './autosave'
import type { Draft } from './draft'
import { readForm, renewRates } from './fields'
import { clearFault, say, showFault } from './messages'
import { applyCatalogue, placeNow, totalsShown } from './options'
import { MOST_PHOTOS, photosAdded, tellMost } from './photos'
import { faultIn, namesIn, rowOf } from './row'
import { writing } from './writing'

/** Saves what the form says. When nothing was saved it says why, and the form stays as it is. */
export async function saveForm(): Promise<{ isNew: boolean } | null> {
  await photosAdded()
  say('Saving…')
  clearFault()
  // Phones may leave the cursor in the customer's field, which only then knows again whom it meant.
  $('eb-customer')!.blur()
  const business = writing.business()
  const fault = faultIn(readForm(), business)
  if (fault) {
    showFault(fault)
    return null
  }
  hold(true)
  try {
    await writing.recognise()
    const unlisted = await unlistedIn(readForm(), business)
    applyCatalogue()
    if (unlisted.length) {
      say(
        `These aren't in your item catalog: ${unlisted.join(', ')}. Add them under Items first, then quote them here.`,
        'err',
      )
      return null
    }
    const customer = await customerIn('eb', business, writing.estimate, writing.newId)
    if (customer === undefined) {
      say('')
      return null
    }
    const shown = totalsShown().join()
    if (!writing.estimate) await renewRates()
    const now = totalsShown()
    if (now.join() === shown) return await write(business, customer, readForm())
    say(
      `Prices or taxes have changed meanwhile: this estimate comes to ${now.join(' / ')} now. Press Save again.`,
      'warn',
    )
    return null
  } catch (error) {
    say(reasonFor('estimates', error as Error), 'err')
    return null
  } finally {
    hold(false)
  }
}

/** The names that the catalogue lacks, also once it was read again: somebody may have added them meanwhile. */
async function unlistedIn(draft: Draft, business: string): Promise<string[]> {
  await catalogueRead(business)
  const unlisted = () => namesIn(draft).filter((name) => !isListed(business, name))
  if (!unlisted().length) return []
  await readCatalogue(business)
  if (isListed(business, '') === undefined) {
    throw new Error(
      'Your item catalog could not be read, so nothing was saved. Check your connection, then press Save again.',
    )
  }
  return unlisted()
}

async function write(business: string, customer_id: string | null, draft: Draft): Promise<{ isNew: boolean }> {
  const { estimate, newId } = writing
  const settings = settingsOf(business)
  const row = {
    ...rowOf(draft, { ...settings, rates: salesTax(settings) }, estimate ? optionsOf(estimate) : []),
    ...kindOfWork('eb-worktype', estimate),
    owner: business,
    customer_id,
  }
  if (estimate) {
    // What the customer has chosen stays chosen, also when an option before it was taken out.
    const places = { chosen_option: placeNow(choiceOf(estimate)), working_option: placeNow(estimate.working_option) }
    const changed = { ...row, ...places }
    const changes = await changesSince('estimates', estimate, changed, { photos: MOST_PHOTOS })
    await changeDocument('estimates', estimate.id, changes)
    const isLeftOut = (photo: string) => !changes.photos.includes(photo) && !estimate.photos?.includes(photo)
    if (changes.photos && row.photos.some(isLeftOut)) tellMost()
  } else await add(newId, row)
  if (!estimate) await readCounter(business, 'next_estimate_no')
  const lines = row.options.flatMap(({ line_items }) => line_items)
  void teachCatalogue(
    business,
    lines.filter(({ item }) => item).map((line) => ({ ...line, desc: line.item })),
  )
  return { isNew: !estimate }
}

async function add(id: string, row: { owner: string; number: string }): Promise<void> {
  // An earlier try whose answer got lost may have arrived. What was typed since belongs into that estimate.
  if (writing.tried && (await isStored('estimates', id))) {
    await changeDocument('estimates', id, row)
    return forget(id)
  }
  const number = await takeEstimateNumber(row.owner, row.number)
  put('eb-number', number)
  writing.tried = true
  storeDraft()
  const { error } = await saveNew('estimates', { ...row, id, number, status: 'draft', share_token: mintToken() })
  if (error) throw error
}

/** Whose estimate it is and which one the form is about stay as they are until it is saved. */
function hold(saving: boolean): void {
  writing.saving = saving
  $<HTMLSelectElement>('eb-client')!.disabled = saving
}
