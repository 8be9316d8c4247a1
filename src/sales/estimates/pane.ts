import { $ } from '../../core/page'
import { panesOf, type Reveal } from '../panes'
import type { EstimateForm } from './builder'
import type { WholeEstimate } from './estimate'

declare global {
  interface Window {
    __estReveal?: Reveal | null
  }
}

export const panes = panesOf({
  list: 'est-list',
  form: 'est-builder',
  single: 'est-detail',
  first: 'eb-customer',
  reveal: () => window.__estReveal,
})

export function showForm(estimate: WholeEstimate): void {
  panes.showForm(() => $<EstimateForm>('est-builder')?._loadEstimate?.(estimate))
}
