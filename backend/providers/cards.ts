import type { Context, Sender } from '../context'
import { readSecrets } from './secrets'
import { stripeCards } from './stripe'
import { trialCards } from './trial-cards'

/** What a customer is asked to pay by card on the provider's own page. */
export interface Charge {
  /** The business's account with the provider, which the money goes to. */
  account: string
  amount: number
  /** What the platform keeps of it. */
  fee: number
  currency: string
  business: string
  purpose: string
  /** Where the browser goes afterwards: paid, with the checkout's id, or not. */
  paidAddress: (checkout: string) => string
  cancelAddress: string
}

/** A payment as it was begun: the provider finds it in the account that it was begun for. */
export interface Begun {
  id: string
  account: string
}

export interface Checkout {
  state: 'open' | 'paid' | 'ended'
  account: string
  amount: number
}

export interface Account {
  /** It can take cards. */
  enabled: boolean
  /** The business has told the provider all that it asked. */
  complete: boolean
}

export interface Owner {
  name: string | null
  email: string | null
  /** By ISO 3166. It can't be changed later. */
  country: string
}

/** The provider lets us into this account no more: the business has parted from the platform, or the platform's own key is wrong. */
export class NoAccess extends Error {}

/** Less than the provider takes by card. */
export class TooSmall extends Error {}

/** The service that takes card payments into the businesses' own accounts. */
export interface Cards {
  /** Whether an account can be one of its own: those made with a stand-in are of no use to the real service. */
  knows(account: string): boolean
  open(charge: Charge): Promise<{ id: string; url: string }>
  /** What has become of a payment; nothing where there is none. Both this and `end` may find no access. */
  read(begun: Begun): Promise<Checkout | null>
  /** Nobody can pay on its page any more, unless somebody already has: the answer tells. */
  end(begun: Begun): Promise<Checkout | null>
  createAccount(owner: Owner): Promise<string>
  /** Nothing where there is no access. */
  readAccount(account: string): Promise<Account | null>
  /** Where the business tells the provider about itself. A page that is too old leads to `again`. */
  questions(account: string, addresses: { back: string; again: string }): Promise<string>
}

/** Stripe once its key is set, else pages that stand in for it. */
export async function cardsOf(context: Context): Promise<Cards> {
  const { STRIPE_SECRET_KEY: key } = await readSecrets(context)
  return key ? stripeCards(context, key) : trialCards(context)
}

/** The same for a visitor; nothing when Stripe isn't connected and the visitor may not see what stands in for it. */
export async function cardsFor(context: Context, visitor: Sender): Promise<Cards | null> {
  const real = (await readSecrets(context)).STRIPE_SECRET_KEY !== undefined
  return real || visitor.standIns ? cardsOf(context) : null
}
