import { takeEstimateNumber } from '../../business/take-number'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { saveNew } from '../../core/save-new'
import { toast } from '../../core/toast'
import { copiedSums } from '../copied'
import type { WholeEstimate } from './estimate'

/** Copies that are not known to be stored, by what they are copied from. Tried again, each keeps its number. */
const begun = new Map<string, { id: string; number: string }>()

/** Offers the same again as a new draft, without what came of the first one. False when the person thinks better of it. */
export async function duplicateEstimate(estimate: WholeEstimate): Promise<boolean> {
  const title = `Duplicate estimate ${estimate.number} as a new draft?`
  if (!(await openDialog({ title, okText: 'Continue' }))) return false
  const copy = begun.get(estimate.id) ?? { id: uuid(), number: await takeEstimateNumber(estimate.owner) }
  begun.set(estimate.id, copy)
  const { error } = await saveNew('estimates', { ...copied(estimate), ...copy })
  if (error) {
    toast(`Couldn't duplicate: ${explain(error.message)}`)
    return false
  }
  begun.delete(estimate.id)
  toast(`Draft estimate ${copy.number} created ✓ — edit & send it.`)
  return true
}

function copied(estimate: WholeEstimate) {
  return {
    owner: estimate.owner,
    customer_name: estimate.customer_name,
    customer_id: estimate.customer_id,
    customer_email: estimate.customer_email,
    issued_on: today10(),
    subject: estimate.subject,
    customer_notes: estimate.customer_notes,
    terms: estimate.terms,
    terms_conditions: estimate.terms_conditions,
    photos: estimate.photos,
    deposit_pct: estimate.deposit_pct,
    options: estimate.options ?? [],
    ...copiedSums(estimate),
    status: 'draft',
  }
}
