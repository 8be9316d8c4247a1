import { logAdmin } from '../../business/audit'
import { localise } from '../../business/locale/countries'
import { settingsOf } from '../../business/settings'
import { openShare } from '../../business/share/share'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { textIn } from '../fields'
import { billDeposit, convert } from './billing'
import { duplicateEstimate } from './duplicate'
import { type Estimate, lineFor, type WholeEstimate } from './estimate'
import { followUp } from './follow-ups'
import { estimates, operator } from './list'
import { showForm } from './pane'
import { wholeEstimate } from './reading'
import { orderWork } from './work-order'

/** Those that answer false changed nothing, because the person thought better of it. */
const ACTIONS = {
  copy: duplicateEstimate,
  edit: editEstimate,
  share,
  follow: followUp,
  deposit: billDeposit,
  convert,
  order: orderWork,
  remove: deleteEstimate,
}

export type Action = keyof typeof ACTIONS

/** Does one thing with an estimate, as it stands in the database now. Answers whether it was done. */
export async function act(action: Action, { id }: Pick<Estimate, 'id'>): Promise<boolean> {
  try {
    const estimate = await wholeEstimate(id)
    showCurrencyOf(estimate.owner)
    if ((await ACTIONS[action](estimate)) === false) return false
    // The copy has no row yet.
    await (action === 'copy' ? estimates.load() : estimates.renew(id))
    return true
  } catch (error) {
    toast(`That didn't work: ${explain((error as Error).message)}`)
    return false
  } finally {
    showCurrencyOf(textIn('eb-client'))
  }
}

async function share({ id, number, customer_name, customer_email }: WholeEstimate): Promise<void> {
  await openShare('estimate', id, number, customer_name, { email: customer_email })
  // Once it was sent from there it is no draft any more.
  $('share-modal')?.addEventListener('close', () => estimates.renew(id), { once: true })
}

/** Each business that the operator sees has its own; the form beside the list goes by the one chosen there. */
function showCurrencyOf(business: string): void {
  if (operator.names) localise(settingsOf(business))
}

/** What the customer already has is not changed unasked. */
async function editEstimate(estimate: WholeEstimate): Promise<boolean> {
  const title = 'This estimate was already shared with the customer.'
  const again =
    estimate.status === 'accepted' ? ' With other lines, terms or prices the customer has to accept it again.' : ''
  const note = `${lineFor(estimate)}\nEditing changes your copy; the share link stays the same.${again} Continue?`
  const shared = estimate.status && estimate.status !== 'draft'
  if (shared && !(await openDialog({ title, note, okText: 'Continue' }))) return false
  showForm(estimate)
  return false
}

async function deleteEstimate(estimate: WholeEstimate): Promise<boolean> {
  const { id, number, owner } = estimate
  const title = `Delete estimate ${number ?? ''}?`
  const note = `${lineFor(estimate)}\nThis can't be undone.`
  if (!(await openDialog({ title, note, okText: 'Delete', danger: true }))) return false
  if (await hasChanged(supa.from('estimates').delete().eq('id', id).select('id'))) {
    logAdmin('delete_estimate', 'estimate', id, number, null, owner)
  }
  return true
}
