/*
 * Fetches four counts in one database call and puts each on its menu badge, again every two
 * minutes.
 */
import { supa } from '../../core/client'
import { setBadge } from '../../core/page'
import { view } from '../../core/view'

/** What the menu counts: who waits for an answer, and which discounts are due. */
export const waiting = view<Record<'applications' | 'checks' | 'messages' | 'discounts', number>>({
  // A function, so the menu group is looked up when the view asks for it, not while the module
  // loads.
  id: () => document.querySelector('.side-menu [data-group="acquisition"]'),
  ofRecord: true,
  counted: true,
  every: 120_000,
  async read() {
    const { data, error } = await supa.rpc('admin_partners_waiting')
    if (error) throw new Error(error.message)
    return data as never
  },
  draw({ applications, checks, messages, discounts }) {
    setBadge('badge-affapps', applications)
    setBadge('badge-kyc', checks)
    setBadge('badge-affmsg', messages)
    setBadge('badge-clientrefs', discounts)
  },
})
