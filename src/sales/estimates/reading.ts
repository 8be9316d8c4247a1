import { supa } from '../../core/client'
import { hydrateContactEmail } from '../contact-email'
import type { Estimate, WholeEstimate } from './estimate'

/** All estimates of a business, the latest first; the operator's are those of every business. */
export async function readEstimates(owner?: string): Promise<Estimate[]> {
  const { data, error } = await supa.rpc('list_estimates', owner ? { p_owner: owner } : {})
  if (error) throw new Error(error.message)
  return hydrateContactEmail(data as Estimate[])
}

/** The estimate as it is now, with everything on it and its customer's address. Null when it is gone. */
export async function estimateNow(id: string): Promise<WholeEstimate | null> {
  const { data, error } = await supa.from('estimates').select('*').eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  if (data) await hydrateContactEmail([data])
  return data
}

/** The same for what can't be done without it. */
export async function wholeEstimate(id: string): Promise<WholeEstimate> {
  const estimate = await estimateNow(id)
  if (!estimate) throw new Error('This estimate no longer exists. Reload the page.')
  return estimate
}
