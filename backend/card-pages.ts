import { closeCheckout } from './functions/confirm-checkout'
import { type Begun, cardsOf } from './providers/cards'
import { readSecrets } from './providers/secrets'
import { TRIAL_ACCOUNT } from './providers/trial-cards'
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

/** Once cards are real, nobody can pay into an account of the stand-in: its business connects anew. */
export const trialAccounts: Work = {
  name: 'trial_accounts',
  schedule: '* * * * *',
  every: 60_000,
  async run(context) {
    const { STRIPE_SECRET_KEY: key } = await readSecrets(context)
    if (!key) return false
    const ended = await context.database.query(
      `update client_settings set stripe_account_id = null, stripe_charges_enabled = false where starts_with(stripe_account_id, $1)`,
      [TRIAL_ACCOUNT],
    )
    return ended.count > 0
  },
}
