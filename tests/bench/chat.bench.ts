/*
 * Times how long one chat message takes to reach 200 subscribed people, against one. It makes a
 * sender and the listeners in the database, a channel for two of them and one for them all, and
 * then connects every listener before anything is timed. The listeners share one callback, which
 * `reach` replaces for each message in order to count the arrivals.
 */
import { createClient } from '@supabase/supabase-js'
import WebSocket from 'ws'
import { otherFirm } from '../../backend/seed/world'
import { makeToken } from '../../backend/tokens'
import type { Compare } from './main'
import { openStage, type Stage } from './stage'

const PEOPLE = 200
/** The backend lets one address hold few connections that haven't joined a channel yet. */
const AT_ONCE = 20

export default async function chat(compare: Compare): Promise<void> {
  const stage = await openStage()
  // The series starts at 0 and so yields 201 people: one sender and 200 listeners.
  const { rows: people } = await stage.context.database.query<{ id: string }>(
    `with crew as (
       insert into private.profiles (role, employer, full_name)
       select 'worker', $1, 'Worker ' || n from generate_series(0, $2) n returning id)
     select id from crew`,
    [otherFirm, PEOPLE],
  )
  const [sender, ...listeners] = people.map(({ id }) => id)
  const [pair, all] = [
    await makeChannel(stage, [sender!, listeners[0]!]),
    await makeChannel(
      stage,
      people.map(({ id }) => id),
    ),
  ]
  let heard = () => {}
  const clients = []
  for (let from = 0; from < PEOPLE; from += AT_ONCE) {
    const next = listeners.slice(from, from + AT_ONCE)
    // The arrow looks `heard` up at each event; passing `heard` itself would tie the listeners to
    // the empty first function.
    clients.push(...(await Promise.all(next.map((id) => listen(stage, id, () => heard())))))
  }
  const client = clientOf(stage, sender!)
  const reach = async (channel: string, count: number) => {
    // The counter is set before the message is sent, so no arrival is missed. With a count of 200,
    // the 200th call brings it to 0 and resolves.
    const reached = new Promise<void>((resolve) => {
      heard = () => --count || resolve()
    })
    await client.rpc('chat_send', { p_channel: channel, p_body: 'The inspector is here' })
    await reached
  }
  await compare(`a message until ${PEOPLE} people have it, against one`, 5, {
    floor: () => reach(pair, 1),
    measured: () => reach(all, PEOPLE),
  })
  for (const one of clients) await one.removeAllChannels()
  await stage.close()
}

async function makeChannel({ context }: Stage, members: string[]): Promise<string> {
  // Returns a row for each member, all with the same channel id, so the first will do. An empty
  // `members` would return none.
  const { rows } = await context.database.query<{ id: string }>(
    `with made as (insert into chat_channels (type, employer, name) values ('group', $1, 'Crew') returning id)
     insert into chat_members (channel_id, user_id) select id, unnest($2::uuid[]) from made returning channel_id as id`,
    [otherFirm, members],
  )
  return rows[0]!.id
}

function clientOf({ url, context }: Stage, person: string) {
  const exp = Math.floor(Date.now() / 1000) + 3600
  const token = makeToken({ sub: person, role: 'authenticated', aud: 'authenticated', exp }, context.secret)
  return createClient(url, context.keys.anon, {
    accessToken: async () => token,
    realtime: { transport: WebSocket as any },
  })
}

async function listen(stage: Stage, person: string, heard: () => void) {
  const client = clientOf(stage, person)
  // Gets the token through `accessToken` before the channel is joined, so that the join is made as
  // this person.
  await client.realtime.setAuth()
  await new Promise<void>((joined, failed) =>
    client
      .channel(`chat-${person}`)
      .on('postgres_changes', { event: 'INSERT', schema: 'public', table: 'chat_messages' }, heard)
      .subscribe((status, error) => (status === 'SUBSCRIBED' ? joined() : error && failed(error))),
  )
  return client
}
