/*
 * Lets the super-admin store the key of an outside service. The checks run from who asks, through
 * the name, to the value, and the first that fails ends the call with a `Failure` before anything
 * is written.
 */
import { hurry } from '../providers/delivery'
import { faultOf } from '../providers/keys'
import { isSecretName, keepSecret } from '../providers/secrets'
import { Failure, personOf, type ServerFunction } from './function'

const LONGEST = 5000

/** Keeps the key of a service outside. It is never shown again: the trail names which one was set, and by whom. */
export const adminSetSecret: ServerFunction = async (call) => {
  const { name, value } = call.body
  const { id, superAdmin } = await personOf(call)
  if (!superAdmin) throw new Failure('Only the super-admin can set the keys of services.')
  if (!isSecretName(name)) throw new Failure('There is no service with this key.')
  if (typeof value !== 'string' || !value.trim()) throw new Failure('Enter a value.')
  if (value.length > LONGEST) throw new Failure('This is too long for a key. Paste the key alone.')
  const fault = faultOf(name, value.trim())
  if (fault) throw new Failure(fault)
  // The key and its line in the trail are saved together or not at all.
  await call.context.database.transaction(async (connection) => {
    await keepSecret(connection, call.context, name, value)
    // Name and role are copied from the profile as they are now; an empty `full_name` gives way to
    // the email address.
    await connection.query(
      `insert into admin_audit (actor, actor_name, actor_role, action, module, target_type, target_id, target_label)
       select id, coalesce(nullif(full_name, ''), email), role, 'secret_set', 'integrations', 'secret', $2, $2
       from private.profiles where id = $1`,
      [id, name],
    )
    await hurry(connection)
  })
  return { ok: true }
}
