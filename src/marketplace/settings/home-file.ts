/*
 * Shows whether a business shares its records with the files that customers keep of their homes,
 * and lets those who manage it switch that. One procedure tells the state and the two counts,
 * which `draw` puts on the page. A press on the button sends the opposite of the state that was
 * last read, loads the panel again and then tells the outcome.
 */
import { managesBusiness } from '../../business/managing'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import { view } from '../../core/view'
import { counted } from '../words'

interface Sharing {
  enabled: boolean
  linked_homes: number
  requests_from_home_file: number
}

/** Whether customers find the business's papers in the file that they keep of their home. */
const sharing = view<Sharing>({
  id: 'home-share-panel',
  unread: 'It could not be loaded whether you share, so it can’t be changed now.',
  async read() {
    const { data } = await supa.rpc('home_share_status').throwOnError()
    return data
  },
  draw({ enabled, linked_homes: homes, requests_from_home_file: requests }) {
    draw(
      $('home-share-status'),
      html`<span class="pill ${enabled ? 'paid' : 'draft'}">${enabled ? 'Sharing on' : 'Sharing withdrawn'}</span> · ${counted(homes, 'linked home')} · ${counted(requests, 'request')} came from a home file`,
    )
    const button = $<HTMLButtonElement>('home-share-toggle')!
    button.disabled = !managesBusiness()
    button.textContent = enabled ? 'Withdraw sharing' : 'Turn sharing back on'
  },
  respond: {
    async share(_id, { enabled }) {
      const { error } = await supa.rpc('set_home_share', { p_enabled: !enabled })
      // Comes before the error is looked at, so that after a failed call too the panel shows what
      // is stored.
      await sharing.load()
      if (error) return say('home-share-msg', `Not saved: ${explain(error.message)}`, 'err')
      const on = 'Sharing is on. Customers who confirm their home see your customer-facing records from now on.'
      const off =
        'Withdrawn. Nothing new from your account appears in any home file; what a customer already received stays with them.'
      // `enabled` is still the state from before the press: true here means that sharing has just
      // been withdrawn.
      say('home-share-msg', enabled ? off : on, 'ok')
    },
  },
})
