import { html } from '../../core/html'
import { listingOf } from '../listing'
import { type Estimate, shownStatus } from './estimate'
import { EST_CAP, estimateRow, operatorRow, textOf } from './rows'

const FILTERS = [
  ['all', '', 'All'],
  ['pending', '🟠 ', 'Pending'],
  ['accepted', '✓ ', 'Accepted'],
  ['invoiced', '🧾 ', 'Invoiced'],
  ['declined', '✕ ', 'Declined'],
  ['expired', '⌛ ', 'Expired'],
  ['draft', '', 'Draft'],
] as const

declare global {
  interface Window {
    /** Narrows the estimate list: all, pending, accepted, invoiced, declined, expired or draft. */
    __estSetFilter?: (filter: string) => void
  }
}

/** What the businesses are called, on the operator's page. */
export const operator = { names: null as Map<string, string> | null }

export const { drawTable, clearTable, drawOne, setFilter, mountTools } = listingOf<Estimate>({
  listId: 'est-list',
  columns: () => (operator.names ? 7 : 6),
  cap: EST_CAP,
  row: (estimate, older) =>
    operator.names ? operatorRow(estimate, operator.names.get(estimate.owner), older) : estimateRow(estimate, older),
  text: (estimate) => `${textOf(estimate)} ${operator.names?.get(estimate.owner) ?? ''}`,
  filters: {
    id: 'est-filterbar',
    choices: () => (operator.names ? [] : FILTERS),
    // Drafts, which follow-ups go to as well, have a filter of their own.
    passes: (chosen, status) => status === chosen || (chosen === 'pending' && status === 'sent'),
    statusOf: shownStatus,
    none: 'No estimates in this filter.',
  },
  beside: 'est-followup-all',
  capNote: (count) =>
    html`Showing the ${EST_CAP} most recent of ${count} estimates — type a number, customer, or subject in the search box above to find an older one.`,
})
