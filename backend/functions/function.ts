import type { Context, Sender } from '../context'
import type { Caller } from '../database'
import { NotSent, type Outcome } from '../providers/carrier'

export interface FunctionCall {
  caller: Caller
  /** The fields of a JSON body; empty when there is none. */
  body: Record<string, unknown>
  /** The body as it came, for callers that sign it. */
  text: string
  url: URL
  sender: Sender
  context: Context
}

/** What a page calls by name. It answers an object, or a whole response where the caller is no page. */
export type ServerFunction = (call: FunctionCall) => Promise<object | Response>

/**
 * For what services outside tell us. Pages read a failure from the answer; a service takes that for "heard", and tells it again only after a
 * request that failed.
 */
export function reports(hear: ServerFunction): ServerFunction {
  return (call) =>
    hear(call).catch((error) => {
      console.error(error)
      return new Response('Try again later.', { status: 500 })
    })
}

/** Ends a function with `ok` false and a text that the page shows as it stands. */
export class Failure extends Error {
  constructor(
    message: string,
    readonly more: object = {},
  ) {
    super(message)
  }
}

/** What a page hears of its message. One that has to wait for a second try is on its way. */
export function sentOrSaid(tried: Outcome): { ok: true; waiting?: true } {
  if (!(tried instanceof NotSent)) return { ok: true }
  const { outcome, message, code } = tried
  if (outcome === 'later') return { ok: true, waiting: true }
  throw new Failure(outcome === 'unclear' ? `${message}. It may have arrived all the same.` : message, { code })
}

export interface Person {
  id: string
  operator: boolean
  superAdmin: boolean
  /** The businesses the person works in, as owner, office, agent or crew: the named one when the request names one. */
  businesses: string[]
  /** The one that they act for at the moment; whoever has none is meant themselves. */
  business: string
  /** The person acts for a business whose books they may only look at. */
  onlyLooks: boolean
}

/** Who calls. Nobody signed in, or a suspended account, ends the function. */
export async function personOf({ caller, context }: Pick<FunctionCall, 'caller' | 'context'>): Promise<Person> {
  const { rows } = await context.database.as(caller, (connection) =>
    connection.query<Person>(
      `select wf.person() as id, wf.operator() as operator, wf.super_admin() as "superAdmin", array_remove(wf.businesses('read') || wf.crew_of(), null) as businesses,
         acting as business,
         wf.may(acting, 'read') and not wf.may(acting, 'work') as "onlyLooks"
       from wf.acting_business() acting`,
    ),
  )
  const person = rows[0]
  if (caller.role !== 'authenticated') throw new Failure('Please sign in first.')
  if (!person?.id || !person.business) throw new Failure('This account is suspended.')
  return person
}

/** The same for what goes out in the name of a business: who may only look at its books doesn't write for it. */
export async function senderOf(call: Pick<FunctionCall, 'caller' | 'context'>): Promise<Person> {
  const person = await personOf(call)
  if (person.onlyLooks) throw new Failure('You may look at these books, but not write in the name of the business.')
  return person
}
