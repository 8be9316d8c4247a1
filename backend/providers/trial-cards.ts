/*
 * Implements `Cards` on tables of the local database instead of a provider. `open` stores a
 * checkout and returns the address of its page, `moveCheckout` changes its state, and `read`
 * reports what is stored. Accounts work alike: `createAccount` adds a row, and `questions` notes
 * where to return to and gives a page under the same path.
 */
import { randomBytes } from 'node:crypto'
import type { Context } from '../context'
import { type Cards, type Checkout, TooSmall } from './cards'

/**
 * `stripeCards` tells these accounts from its own by this prefix, so new ids have to keep it.
 */
export const TRIAL_ACCOUNT = 'acct_trial_'

/** As with most cards. */
const LEAST = 0.5

/** Stands in for the card provider: its pages are under `/checkout/`, and no money moves. */
export function trialCards(context: Context): Cards {
  const { database, origin } = context
  const read = async ({ id }: { id: string }) =>
    (await database.query<Checkout>('select state, account, amount::float from local.checkouts where id = $1', [id]))
      .rows[0] ?? null
  return {
    knows: () => true,
    read,
    async open({ account, business, purpose, amount, currency, paidAddress, cancelAddress }) {
      // Compared in the currency's main unit, whichever it is: 0.49 is refused and 0.5 passes.
      if (amount < LEAST) throw new TooSmall()
      const id = `cs_${randomBytes(20).toString('hex')}`
      await database.query(
        `insert into local.checkouts (id, account, business, purpose, amount, currency, paid_address, cancel_address)
         values ($1, $2, $3, $4, $5, $6, $7, $8)`,
        [id, account, business, purpose, amount, currency, paidAddress(id), cancelAddress],
      )
      return { id, url: `${origin}/checkout/${id}` }
    },
    async end(begun) {
      // Changes nothing when the checkout was paid before, and `read` then returns it as paid.
      await moveCheckout(context, begun.id, 'ended')
      return read(begun)
    },
    async createAccount() {
      const id = `${TRIAL_ACCOUNT}${randomBytes(8).toString('hex')}`
      await database.query('insert into local.card_accounts (id) values ($1)', [id])
      return id
    },
    async readAccount(account) {
      // The demo's businesses have been connected from the start.
      const { rows } = await database.query('select enabled from local.card_accounts where id = $1', [account])
      // An account without a row counts as enabled; only a stored false turns it off.
      const enabled = rows[0]?.enabled ?? true
      return { enabled, complete: enabled }
    },
    async questions(account, { back }) {
      await database.query(
        `insert into local.card_accounts (id, back) values ($1, $2) on conflict (id) do update set back = excluded.back`,
        [account, back],
      )
      return `${origin}/checkout/${account}`
    },
  }
}

/** An open checkout is paid or ended, one of the two and once. */
export async function moveCheckout({ database }: Context, id: string, state: 'paid' | 'ended'): Promise<void> {
  // The condition on the state decides a race: when paying and ending meet, the second update
  // finds no open row and does nothing.
  await database.query(`update local.checkouts set state = $2 where id = $1 and state = 'open'`, [id, state])
}
