import { setTimeout as wait } from 'node:timers/promises'
import type { Context } from '../context'
import type { Connection, Database } from '../database'
import { asEssential } from '../room'
import { type Carrier, type Message, NotSent, type Outcome } from './carrier'
import { mailCarrier } from './mail'
import { pushCarrier } from './push'
import { textCarrier } from './texts'
import { inTheirWords } from './wording'

const CARRIERS: Record<Message['kind'], (context: Context) => Promise<Carrier | null>> = {
  mail: mailCarrier,
  text: textCarrier,
  push: pushCarrier,
}

/** How many messages the outbox remembers. */
const KEPT = 2000
/** After so many hours nobody wants the message any more. */
const HOURS: Record<Message['kind'], number> = { mail: 23, text: 4, push: 12 }
const AT_ONCE = 5
const LOOK_EVERY = 5000
const LONGEST_TRY = 60_000
/** Milliseconds that the next messages wait for a slow service. Anybody can name one that never answers as their device's. */
const PATIENCE = 1000

interface Tried extends Message {
  tries: number
  /** Hours since it was written. */
  age: number
}
const TRIED = '*, id::text, (extract(epoch from now() - created_at) / 3600)::float as age'

/** The tries that a server is making at the moment. */
const running = new WeakMap<Database, Set<Promise<unknown>>>()

type Draft = Pick<Message, 'kind' | 'recipient' | 'body'> & Partial<Message>
interface Posted {
  id: string
  tried: Promise<Outcome>
}

/**
 * Puts a message into the outbox, which gets it out: at once if it can, else again and again, over restarts too.
 * `tried` tells how the first try ended. Not to be called inside a transaction.
 */
export async function post(context: Context, message: Draft): Promise<Posted> {
  const carrier = await CARRIERS[message.kind](context)
  const { kind, recipient, reply_to = null, subject = null, body, sent_as = null, sender = null } = message
  const { rows } = await context.database.query<{ id: string }>(
    `with old as (delete from local.outbox where id <= (select max(id) from local.outbox) - ${KEPT} and state not in ('waiting', 'sending'))
     insert into local.outbox (kind, recipient, reply_to, subject, body, sent_as, sender, state, due_at)
     values ($1, $2, $3, $4, $5, $6, $7, $8, now()) returning id::text`,
    [kind, recipient, reply_to, subject, body, sent_as, sender, carrier ? 'waiting' : 'kept'],
  )
  const { id } = rows[0]!
  return { id, tried: carrier ? send(context, id, carrier) : Promise.resolve(null) }
}

/** The same message that its sender posted a while ago, for a page to which the answer got lost. */
export async function findPosted({ database }: Context, message: Draft): Promise<Posted | null> {
  const { kind, recipient, subject = null, body, sender } = message
  const { rows } = await database.query<Message & { state: string; receipt: string | null; reason: string }>(
    `select id::text, state, receipt, reason from local.outbox
     where sender = $1 and kind = $2 and recipient = $3 and subject is not distinct from $4 and body = $5
       and created_at > now() - interval '1 hour' order by outbox.id desc limit 1`,
    [sender, kind, recipient, subject, body],
  )
  const found = rows[0]
  if (!found) return null
  const { id, state, receipt, reason } = found
  const ended = state === 'refused' || state === 'unclear' ? new NotSent(state, reason) : receipt
  const waits = state === 'waiting' || state === 'sending'
  return { id, tried: Promise.resolve(waits ? new NotSent('later', reason ?? '') : ended) }
}

/** Looks after what waits in the outbox. Answers how to stop, which lets the tries under way come to their end. */
export function startSending(context: Context): () => Promise<void> {
  const stop = new AbortController()
  // Writes little: an alarm gets out on a full disk, too.
  const looking = asEssential(async () => {
    await hurry(context.database).catch((error) => console.error(error))
    while (!stop.signal.aborted) {
      await lookAfter(context).catch((error) => stop.signal.aborted || console.error(error))
      await wait(LOOK_EVERY, undefined, { signal: stop.signal, ref: false }).catch(() => {})
    }
  })
  return async () => {
    stop.abort()
    const ends = Promise.all([looking, ...(running.get(context.database) ?? [])])
    await Promise.race([ends, wait(10_000, undefined, { ref: false })])
  }
}

/** The settings may be right now: what waited for that goes out at once. */
export async function hurry(connection: Connection): Promise<void> {
  await connection.query(`update local.outbox set due_at = now() where state = 'waiting' and due_at > now()`)
}

/** What has to go out by now goes out. Nobody waits for these tries, so their senders are told when one fails for good. */
export async function lookAfter(context: Context): Promise<void> {
  const { database } = context
  const lost = await database.query<Tried & { service: string }>(
    `select ${TRIED}, service from local.outbox where state = 'sending' and due_at < now()`,
  )
  for (const message of lost.rows) {
    const carrier = await CARRIERS[message.kind](context)
    const again = carrier?.recognises && carrier.service === message.service
    const failure = new NotSent(again ? 'later' : 'unclear', 'Wrenfold stopped while it was being sent')
    await tellSender(context, message, await note(context, message, failure))
  }
  while (await sendNext(context));
}

const LINE = `select id, recipient, coalesce(sender::text, '') as own, state, due_at from local.outbox where state in ('waiting', 'sending')`
/**
 * The messages from one sender to one recipient wait in a line, of which only the first is looked at, however long it is: the one that
 * is being sent, else the one that is due first. Of the lines of one sender, the second comes after the first ones of everybody else.
 */
