import { supa } from '../../core/client'
import { hasChanged } from '../../core/has-changed'

/** Says how far a customer's request is. Answers true: there may be something new to see either way. */
export async function changeStatus(request: string, status: string): Promise<true> {
  await hasChanged(supa.from('quote_requests').update({ status }).eq('id', request).select('id'))
  window.__reloadQuotes?.()
  return true
}
