/*
 * Checks that the caller owns a bookkeeping firm, counts the attempt against the firm's limits,
 * and then finds or makes the owner's account in one transaction. The invitation goes out after
 * that transaction, so a mail that fails doesn't undo the business. The same call can then be
 * repeated: it finds the link to the firm and invites the same account again.
 */
import { inviteLogin } from '../auth/admin'
import { createUser, userByEmail } from '../auth/users'
import { spend } from '../limits'
import { letterheadOf } from '../providers/letterhead'
import { isMailAddress } from '../providers/messages'
import { keepAllowance } from './allowance'
import { Failure, type ServerFunction, sentOrSaid } from './function'

/** Makes a business whose books the caller's firm keeps, and invites its owner. Sent again for the same business, it invites them once more. */
export const spawnClient: ServerFunction = async (call) => {
  const { caller, context, body } = call
  const business = String(body.business_name ?? '').trim()
  const email = String(body.owner_email ?? '')
    .trim()
    .toLowerCase()
  // An empty name becomes null, so that `coalesce` further down keeps the name already stored.
  const name = String(body.owner_name ?? '').trim() || null
  // Runs as the caller, so `wf.own_firm()` answers for that person. Where it gives null, no row
  // matches and the call is refused.
  const { rows } = await context.database.as(caller, (connection) =>
    connection.query<{ firm: string; name: string }>(
      `select p.id as firm, coalesce(nullif(my_agency_brand() ->> 'name', ''), nullif(business, ''), full_name, 'Your bookkeeper') as name
       from profiles p where id = wf.own_firm()`,
    ),
  )
  const [agent] = rows
  if (!agent) throw new Failure('This is for the owner of a bookkeeping firm.')
  if (!business || !email) throw new Failure('Business name and owner email are required.')
  if (!isMailAddress(email)) throw new Failure('That isn’t an email address.')
  // Counted by firm, so its people share the 50 in 86,400 seconds, which is one day. Input that is
  // refused above costs nothing, but an address that turns out to be taken does, which limits how
  // many can be tried.
  if (spend(context, [{ key: `clients of ${agent.firm}`, most: 50, seconds: 86_400 }]) > 0) {
    throw new Failure('You have added a lot of clients today. Add the next one tomorrow.')
  }
  await keepAllowance(call, 'emails', agent.firm)

  // User, profile, settings and link belong together: a failure halfway must not leave an account
  // that no firm is linked to.
  const owner = await context.database.transaction(async (connection) => {
    const known = await userByEmail(connection, email)
    if (known) {
      // The address stands in as the name where `wf.called` gives none, so a missing row can only
      // mean that this is no client of the firm.
      const linked = `select coalesce(wf.called(client_id), $3) as name from agency_relationships
        where bookkeeper_id = $1 and client_id = $2`
      const [client] = (await connection.query<{ name: string }>(linked, [agent.firm, known.id, email])).rows
      // Whoever has an account decides alone who sees its books. Nobody else learns what their business is called, either.
      if (!client) {
        throw new Failure(
          'Somebody has an account with this address already. Contact support to have their business linked to your firm.',
        )
      }
      const isThere = `${client.name} is your client already, with this address.`
      // Once the owner has confirmed the address, there is nothing left to invite them to.
      if (known.email_confirmed_at) throw new Failure(isThere)
      // Upper and lower case don't matter: "holt cleaning" invites the owner of "Holt Cleaning"
      // again. Another name may mean a second business, which must not quietly end as a repeated
      // invitation to the first.
      if (client.name.toLowerCase() !== business.toLowerCase()) {
        throw new Failure(`${isThere} To invite its owner again, enter that name.`)
      }
      await connection.query('update private.profiles set full_name = coalesce($2, full_name) where id = $1', [
        known.id,
        name,
      ])
      return known
    }
    const user = await createUser(connection, { email, data: { full_name: name, business }, invited: true })
    await connection.query(
      `insert into private.profiles (id, role, email, full_name, business, country)
       select $1, 'client', $2, $3, $4, coalesce(country, 'Canada') from private.profiles where id = $5`,
      [user.id, email, name, business, agent.firm],
    )
    // It begins as the firm's own books do, until its owner says otherwise.
    await connection.query(
      `insert into client_settings (client_id, business_name, country, province, currency, time_zone)
       select $1, $2, country, province, currency, time_zone from (select) one left join client_settings on client_id = $3`,
      [user.id, business, agent.firm],
    )
    // This is the row that `linked` looks for above, so it is what lets a later call invite the
    // owner again.
    await connection.query(
      `insert into agency_relationships (bookkeeper_id, client_id, onboarding_status) values ($1, $2, 'setup')`,
      [agent.firm, user.id],
    )
    return user
  })
  const { name: firm } = await letterheadOf(context, agent.firm, agent.name)
  const why = `${firm} has set up ${business} on Wrenfold for you, and keeps its books.`
  const { tried } = await inviteLogin(context, owner, { why })
  // Waits for the mail's outcome, so the caller learns whether the invitation went out.
  return sentOrSaid(await tried)
}
