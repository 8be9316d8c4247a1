import { closeCheckout } from './functions/confirm-checkout'
import { type Begun, cardsOf } from './providers/cards'
import type { Work } from './scheduled-work'

/** Closes the payment pages on which a customer would pay what the office has recorded meanwhile. */
export const cardPages: Work = {
  name: 'card_pages',
  schedule: '* * * * *',
  every: 3000,
  async run(context) {
    const { rows } = await context.database.query<Begun>('select id, account from wf.outdated_checkouts()')
    if (rows.length === 0) return false
    const cards = await cardsOf(context)
    // One that the provider doesn't answer for keeps none of the others open.
    const tries = await Promise.allSettled(rows.map((begun) => closeCheckout(context, cards, begun)))
    const failed = tries.find(({ status }) => status === 'rejected') as PromiseRejectedResult | undefined
    if (failed) throw failed.reason
  },
}
