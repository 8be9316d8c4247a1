/*
 * Tells the super-admin for each entry of SECRETS whether a value is stored, as true or false, so
 * that no key itself reaches the page.
 */
import { readSecrets, SECRETS } from '../providers/secrets'
import { Failure, personOf, type ServerFunction } from './function'

/** Which keys of the services outside are set. */
export const integrationsStatus: ServerFunction = async (call) => {
  if (!(await personOf(call)).superAdmin) throw new Failure('Only the super-admin can see this.')
  const secrets = await readSecrets(call.context)
  const set = Object.entries(SECRETS).map(([key, name]) => [key, secrets[name] !== undefined])
  return { ok: true, integrations: Object.fromEntries(set) }
}
