import { shownStatus } from '../../business/estimate-status'
import type { Action } from './actions'
import { type Estimate, isPending } from './estimate'

type Offer = [action: Action | 'view', label: string]

/** What can be done with an estimate in its state, in groups; the last one takes it away. */
export function offersFor(estimate: Pick<Estimate, 'status' | 'valid_until'>): Offer[][] {
  const open = shownStatus(estimate) !== 'invoiced'
  const groups: (Offer | false)[][] = [
    [
      ['view', '👁️ View'],
      ['copy', '⧉ Copy as new draft'],
      open && ['edit', '✏️ Edit'],
      ['share', '🔗 Share link'],
      isPending(estimate) && ['follow', '📧 Follow up'],
    ],
    [
      open && ['deposit', '💰 Bill deposit'],
      open && ['convert', '🧾 Convert to invoice'],
      open && ['order', '🔧 Convert to work order'],
    ],
    [['remove', '🗑️ Delete']],
  ]
  return groups.map((group) => group.filter((offer) => offer !== false)).filter((group) => group.length > 0)
}
