import { createHmac } from 'node:crypto'
import { countryCode } from '../../src/business/locale/countries'
import type { Context } from '../context'
import { type Account, type Cards, cardsFor, cardsOf, type Owner } from '../providers/cards'
import { makeToken, readToken } from '../tokens'
import { Failure, type FunctionCall, personOf, type ServerFunction } from './function'

/**
 * Connects a business's own account for card payments: `link` answers where the provider asks its questions; from there
 * the browser comes back to `return`, or to `again` when the page had become too old.
 */
export const stripeConnect: ServerFunction = async (call) => {
  const action = call.url.searchParams.get('action')
  if (action === 'link') {
    const place = await placeOf(call)
    if (!(await cardsFor(call.context, call.sender))) {
      throw new Failure('Stripe Connect isn’t set up yet. Ask the admin to finish Connect setup.')
    }
    return { ok: true, url: await begin(call.context, place, call) }
  }
  const visit = readToken(call.url.searchParams.get('visit') ?? '', keyOf(call.context))
  if (!visit || (action !== 'return' && action !== 'again'))
    throw new Failure('This link has expired. Connect again from the settings.')
  const place = visit as unknown as Place
  const address = await (action === 'again' ? begin : arrive)(call.context, place).catch((error) => {
    console.error(error)
    return dashboard(call.context, place, 'error')
  })
  return new Response(null, { status: 303, headers: { location: address } })
}

interface Place {
  business: string
  /** The console shows it because its address asks for it. */
  asked: boolean
}

/**
 * The business that the console shows. Acting for another one must never end in an account of one's own, so the page's
 * address counts where the request itself names none, and agents have to say for whom they act.
 */
async function placeOf({ caller, context }: FunctionCall): Promise<Place> {
  await personOf({ caller, context })
  const { referer = '', ...headers } = caller.headers ?? {}
  const shown = URL.canParse(referer) && new URL(referer).searchParams.get('as')
  const asking = { ...caller, headers: { ...(shown && { 'x-wf-as': shown }), ...headers } }
  const { rows } = await context.database.as(asking, (connection) =>
    connection.query<{ business: string; asked: string | null; may: boolean; agent: boolean }>(
      `select business, wf.asked_business() as asked, wf.may(business, 'manage') as may,
         (select count(*) from wf.places()) > 1 and not exists (select from owner_accounts where owner_user = wf.person()) as agent
       from wf.acting_business() business`,
    ),
  )
  const { business, asked, may, agent } = rows[0]!
  if (!asked && agent) throw new Failure('Open the business that you want to connect first.')
  if (!may || (asked && asked !== business)) {
    throw new Failure('You don’t have the right to connect card payments for this business.')
  }
  return { business, asked: asked !== null }
}

async function begin(context: Context, { business, asked }: Place, call?: FunctionCall): Promise<string> {
  const cards = await cardsOf(context)
  const visit = makeToken({ business, asked, exp: Math.floor(Date.now() / 1000) + 24 * 3600 }, keyOf(context))
  const address = (action: string) => `${context.origin}/functions/v1/stripe-connect?action=${action}&visit=${visit}`
  return cards.questions(await accountOf(context, cards, business, call), {
    back: address('return'),
    again: address('again'),
  })
}

/** One account a business, also when the button is pressed twice. The owner is told who connected it. */
async function accountOf({ database }: Context, cards: Cards, business: string, call?: FunctionCall): Promise<string> {
  const { rows } = await database.query<Omit<Owner, 'country'> & { account: string | null; country: string | null }>(
    `select s.stripe_account_id as account, coalesce(nullif(s.business_name, ''), s.brand_name, p.business) as name,
       coalesce(nullif(s.contact_email, ''), p.email) as email, s.country
     from private.profiles p left join client_settings s on s.client_id = p.id where p.id = $1`,
    [business],
  )
  const { account, ...owner } = rows[0]!
  const known = account && (await isParted({ database }, cards, account)) ? null : account
  if (known && cards.knows(known)) return known
  // "Eurozone (EUR)" says in which currency a business bills, and not where it is.
  const country = countryCode(owner.country) ?? countryCode(call?.body.country)
  if (!country) throw new Failure('Which country is your business in?', { ask: 'country' })
  const created = await cards.createAccount({ ...owner, country })
  const kept = await database.transaction(async (connection) => {
    await connection.query(`select set_config('request.jwt.claims', $1, true)`, [
      JSON.stringify(call?.caller.claims ?? {}),
    ])
    return connection.query<{ account: string }>(
      `insert into client_settings (client_id, stripe_account_id) values ($1, $2) on conflict (client_id) do update
         set stripe_account_id = case when client_settings.stripe_account_id is distinct from $3
           then client_settings.stripe_account_id else excluded.stripe_account_id end
       returning stripe_account_id as account`,
      [business, created, known],
    )
  })
  return kept.rows[0]!.account
}

/**
 * The business may have parted from us without our hearing of it, and then connects anew. Or our own key is the wrong one, and it
 * keeps its account: the key is right where it opens that of somebody else.
 */
async function isParted({ database }: Pick<Context, 'database'>, cards: Cards, account: string): Promise<boolean> {
  if (!cards.knows(account) || (await cards.readAccount(account))) return false
  const { rows } = await database.query<{ account: string }>(
    `select stripe_account_id as account from client_settings where stripe_charges_enabled and stripe_account_id <> $1
     order by random() limit 3`,
    [account],
  )
  const others = await Promise.all(rows.map((other) => cards.knows(other.account) && cards.readAccount(other.account)))
  if (!others.some(Boolean)) {
    throw new Failure('Stripe doesn’t let us into your account right now. Ask the admin to check the Stripe key.')
  }
  await database.query('select wf.end_card_account($1)', [account])
  return true
}

async function arrive(context: Context, place: Place): Promise<string> {
  const { rows } = await context.database.query<{ account: string | null }>(
    'select stripe_account_id as account from client_settings where client_id = $1',
    [place.business],
  )
  const account = rows[0]?.account
  const state = account && (await noteAccount(context, account))
  if (!state) return dashboard(context, place, 'error')
  // Between the last answer and the first payment the provider may want to check them: that is no end to announce.
  return dashboard(context, place, state.enabled ? 'connected' : state.complete ? 'checking' : 'cancelled')
}

/**
 * Whether the account can take cards is for the provider to say: news of it come late. One that it lets us into no more stays as it was,
 * because that may be our own fault.
 */
export async function noteAccount(context: Context, account: string): Promise<Account | null> {
  const state = await (await cardsOf(context)).readAccount(account)
  if (state) {
    await context.database.query(
      'update client_settings set stripe_charges_enabled = $2 where stripe_account_id = $1',
      [account, state.enabled],
    )
  }
  return state
}

function dashboard({ origin }: Context, { business, asked }: Place, outcome: string): string {
  return `${origin}/app/dashboard.html?${asked ? `as=${business}&` : ''}stripe=${outcome}#view-settings`
}

function keyOf({ secret }: Context): Uint8Array {
  return createHmac('sha256', secret).update('stripe-connect').digest()
}
