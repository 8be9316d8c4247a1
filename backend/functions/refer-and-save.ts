import type Stripe from 'stripe'
import type { Context } from '../context'

interface Earned {
  referral: string
  /** Of the business that told the other one. */
  subscription: string
}

/**
 * Gives businesses the discount on their own subscription that they earned by telling another one of Wrenfold: a coupon of the
 * platform's account. That is tried whenever something happens to the subscription of either. What doesn't work out stays due, and
 * the platform's owner sees it among the client referrals.
 */
export async function rewardReferrers(
  { database, settings }: Context,
  stripe: Stripe,
  subscriber: string,
): Promise<void> {
  const coupon = settings.environment.REFERRAL_COUPON
  if (!coupon) return
  const { rows } = await database.query<Earned>(
    `select distinct on (r.id) r.id as referral, own.id as subscription
     from client_referrals r join subscriptions s on s.user_id = r.referred_client_id and s.status = 'active'
     join subscription_events own on own.client_id = r.referrer_client_id and own.kind = 'started'
       and not exists (select from subscription_events e where e.kind = 'ended' and e.id = own.id)
     where r.credited_at is null and $1 in (r.referrer_client_id, r.referred_client_id) order by r.id, own.at desc`,
    [subscriber],
  )
  for (const { referral, subscription } of rows) {
    try {
      const { discounts } = await stripe.subscriptions.retrieve(subscription, { expand: ['discounts'] })
      const known = discounts.filter((discount) => typeof discount !== 'string')
      // The same discount twice is for the owner to decide.
      if (known.some(({ source }) => idOf(source.coupon) === coupon)) continue
      await stripe.subscriptions.update(
        subscription,
        { discounts: [...known.map(({ id }) => ({ discount: id })), { coupon }] },
        { idempotencyKey: `refer and save ${referral}` },
      )
      await database.query('update client_referrals set credited_at = now() where id = $1 and credited_at is null', [
        referral,
      ])
    } catch (error) {
      console.error(`The discount for referral ${referral} couldn’t be given: ${(error as Error).message}`)
    }
  }
}

const idOf = (coupon: string | { id: string } | null) => (typeof coupon === 'string' ? coupon : coupon?.id)
