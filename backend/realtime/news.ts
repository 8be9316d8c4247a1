import type { Context } from '../context'
import { expired } from './channel'
import type { Connection } from './service'

/** What happens within that time is told in one message. */
const GATHERED = 1000

/**
 * Tells a business's people that some of its records have changed: in which tables, and nothing of what they say. They listen
 * on a channel that is called after it. Whoever has other rights now is told so on the same.
 */
export async function tellNews(
  { database }: Context,
  connections: Set<Connection>,
  tell: (connection: Connection, topic: string, event: string, payload: object) => void,
): Promise<() => Promise<void>> {
  const news = new Map<string, { tables: Set<string>; judged: Set<string> }>()
  let coming: ReturnType<typeof setTimeout> | undefined

  async function tellAll(): Promise<void> {
    coming = undefined
    const told = [...news]
    news.clear()
    const listening = told.flatMap(([business, { tables, judged }]) => {
      const topic = `realtime:news-${business}`
      return [...connections].flatMap((connection) => {
        const caller = connection.channels.get(topic)?.caller
        // Asked about somebody who has logged out the database answers about nobody.
        const person = caller?.claims.sub && !expired(caller) ? String(caller.claims.sub) : ''
        return person ? [{ connection, topic, person, business, tables, judged }] : []
      })
    })
    if (!listening.length) return
    const { rows } = await database.query<{ hears: boolean }>(
      `select wf.known_to(person, business) and (select active is not false from private.profiles where id = person) as hears
       from unnest($1::uuid[], $2::uuid[]) with ordinality asked (person, business, place) order by place`,
      [listening.map(({ person }) => person), listening.map(({ business }) => business)],
    )
    for (const [place, { connection, topic, person, tables, judged }] of listening.entries()) {
      if (judged.has(person)) tell(connection, topic, 'rights', {})
      if (rows[place]!.hears && tables.size) tell(connection, topic, 'news', { tables: [...tables] })
    }
  }

  const stopListening = await database.listen('news', (notice) => {
    const [business, table, person] = notice.split(' ') as [string, string, string?]
    if (!news.has(business)) news.set(business, { tables: new Set(), judged: new Set() })
    const { tables, judged } = news.get(business)!
    if (person) judged.add(person)
    else tables.add(table)
    coming ??= setTimeout(() => tellAll().catch(console.error), GATHERED)
  })
  return async () => {
    clearTimeout(coming)
    await stopListening()
  }
}
