import { randomBytes } from 'node:crypto'
import type { Context } from '../context'

/** What a customer is asked to pay by card on the provider's own page. */
export interface Charge {
  /** The business's account with the provider, which the money goes to. */
  account: string
  amount: number
  business: string
  purpose: string
  /** Where the browser goes afterwards: paid, with the checkout's id, or not. */
  paidAddress: (checkout: string) => string
  cancelAddress: string
}

export interface Checkout {
  state: 'open' | 'paid' | 'ended'
  account: string
  amount: number
}

export async function openCheckout(context: Context, charge: Charge): Promise<{ id: string; url: string }> {
  const id = `cs_${randomBytes(20).toString('hex')}`
  const { account, business, purpose, amount, paidAddress, cancelAddress } = charge
  await context.database.query(
    `insert into local.checkouts (id, account, business, purpose, amount, paid_address, cancel_address)
     values ($1, $2, $3, $4, $5, $6, $7)`,
    [id, account, business, purpose, amount, paidAddress(id), cancelAddress],
  )
  return { id, url: `${context.origin}/checkout/${id}` }
}

/** What has become of a checkout. */
export async function readCheckout(context: Context, id: string): Promise<Checkout | null> {
  const { rows } = await context.database.query<Checkout>(
    'select state, account, amount::float from local.checkouts where id = $1',
    [id],
  )
  return rows[0] ?? null
}

/** Nobody can pay on its page any more, unless somebody already has: the answer tells. */
export async function endCheckout(context: Context, id: string): Promise<Checkout | null> {
  await moveCheckout(context, id, 'ended')
  return readCheckout(context, id)
}

/** An open checkout is paid or ended, one of the two and once. */
export async function moveCheckout(context: Context, id: string, state: 'paid' | 'ended'): Promise<void> {
  await context.database.query(`update local.checkouts set state = $2 where id = $1 and state = 'open'`, [id, state])
}
