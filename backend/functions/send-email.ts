import { withProof } from '../auth/invitations'
import { spend } from '../limits'
import { isMailAddress, sendMail } from '../providers/messages'
import { Failure, type FunctionCall, type Person, type ServerFunction, senderOf, sentOrSaid } from './function'

const LONGEST = 1_000_000

/** Sends one mail for a signed-in person, from the platform's own address. */
export const sendEmail: ServerFunction = async (call) => {
  const { to, subject, html, replyTo } = call.body
  const person = await senderOf(call)
  if (typeof to !== 'string' || !isMailAddress(to.trim())) throw new Failure('That isn’t an email address.')
  if (typeof subject !== 'string' || !subject.trim()) throw new Failure('The email has no subject.')
  if (typeof html !== 'string' || !html.trim()) throw new Failure('The email has no text.')
  if (html.length > LONGEST) throw new Failure('The email is too long. Send large files as a link.')
  if (replyTo && !(await mayReplyTo(call, person, String(replyTo).trim()))) {
    throw new Failure(
      'Replies can only go to your own or your private address, or to the contact email of your business.',
    )
  }
  const { rows } = await call.context.database.as(call.caller, (connection) =>
    connection.query<{ business: string }>('select wf.acting_business() as business'),
  )
  if (!person.operator) await keepAllowance(call, rows[0]?.business ?? person.id)
  if (spend(call.context, [{ key: `emails of ${person.id}`, most: 300, seconds: 3600 }]) > 0) {
    throw new Failure('You have sent a lot of emails in the last hour. Wait a while, then send the rest.')
  }
  const answered = replyTo ? String(replyTo).trim() : await replyAddress(call, rows[0]?.business)
  const { tried } = await sendMail(call.context, {
    to: to.trim(),
    // A line break would begin another header.
    subject: subject.replace(/\s+/g, ' ').trim(),
    text: await withProof(call.context, html, to),
    replyTo: answered,
    business: rows[0]?.business,
    sender: person.id,
    again: call.body.again === true,
  })
  return sentOrSaid(await tried)
}

async function replyAddress({ context }: FunctionCall, business?: string): Promise<string | null> {
  const { rows } = await context.database.query<{ address: string | null }>('select wf.reply_address($1) as address', [
    business ?? null,
  ])
  const address = rows[0]?.address
  return address && isMailAddress(address) ? address : null
}

/**
 * Anybody can call a new business like a bank and write to the world under our address. Trust takes time, and paid work; yet
 * who signs up in the morning and takes the customers over sends the month's invoices in the afternoon.
 */
async function keepAllowance({ context }: FunctionCall, business: string): Promise<void> {
  const { rows } = await context.database.query<{ id: string; most: number }>(
    `select p.id, least(2000, 40 + 10 * hours + 10 * least(hours, paid))::int as most
     from private.profiles p, floor(extract(epoch from now() - p.created_at) / 3600) hours,
       lateral (select count(*) as paid from invoices where owner = p.id and status = 'paid') i
     where p.id = wf.owner_of($1)`,
    [business],
  )
  // All businesses of an owner share one: they could make as many as they like.
  const { id, most } = rows[0] ?? { id: business, most: 40 }
  if (spend(context, [{ key: `emails a day of ${id}`, most, seconds: 86_400 }]) === 0) return
  throw new Failure(
    `Your business can send ${most} emails a day for now. Send the rest a little later: it is more with each hour and each paid invoice.`,
  )
}

async function mayReplyTo({ caller, context }: FunctionCall, person: Person, address: string): Promise<boolean> {
  if (!isMailAddress(address)) return false
  const known = await context.database.query(
    `select from client_settings where client_id = any ($1) and lower(trim(contact_email)) = lower($2)
     union all select from auth.users where id = $3 and lower(email) = lower($2) and email_confirmed_at is not null`,
    [person.businesses, address, person.id],
  )
  if (known.count > 0) return true
  const { rows } = await context.database.as(caller, (connection) =>
    connection.query<{ alias: string | null }>('select my_alias() as alias'),
  )
  return rows[0]?.alias?.toLowerCase() === address.toLowerCase()
}