const NEXT = `
  with recursive first as (
    (${LINE} order by recipient, coalesce(sender::text, ''), state, due_at limit 1)
    union all
    select next.* from first cross join lateral (
      ${LINE} and (recipient, coalesce(sender::text, '')) > (first.recipient, first.own)
      order by recipient, coalesce(sender::text, ''), state, due_at limit 1) next)
  select message.*, id::text from (
    select id, state, due_at, row_number() over (partition by coalesce(nullif(own, ''), recipient) order by state, due_at) as place from first) next
  join local.outbox message using (id)
  where next.state = 'waiting' and next.due_at <= now() order by place, next.due_at limit ${AT_ONCE}`

/** Answers whether there was something to send. */
async function sendNext(context: Context): Promise<boolean> {
  const { database } = context
  const { rows } = await database.query<Message>(NEXT)
  const tries = rows.map(async (message) => {
    const carrier = await CARRIERS[message.kind](context)
    if (carrier) return tellSender(context, message, await send(context, message.id, carrier))
    // Its service was disconnected meanwhile.
    await database.query(`update local.outbox set state = 'kept' where id = $1 and state = 'waiting'`, [message.id])
  })
  await Promise.race([Promise.all(tries), wait(PATIENCE, undefined, { ref: false })])
  return rows.length > 0
}

function send(context: Context, id: string, carrier: Carrier): Promise<Outcome> {
  const tries = running.get(context.database) ?? new Set()
  running.set(context.database, tries)
  const attempt = tryOnce(context, id, carrier).catch((error) => {
    console.error(error)
    // It stays marked as being sent, until that has taken too long.
    return new NotSent('unclear', 'Something went wrong on our side')
  })
  tries.add(attempt)
  attempt.then(() => tries.delete(attempt))
  return attempt
}

async function tryOnce(context: Context, id: string, carrier: Carrier): Promise<Outcome> {
  // Whoever marks the message has it: no other server, and no second look, hands it over as well.
  const { rows } = await context.database.query<Tried>(
    `update local.outbox set state = 'sending', service = $2, tries = tries + 1, due_at = now() + interval '2 minutes'
     where id = $1 and state = 'waiting' returning ${TRIED}`,
    [id, carrier.service],
  )
  const message = rows[0]
  if (!message) return null
  const outcome = await inTime(carrier, await inTheirWords(message))
  if (outcome instanceof NotSent) return note(context, message, outcome)
  await context.database.query(
    `update local.outbox set state = 'sent', receipt = $2, reason = null, due_at = null where id = $1`,
    [id, outcome],
  )
  return outcome
}

async function inTime(carrier: Carrier, message: Message): Promise<Outcome> {
  const answered = new AbortController()
  const late = wait(LONGEST_TRY, undefined, { signal: answered.signal, ref: false }).then(
    () => new NotSent(carrier.recognises ? 'later' : 'unclear', `${carrier.service} took too long to answer`),
    () => null,
  )
  try {
    return await Promise.race([carrier.carry(message), late])
  } catch (error) {
    if (error instanceof NotSent) return error
    console.error(error)
    return new NotSent('unclear', 'Something went wrong on our side')
  } finally {
    answered.abort()
  }
}

/** For the server's log. */
const FATES = { later: 'waits for another try', refused: 'was refused', unclear: 'may not have arrived' }

async function note({ database }: Context, message: Tried, failure: NotSent): Promise<NotSent> {
  const { id, kind, tries, age } = message
  const over = failure.outcome === 'later' && age > HOURS[kind]
  const end = over ? new NotSent('refused', failure.message, failure.code) : failure
  // Soon at first, then ever more rarely: 15 seconds, half a minute, a minute … at most half an hour.
  const pause = Math.min(15 * 2 ** (tries - 1), 1800)
  await database.query(
    `update local.outbox set state = $2, reason = $3, due_at = case $2 when 'waiting' then now() + $4 * interval '1 second' end
     where id = $1 and state = 'sending' and tries = $5`,
    [id, end.outcome === 'later' ? 'waiting' : end.outcome, end.message, pause, tries],
  )
  // Devices go away all the time.
  const name = { mail: 'Mail', text: 'Text', push: null }[kind]
  if (name) console.error(`${name} ${id} in the outbox ${FATES[end.outcome]}: ${end.message}`)
  return end
}

/** A service reports that a message which it had taken didn't arrive. */
export async function failedLater(context: Context, receipt: string, failure: NotSent): Promise<void> {
  const { rows } = await context.database.query<Message>(
    `update local.outbox set state = 'refused', reason = $2 where receipt = $1 and state = 'sent' returning *, id::text`,
    [receipt, failure.message],
  )
  for (const message of rows) await tellSender(context, message, failure)
}

async function tellSender({ database }: Context, message: Message, failure: Outcome): Promise<void> {
  const { kind, recipient, subject, body, sender } = message
  if (!(failure instanceof NotSent) || failure.outcome === 'later' || kind === 'push' || !sender) return
  const what = `Your ${kind === 'mail' ? 'email' : 'text'} to ${recipient}`
  const [title, next] =
    failure.outcome === 'unclear'
      ? [`${what} may not have arrived`, 'Ask before you send it again.']
      : [`${what} wasn’t delivered`, 'Check the address, then send it again.']
  // The office corrects the address where the customer is on file.
  await database.query(
    `insert into notifications (recipient, title, body, link) select p.id, $2, $3, (
       select wf.link_to(p.id, c.owner, 'view-customers') from private.customers c
       where c.owner = coalesce(p.employer, p.id) and p.role is distinct from 'worker'
         and (lower(c.email) = lower($4) or nullif(wf.phone_key($4), '') in (wf.phone_key(c.phone), wf.phone_key(c.mobile))) limit 1)
     from private.profiles p where p.id = $1`,
    [sender, title, `“${subject ?? body.slice(0, 80)}”: ${failure.message}. ${next}`, recipient],
  )
}
