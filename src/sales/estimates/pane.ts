/*
 * Ties the estimates' list, form and single view to their page elements, and opens the form with
 * an estimate loaded.
 */
import { $ } from '../../core/page'
import { panesOf } from '../panes'
import type { EstimateForm } from './builder'
import type { WholeEstimate } from './estimate'

export const panes = panesOf({
  list: 'est-list',
  form: 'est-builder',
  single: 'est-detail',
  first: 'eb-customer',
  // Looked up when called, so it may be set later.
  reveal: () => window.__estReveal,
})

export function showForm(estimate: WholeEstimate): void {
  panes.showForm(() => $<EstimateForm>('est-builder')?._loadEstimate?.(estimate))
}
