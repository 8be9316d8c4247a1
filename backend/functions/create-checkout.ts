import type { Context } from '../context'
import { type Begun, type Cards, cardsFor, TooSmall } from '../providers/cards'
import { closeCheckout } from './confirm-checkout'
import { Failure, type ServerFunction } from './function'

interface Owed {
  id: string
  number: string | null
  business: string | null
  balance: number
  currency: string
  settled: boolean
  cancelled: boolean
  /** The business's account with the card provider, once it may take cards. */
  account: string | null
}

const MOST_ATTEMPTS = 5

const underway = () => new Failure('a payment of this invoice may be on its way', { underway: true })

/** Opens a card payment of what is left of the invoice behind a customer's link. */
export const createCheckout: ServerFunction = async ({ body, sender, context }) => {
  const token = String(body.token ?? '')
  const invoice = await owedFor(context, token)
  const cards = await cardsFor(context, sender)
  if (!cards) {
    requireOwed(invoice, body.balance)
    throw new Failure('card payments aren’t switched on here')
  }
  // Somebody else may press the button at the same moment. The invoice has one open payment page, the latest.
  for (let attempt = 0; attempt < MOST_ATTEMPTS; attempt++) {
    await closeEarlier(context, cards, invoice.id)
    const url = await begin(context, cards, token, body.balance)
    if (url) return { ok: true, url }
  }
  throw underway()
}

/** The address of a new payment page, unless another one was opened meanwhile. */
async function begin(context: Context, cards: Cards, token: string, shown: unknown): Promise<string | null> {
  const invoice = await owedFor(context, token)
  requireOwed(invoice, shown)
  const { id, number, business, balance, currency, account } = invoice
  if (!account || !cards.knows(account)) throw new Failure('this business doesn’t take cards here')
  const page = `${customerBase(context)}/app/share.html?t=${encodeURIComponent(token)}`
  const fee = await feeOf(context, id, balance)
  const charge = {
    account,
    amount: balance,
    fee,
    currency,
    business: business || 'the business',
    purpose: ['Invoice', number].filter(Boolean).join(' '),
    paidAddress: (session: string) => `${page}&paid=1&session_id=${session}`,
    cancelAddress: page,
  }
  const checkout = await cards.open(charge).catch((error: Error) => {
    if (error instanceof TooSmall) throw new Failure('cards aren’t taken for so little', { tooSmall: true })
    console.error(`The card provider opened no payment: ${error.message}`)
    throw new Failure('the card provider doesn’t take this payment right now')
  })
  // Another invoice of the same job may have taken the fee meanwhile.
  const { rows } = await context.database.query(
    `insert into card_checkouts (id, invoice_id, account, asked, introduction, connection_fee, reward)
     select $1, $2, $3, $4, introduction, fee, reward from wf.fee_of_payment($2, $4) where fee = $5
     on conflict do nothing returning id`,
    [checkout.id, id, account, balance, fee],
  )
  if (rows.length > 0) return checkout.url
  await cards.end({ id: checkout.id, account })
  return null
}

/**
 * Nobody pays what isn't asked for any more, neither by card nor on the business's own payment page. `shown`: the balance that the
 * customer read, where their page tells it.
 */
function requireOwed({ settled, cancelled, balance }: Owed, shown: unknown): void {
  if (cancelled) throw new Failure('this invoice has been cancelled', { settled: true })
  if (settled) throw new Failure('this invoice is already paid', { settled: true })
  if (typeof shown === 'number' && shown !== balance) {
    throw new Failure('another amount is left to pay by now', { changed: true })
  }
}

/** What it costs the business that a homeowner brought it the job. */
async function feeOf({ database }: Context, invoice: string, payment: number): Promise<number> {
  const { rows } = await database.query<{ fee: number }>('select fee::float from wf.fee_of_payment($1, $2)', [
    invoice,
    payment,
  ])
  return rows[0]!.fee
}

async function owedFor({ database }: Context, token: string): Promise<Owed> {
  const { rows } = await database.query<Owed>(
    `select i.id, i.number, coalesce(nullif(s.business_name, ''), s.brand_name) as business,
       wf.left_to_pay(i)::float as balance, wf.currency(i.owner) as currency, wf.left_to_pay(i) = 0 as settled,
       i.status in ('void', 'cancelled') as cancelled,
       case when s.stripe_charges_enabled then s.stripe_account_id end as account
     from invoices i left join client_settings s on s.client_id = i.owner where i.share_token = $1`,
    [token],
  )
  if (!rows[0]) throw new Failure('this invoice no longer exists', { settled: true })
  return rows[0]
}

/**
 * One payment page an invoice: an earlier one is closed, and what was paid there counts, also when the customer
 * never came back from it. So nobody pays twice. What was begun in an account that has been disconnected since can't be asked
 * after, and may have been paid until its day is over.
 */
async function closeEarlier(context: Context, cards: Cards, invoice: string): Promise<void> {
  const { rows } = await context.database.query<Begun>(
    `select id, account from card_checkouts c where invoice_id = $1 and payment_id is null
       and (created_at > now() - interval '1 day' or exists (select from client_settings where stripe_account_id = c.account))`,
    [invoice],
  )
  for (const begun of rows) {
    const isClosed = await closeCheckout(context, cards, begun).catch((error: Error) => {
      console.error(`The card provider doesn’t tell what became of a payment: ${error.message}`)
      return false
    })
    if (!isClosed) throw underway()
  }
}

function customerBase({ settings, origin }: Context): string {
  return (settings.environment.CLIENT_BASE || origin).replace(/\/+$/, '')
}
