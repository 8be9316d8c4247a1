import { supa } from '../core/client'
import { estimateNumber, nextEstimateNumber } from './document-number'
import { settingsOf } from './settings'

/**
 * Takes the number of a new estimate from the backend, which gives each out once: call it just before the insert.
 * Without an answer the estimate goes by the fallback, the number that the page expected.
 */
export async function takeEstimateNumber(
  business: string,
  fallback = nextEstimateNumber(settingsOf(business)),
): Promise<string> {
  try {
    const { data } = await supa.rpc('allocate_estimate_no', { p_owner: business })
    if (typeof data?.n !== 'number') return fallback
    return data.number || estimateNumber(settingsOf(business), data.n)
  } catch {
    return fallback
  }
}
