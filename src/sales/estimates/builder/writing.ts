import { uuid } from '../../../core/device/ids'
import type { WholeEstimate } from '../estimate'

/** What the page's estimate form is about. */
export const writing = {
  /** Whose estimate it is. On the operator's form the business changes. */
  business: () => '',
  /** The stored estimate that is being changed; none while a new one is written. */
  estimate: null as WholeEstimate | null,
  /** A new estimate keeps its id through every try to save it, so that one whose answer was lost isn't stored twice. */
  newId: '',
  tried: false,
  /** Finds out whom the customer's name means, and with it which taxes they are charged. */
  recognise: async () => {},
  /** Who was picked as its customer: they may be charged other taxes. */
  customer: null as { tax_exempt?: boolean | null } | null,
  /** While it is being saved the form turns to no other estimate. */
  saving: false,
}

export function begin(estimate: WholeEstimate | null): void {
  Object.assign(writing, { estimate, newId: uuid(), tried: false, customer: null })
}
