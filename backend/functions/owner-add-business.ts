import { randomUUID } from 'node:crypto'
import { spend } from '../limits'
import { Failure, personOf, type ServerFunction } from './function'

const PACKS = ['trade', 'gc', 'cleaning', 'landscaping', 'homecare', 'security']

/** Makes a further business of the caller, with the country and currency of the first one. */
export const ownerAddBusiness: ServerFunction = async (call) => {
  const name = typeof call.body.business_name === 'string' ? call.body.business_name.trim() : ''
  const pack = call.body.industry_pack
  const { id: owner } = await personOf(call)
  // Not `wf.may`: the request may name another of the owner's businesses.
  const own = await call.context.database.as(call.caller, (connection) =>
    connection.query(`select from wf.places() where business = $1 and 'own' = any (rights)`, [owner]),
  )
  if (own.count === 0) throw new Failure('Only business owners can add another business.')
  if (!name) throw new Failure('Enter a business name.')
  if (!PACKS.includes(String(pack))) throw new Failure('Choose a type of work.')
  // Each has room for files of its own.
  if (spend(call.context, [{ key: `businesses of ${owner}`, most: 5, seconds: 86_400 }]) > 0) {
    throw new Failure('You have added a lot of businesses today. Add the next one tomorrow.')
  }
  const client_id = call.body.id ?? randomUUID()
  await call.context.database.transaction(async (connection) => {
    // Sent again after its answer got lost, it is the same business, as it was entered last.
    const { count } = await connection.query(
      `insert into private.profiles as known (id, role, business) values ($1, 'client', $2)
       on conflict (id) do update set business = excluded.business
       where exists (select from owner_accounts where owner_user = $3 and client_id = known.id)`,
      [client_id, name, owner],
    )
    if (count === 0) throw new Failure('Could not create the business.')
    await connection.query(
      `insert into client_settings (client_id, business_name, industry_pack, country, currency)
       select $1, $2, $3, first.country, first.currency from profiles left join client_settings first on first.client_id = profiles.id
       where profiles.id = $4
       on conflict (client_id) do update set business_name = excluded.business_name, industry_pack = excluded.industry_pack`,
      [client_id, name, pack, owner],
    )
    await connection.query(
      'insert into owner_accounts (owner_user, client_id) values ($1, $2) on conflict do nothing',
      [owner, client_id],
    )
  })
  return { ok: true, client_id }
}
