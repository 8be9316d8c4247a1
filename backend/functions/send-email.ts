/*
 * Checks a mail that a signed-in person wrote, counts it against two limits and hands it to
 * sendMail. The checks come before the counting, so a mail without a subject uses up nothing.
 * Replies go to the address asked for, if mayReplyTo allows it, or else to the one of the
 * business.
 */
import { spend } from '../limits'
import { isMailAddress, sendMail } from '../providers/messages'
import { withLastingPhotos } from '../storage/service'
import { keepAllowance } from './allowance'
import { Failure, type FunctionCall, type Person, type ServerFunction, senderOf, sentOrSaid } from './function'

const LONGEST = 1_000_000

/** Sends one mail for a signed-in person, from the platform's own address. */
export const sendEmail: ServerFunction = async (call) => {
  const { to, subject, html, replyTo } = call.body
  const person = await senderOf(call)
  if (typeof to !== 'string' || !isMailAddress(to.trim())) throw new Failure('That isn’t an email address.')
  if (typeof subject !== 'string' || !subject.trim()) throw new Failure('The email has no subject.')
  if (typeof html !== 'string' || !html.trim()) throw new Failure('The email has no text.')
  // Counts characters as JavaScript does, not bytes: 1,000,000 pass, one more doesn't.
  if (html.length > LONGEST) throw new Failure('The email is too long. Send large files as a link.')
  // An empty replyTo skips this check and is treated below as if none had been given.
  if (replyTo && !(await mayReplyTo(call, person, String(replyTo).trim()))) {
    throw new Failure(
      'Replies can only go to your own or your private address, or to the contact email of your business.',
    )
  }
  // Operators are spared the allowance of the business, but not the hourly limit below, which is
  // kept for each person.
  if (!person.operator) await keepAllowance(call, 'emails', person.business)
  if (spend(call.context, [{ key: `emails of ${person.id}`, most: 300, seconds: 3600 }]) > 0) {
    throw new Failure('You have sent a lot of emails in the last hour. Wait a while, then send the rest.')
  }
  const answered = replyTo ? String(replyTo).trim() : await replyAddress(call, person.business)
  const { rows } = await call.context.database.as(call.caller, (connection) =>
    connection.query<{ language: string | null }>('select language_of($1) as language', [to.trim()]),
  )
  const { tried } = await sendMail(call.context, {
    to: to.trim(),
    // A line break would begin another header.
    subject: subject.replace(/\s+/g, ' ').trim(),
    text: withLastingPhotos(html, person.id, call.context.secret),
    replyTo: answered,
    business: person.business,
    language: rows[0]?.language,
    sender: person.id,
    again: call.body.again === true,
  })
  return sentOrSaid(await tried)
}

async function replyAddress({ context }: FunctionCall, business: string): Promise<string | null> {
  const { rows } = await context.database.query<{ address: string | null }>('select wf.reply_address($1) as address', [
    business,
  ])
  const address = rows[0]?.address
  // A missing or malformed address becomes null, so the mail still goes out.
  return address && isMailAddress(address) ? address : null
}

async function mayReplyTo({ caller, context }: FunctionCall, person: Person, address: string): Promise<boolean> {
  if (!isMailAddress(address)) return false
  // The queries select no columns, since only the number of rows matters. The person's own address
  // counts only once it is confirmed; the contact email may be that of any of their businesses.
  const known = await context.database.query(
    `select from client_settings where client_id = any ($1) and lower(trim(contact_email)) = lower($2)
     union all select from auth.users where id = $3 and lower(email) = lower($2) and email_confirmed_at is not null`,
    [person.businesses, address, person.id],
  )
  if (known.count > 0) return true
  const { rows } = await context.database.as(caller, (connection) =>
    connection.query<{ alias: string | null }>('select my_alias() as alias'),
  )
  // Without an alias the left side is undefined, which equals no address, so the answer is false.
  return rows[0]?.alias?.toLowerCase() === address.toLowerCase()
}
