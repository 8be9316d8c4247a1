import { customers } from '../../../business/customers/customers'
import { readSettingsOf } from '../../../business/read-settings'
import { $ } from '../../../core/page'
import { put, textIn } from '../../fields'
import { renewItems } from '../../form/catalogue'
import { itemsIn } from '../../form/lines'
import type { Draft } from './draft'
import { applyCatalogue, fillOptions, knowRates, readOptions } from './options'
import { fillPhotos, readPhotos } from './photos'
import { writing } from './writing'

const FIELDS: Record<Exclude<keyof Draft, 'custId' | 'photos' | 'options'>, string> = {
  customer: 'eb-customer',
  custEmail: 'eb-custemail',
  number: 'eb-number',
  date: 'eb-date',
  valid: 'eb-valid',
  deposit: 'eb-deposit',
  job: 'eb-job',
  subject: 'eb-subject',
  notes: 'eb-notes',
  tc: 'eb-tc',
}

export function readForm(): Draft {
  const texts = Object.entries(FIELDS).map(([name, id]) => [name, textIn(id)])
  return {
    ...Object.fromEntries(texts),
    custId: $('eb-customer')?.dataset.custId ?? '',
    photos: readPhotos(),
    options: readOptions(),
  }
}

/** Shows a draft. What it lacks leaves an empty field. */
export function fillForm(draft: Partial<Draft>): void {
  for (const [name, id] of Object.entries(FIELDS)) put(id, draft[name as 'customer'])
  $('eb-customer')!.dataset.custId = draft.custId ?? ''
  // On a stored estimate it is the address of whom that names, also when they are on file no more.
  $('eb-custemail')!.dataset.cpAuto = ((draft.custId || writing.estimate) && draft.custEmail) || ''
  fillPhotos(draft.photos ?? [])
  fillOptions(draft.options ?? [])
  if (draft.options) void learnRates()
}

/** Reads anew what the business charges the customer: the form may have been open since this morning. */
export async function renewRates(): Promise<void> {
  const business = writing.business()
  await Promise.all([readSettingsOf(business, { anew: true }), renewItems(business, itemsIn($('eb-options')!))])
  applyCatalogue()
  await learnRates()
}

/** Rates that are those of the business, or of an exempt customer, follow whoever takes the customer's place. */
async function learnRates(): Promise<void> {
  const id = $('eb-customer')!.dataset.custId!
  const [customer] = await customers.byId([id], ['tax_exempt']).catch(() => [])
  // Another name may be on its way into the field by now.
  if ([id, ''].includes($('eb-customer')!.dataset.custId!)) knowRates(customer)
}
