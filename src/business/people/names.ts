import { people } from './people'

/** What somebody is called, when that can be read. */
export async function nameOf(person: string | null | undefined): Promise<string | undefined> {
  return (await namesOf([person])).get(person ?? '')
}

/** The same for many people, by their ids. Whoever has no name yet goes by their address; who can't be read is missing. */
export async function namesOf(ids: (string | null | undefined)[]): Promise<Map<string, string>> {
  const found = await people.byId(ids, ['full_name', 'business', 'email']).catch(() => [])
  const named = found.map(({ id, full_name, business, email }) => [id, full_name || business || email] as const)
  // Crew leads read no addresses.
  return new Map(named.filter((one): one is [string, string] => Boolean(one[1])))
}

/** What a business calls itself. Empty when that can't be read. */
export function businessName(business: string | null | undefined): Promise<string> {
  return readBusinessName(business).catch(() => '')
}

/** The same for whoever must know that it couldn't be read. */
export async function readBusinessName(business: string | null | undefined): Promise<string> {
  const [found] = await people.byId([business], ['full_name', 'business'])
  return found?.business || found?.full_name || ''
}
