import { supa } from '../../core/client'
import { hydrateContactEmail } from '../contact-email'
import type { WholeEstimate } from './estimate'

/** The estimate as it is now, with everything on it and its customer's address. */
export async function wholeEstimate(id: string): Promise<WholeEstimate> {
  const { data, error } = await supa.from('estimates').select('*').eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  if (!data) throw new Error('This estimate no longer exists. Reload the page.')
  await hydrateContactEmail([data])
  return data
}
