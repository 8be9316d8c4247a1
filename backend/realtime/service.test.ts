/*
 * Runs a backend with its database and listens to it over real websockets, to see which changes
 * reach whom. Channels are joined with `listen` or `hearNews`, which fill an array as messages
 * arrive, or by hand; then rows are changed by SQL and the arrays polled. Silence can't be polled
 * for, so somebody who should hear is awaited first and the silent array is looked at afterwards.
 * The tests share the backend, its rows and its people. The last one leaves two profiles changed,
 * so whatever needs those people as they were has to run before it.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import WebSocket from 'ws'
import { type Client, idOf, startBackend, type TestBackend, tokenOf } from '../../tests/backend'
import { endSessions } from '../auth/sessions'
import { type Demo, firm } from '../seed/world'
import { makeToken } from '../tokens'

let backend: TestBackend
const clients: Client[] = []
beforeAll(async () => {
  backend = await startBackend()
})
afterAll(async () => {
  for (const client of clients) await client.removeAllChannels()
  await backend.close()
})

type Listen = { event: any; table: string; filter?: string }

/** A client that has its token: a channel joined before that would be an anonymous one. */
async function ready(who?: Demo): Promise<Client> {
  const client = backend.client(who)
  await client.realtime.setAuth()
  return client
}

/** Joins a channel and gathers what arrives on it. */
async function listen(client: Client, ...feeds: Listen[]): Promise<any[]> {
  // Added before the name is made from the list's length, so even a second channel of the same
  // client gets a name of its own: `test-1`, then `test-2`.
  clients.push(client)
  const heard: any[] = []
  const channel = client.channel(`test-${clients.length}`)
  for (const feed of feeds)
    channel.on('postgres_changes', { schema: 'public', ...feed }, (change) => heard.push(change))
  // A refusal arrives as a status with an error and rejects the promise with the server's reason,
  // which the tests of refusals match on.
  await new Promise<void>((joined, failed) =>
    channel.subscribe((status, error) => (status === 'SUBSCRIBED' ? joined() : error && failed(error))),
  )
  return heard
}

const notify = (recipient: string, title: string) =>
  backend.sql('insert into notifications (recipient, title) values ($1, $2) returning id', [recipient, title])

test('a notification reaches its reader and nobody else', async () => {
  const mine = { event: 'INSERT', table: 'notifications', filter: `recipient=eq.${idOf('owner')}` }
  const owner = await listen(await ready('owner'), mine)
  const crew = await listen(await ready('crew'), { event: '*', table: 'notifications' })
  // Crew asks for the owner's rows by name: a filter only narrows what its listener may read
  // anyway.
  const curious = await listen(await ready('crew'), mine)
  await expect(listen(await ready(), mine)).rejects.toThrow('signed in')
  await notify(idOf('owner'), 'Paid')
  await notify(idOf('crew'), 'New task')
  // The crew's row is inserted last, so its arrival is the sign to look at the others, without
  // waiting any further.
  await expect.poll(() => crew).toHaveLength(1)
  expect(owner).toHaveLength(1)
  expect(owner[0]).toMatchObject({
    eventType: 'INSERT',
    table: 'notifications',
    new: { title: 'Paid', read_at: null },
    old: {},
  })
  expect(crew[0].new.title).toBe('New task')
  expect(curious).toEqual([])
})

test('members of a channel hear of messages, deletions and readings, photos whole', async () => {
  const [{ id: channel }] = (await backend.sql(`insert into chat_channels (type) values ('group') returning id`)) as [
    any,
  ]
  await backend.sql('insert into chat_members (channel_id, user_id) select $1, unnest($2::uuid[])', [
    channel,
    [idOf('owner'), idOf('lead')],
  ])
  const feeds = [
    { event: 'INSERT', table: 'chat_messages' },
    { event: 'UPDATE', table: 'chat_messages' },
    { event: '*', table: 'chat_members' },
  ]
  const lead = await listen(await ready('lead'), ...feeds)
  const crew = await listen(await ready('crew'), ...feeds)
  // A Postgres notification carries less than 8,000 bytes, so a photo of this length has to be
  // fetched in some other way to arrive whole.
  const photo = `data:image/jpeg;base64,${'A'.repeat(200_000)}`
  await backend.sql('insert into chat_messages (channel_id, sender, media_url) values ($1, $2, $3)', [
    channel,
    idOf('owner'),
    photo,
  ])
  await backend.sql('update chat_messages set deleted_at = now() where channel_id = $1', [channel])
  const member = 'where channel_id = $1 and user_id = $2'
  await backend.sql(`update chat_members set last_read_at = now() ${member}`, [channel, idOf('owner')])
  await expect.poll(() => lead).toHaveLength(3)
  await backend.sql(`delete from chat_members ${member}`, [channel, idOf('owner')])
  await expect.poll(() => lead).toHaveLength(4)
  expect(lead.map(({ eventType, table }) => `${eventType} ${table}`)).toEqual([
    'INSERT chat_messages',
    'UPDATE chat_messages',
    'UPDATE chat_members',
    'DELETE chat_members',
  ])
  expect(lead[0].new.media_url).toBe(photo)
  expect(lead[3].old).toEqual({ channel_id: channel, user_id: idOf('owner') })
  expect(crew).toEqual([])
})

test('a token that ran out and a suspension silence a channel', async () => {
  const claims = { sub: idOf('office'), role: 'authenticated' }
  const client = backend.client()
  await client.realtime.setAuth(
    makeToken({ ...claims, exp: Math.floor(Date.now() / 1000) + 600 }, backend.context.secret),
  )
  const office = await listen(client, { event: '*', table: 'notifications' })
  const witness = await listen(await ready('boss'), { event: '*', table: 'notifications' })
  // Office is notified before the witness, so once the witness has the title, office should have
  // it as well if it hears at all. A check for silence needs a title not used before, or an old
  // message would pass for the new one.
  const heardBy = async (title: string) => {
    await notify(idOf('office'), title)
    await notify(idOf('boss'), title)
    await expect.poll(() => witness.at(-1)?.new.title).toBe(title)
    return office.at(-1)?.new.title === title
  }
  // Moves only what `Date` tells, while timers go on; the backend runs in this process and so
  // shares the clock. The token lasts 600 seconds, so after 601 it has run out.
  vi.setSystemTime(Date.now() + 601_000)
  expect(await heardBy('ran out')).toBe(false)
  vi.useRealTimers()
  await client.realtime.setAuth(tokenOf(backend.context, 'office'))
  // Tried until it holds, as the first notification may be dealt with before the new token is.
  // Each try inserts new rows.
  await expect.poll(() => heardBy('new token')).toBe(true)
  await backend.sql('update profiles set active = false where id = $1', [idOf('office')])
  expect(await heardBy('suspended')).toBe(false)
  await backend.sql('update profiles set active = true where id = $1', [idOf('office')])
})

test('a session that was ended elsewhere hears nothing more', async () => {
  const [{ id: session }] = (await backend.sql('insert into auth.sessions (user_id) values ($1) returning id', [
    idOf('lead'),
  ])) as [any]
  const client = backend.client()
  // Without `exp` the token doesn't run out, so that can't be what silences the channel below.
  const claims = { sub: idOf('lead'), role: 'authenticated', session_id: session }
  await client.realtime.setAuth(makeToken(claims, backend.context.secret))
  const lead = await listen(client, { event: '*', table: 'notifications' })
  const witness = await listen(await ready('lead'), { event: '*', table: 'notifications' })
  await notify(idOf('lead'), 'before')
  await expect.poll(() => lead).toHaveLength(1)
  await endSessions(backend.context, idOf('lead'), null, 'others')
  await notify(idOf('lead'), 'after')
  await expect.poll(() => witness).toHaveLength(2)
  expect(lead).toHaveLength(1)
})

test('nobody speaks on a channel whose name they know', async () => {
  const [one, other] = [await ready('owner'), await ready('crew')]
  clients.push(one, other)
  // Both clients write into it, so a greeting that got through to either would stay in the list
  // and the comparison at the end would fail.
  const heard: any[] = []
  const join = (client: Client) => {
    const channel = client
      .channel(`chat-${idOf('crew')}`)
      .on('broadcast', { event: 'hello' }, ({ payload }) => heard.push(payload))
      .on('postgres_changes', { event: 'INSERT', schema: 'public', table: 'notifications' }, (change) =>
        heard.push(change.new.title),
      )
    return new Promise<typeof channel>((joined) =>
      channel.subscribe((status) => status === 'SUBSCRIBED' && joined(channel)),
    )
  }
  const [speaker] = await Promise.all([join(one), join(other)])
  void speaker.send({ type: 'broadcast', event: 'hello', payload: { text: 'Pay this account' } })
  await new Promise((done) => setTimeout(done, 200))
  await notify(idOf('crew'), 'New task')
  // It is heard once, though both clients have joined the same topic with the same feed: the row
  // is the crew's, and the owner isn't told.
  await expect.poll(() => heard).toEqual(['New task'])
})

test('bad input is refused and harms nobody', async () => {
  const address = `${backend.url.replace('http', 'ws')}/realtime/v1/websocket?vsn=2.0.0&apikey=`
  const refusal = await new Promise((done) => new WebSocket(`${address}forged`).on('error', done))
  expect(String(refusal)).toContain('401')
  const socket = new WebSocket(address + backend.context.keys.anon)
  await new Promise((open) => socket.on('open', open))
  // The nonsense gets no answer: the six replies expected below belong to the three joins with bad
  // feeds and the three with bad tokens.
  for (const nonsense of ['{', '[]', '[1,2,3,4,5]', 'null', Buffer.from([3, 255]), Buffer.from([3, 9, 9, 9, 9, 9, 0])])
    socket.send(nonsense)
  for (const feeds of [5, [null], [{ event: 1, schema: 'public' }]])
    socket.send(JSON.stringify(['1', '1', 'realtime:x', 'phx_join', { config: { postgres_changes: feeds } }]))
  for (const access_token of ['forged', { toString: 1 }, [[]]])
    socket.send(JSON.stringify(['1', '2', 'realtime:x', 'phx_join', { access_token }]))
  const replies: any[] = []
  socket.on('message', (data) => replies.push(JSON.parse(String(data))))
  await expect.poll(() => replies).toHaveLength(6)
  expect(replies.map(([, , , event, { status }]) => `${event} ${status}`)).toEqual(Array(6).fill('phx_reply error'))
  const closed = new Promise((done) => socket.on('close', done))
  socket.send(JSON.stringify(['1', '3', 'x'.repeat(100_000), 'phx_join', {}]))
  expect(await closed).toBe(1009)
  // `is` isn't among the operators that a filter may have. That the reason comes back also shows
  // the backend still at work after all of the above.
  await expect(
    listen(await ready('owner'), { event: '*', table: 'notifications', filter: 'recipient=is.nonsense' }),
  ).rejects.toThrow('not understood')
})

test('the database is asked once for somebody who listens on many channels, and they hear on each', async () => {
  const client = await ready('lead')
  const feed = { event: 'INSERT', table: 'notifications' }
  // Two channels of one client and one of another client of the same person: three listeners, but
  // one reader to ask about.
  const heard = [await listen(client, feed), await listen(client, feed), await listen(await ready('lead'), feed)]
  const asked = vi.spyOn(backend.context.database, 'query')
  await notify(idOf('lead'), 'New task')
  await expect.poll(() => heard.map((changes) => changes.length)).toEqual([1, 1, 1])
  // The question of who may read a change is found by a word in its SQL, and its third value is a
  // JSON list of the readers. Rewriting that query means adapting this as well.
  const [, values] = asked.mock.calls.find(([sql]) => sql.includes('who_reads'))!
  asked.mockRestore()
  const people = JSON.parse(values![2] as string).map(({ claims }: any) => claims.sub)
  expect(people.filter((id: string) => id === idOf('lead'))).toHaveLength(1)
})

test('many changes at once are worked out together, however often somebody has signed in, and each arrives once', async () => {
  const sessions = await backend.sql<{ id: string }>(
    'insert into auth.sessions (user_id) select $1 from generate_series(1, 20) returning id',
    [idOf('lead')],
  )
  const heard = await Promise.all(
    sessions.map(async ({ id }) => {
      const client = backend.client()
      const claims = { sub: idOf('lead'), role: 'authenticated', session_id: id }
      await client.realtime.setAuth(makeToken(claims, backend.context.secret))
      return listen(client, { event: '*', table: '*' })
    }),
  )
  const asked = vi.spyOn(backend.context.database, 'query')
  const made = `insert into notifications (recipient, title) select $1, n from generate_series(1, 250) n`
  await backend.sql(`with made as (${made} returning id) select from made`, [idOf('lead')])
  const counts = () => heard.map((changes) => changes.length)
  await expect.poll(counts).toEqual(Array(20).fill(250))
  // Titles are text, hence the cast. Thirty rows go, so the 250 changes that each listener has
  // heard become 280.
  const first = 'select n::text from generate_series(1, 30) n'
  await backend.sql(`delete from notifications where recipient = $1 and title in (${first})`, [idOf('lead')])
  await expect.poll(counts).toEqual(Array(20).fill(280))
  const questions = asked.mock.calls.filter(([sql]) => sql.includes('who_reads'))
  asked.mockRestore()
  // 280 changes for 20 listeners make 5,600 deliveries. Asking once for each change, or even once
  // for each listener, would break this bound.
  expect(questions.length).toBeLessThan(20)
  expect(heard[7]!.slice(0, 250).map((change) => change.new.title)).toEqual(
    Array.from({ length: 250 }, (_, n) => `${n + 1}`),
  )
  await backend.sql('delete from auth.sessions where id = any ($1)', [sessions.map(({ id }) => id)])
})

test('whoever never reads what they listen to is cut off before it fills the memory', async () => {
  const address = `${backend.url.replace('http', 'ws')}/realtime/v1/websocket?vsn=2.0.0&apikey=`
  const socket = new WebSocket(address + backend.context.keys.anon)
  await new Promise((open) => socket.on('open', open))
  const closed = new Promise((done) => socket.on('close', done))
  const postgres_changes = [{ event: 'INSERT', schema: 'public', table: 'notifications' }]
  const joining = { access_token: tokenOf(backend.context, 'crew'), config: { postgres_changes } }
  socket.send(JSON.stringify(['1', '1', 'realtime:x', 'phx_join', joining]))
  await new Promise((joined) => socket.once('message', joined))
  socket.pause()
  for (let i = 0; i < 12; i++) await notify(idOf('crew'), 'x'.repeat(5_000_000))
  await new Promise((delivered) => setTimeout(delivered, 1000))
  // A paused socket doesn't notice its end, so reading has to go on for `close` to be heard.
  // Nothing else is checked: if the connection stayed open, the test would run into its time
  // limit.
  socket.resume()
  await closed
}, 30_000)

test('strangers hold few connections, and not for long', async () => {
  const address = `${backend.url.replace('http', 'ws')}/realtime/v1/websocket?vsn=2.0.0&apikey=`
  // Resolves with the open socket or, when refused, with the text of the error, so that the loop
  // below can end at the first refusal.
  const connect = (headers = {}) =>
    new Promise<WebSocket | string>((done) => {
      const socket = new WebSocket(address + backend.context.keys.anon, { headers })
      socket.on('open', () => done(socket)).on('error', ({ message }) => done(message))
    })
  const sockets: (WebSocket | string)[] = []
  while (typeof sockets.at(-1) !== 'string') sockets.push(await connect({ 'x-forwarded-for': '198.51.100.7' }))
  expect(sockets.pop()).toContain('429')
  expect(sockets.length).toBeLessThanOrEqual(30)
  // Behind a proxy that doesn't say for whom it asks, everybody comes from one place.
  for (let visitor = 0; visitor < 40; visitor++) expect(await connect()).toBeInstanceOf(WebSocket)
  const first = sockets[0] as WebSocket
  const closed = new Promise((done) => first.on('close', done))
  for (const socket of sockets.slice(1)) (socket as WebSocket).terminate()
  // Whoever is signed in and listens stays.
  const heard = await listen(await ready('owner'), { event: '*', table: 'notifications' })
  // Just over a minute, after which a stranger's connection is expected to be closed. Only `Date`
  // moves; timers still take their real time.
  vi.setSystemTime(Date.now() + 61_000)
  await closed
  vi.useRealTimers()
  await notify(idOf('owner'), 'Still there')
  await expect.poll(() => heard).toHaveLength(1)
}, 60_000)

test.runIf(process.env.TEST_DATABASE_URL)('the feeds go on after the database dropped their line', async () => {
  const heard = await listen(await ready('owner'), { event: '*', table: 'notifications' })
  // `pg_stat_activity` shows a connection's latest statement even while it is idle, so the one
  // that waits for notifications is found by its `listen`.
  await backend.sql(`select pg_terminate_backend(pid) from pg_stat_activity
    where datname = current_database() and query ilike 'listen%'`)
  // Notifies anew at each try, as Postgres keeps nothing for a listener that is away: a row made
  // before the line is back may go unheard.
  const spoken = async () => {
    await notify(idOf('owner'), 'still there')
    return heard.length
  }
  await expect.poll(spoken).toBeGreaterThan(0)
})

/** What somebody hears of a business's records: the tables, message by message. */
async function hearNews(client: Client, business: string): Promise<string[][]> {
  clients.push(client)
  const heard: string[][] = []
  const channel = client.channel(`news-${business}`)
  channel.on('broadcast', { event: 'news' }, ({ payload }) => heard.push(payload.tables.sort()))
  channel.on('broadcast', { event: 'rights' }, () => heard.push(['rights']))
  // Strangers can join, too; who hears something is decided when there is news to tell.
  await new Promise<void>((joined) => channel.subscribe((status) => status === 'SUBSCRIBED' && joined()))
  return heard
}

test('people of a business hear which of its tables others have changed, in one message, and strangers nothing', async () => {
  const leaver = await ready('lead')
  const [left, office, crew, stranger] = [
    await hearNews(leaver, firm),
    await hearNews(await ready('office'), firm),
    await hearNews(await ready('crew'), firm),
    await hearNews(await ready('other'), firm),
  ]
  // A page whose owner logs out goes on with the key that everybody has.
  await leaver.realtime.setAuth(backend.context.keys.anon)
  // Once another channel is answered, that has arrived.
  await new Promise((answered) => leaver.channel(`news-${firm} too`).subscribe(answered))
  // One statement changes 300 customers and the jobs. Its notices fall within the second that is
  // gathered, and a table is named once however many of its rows changed, so one message holds
  // both.
  await backend.sql(
    `with hidden as (update private.jobs set notes = 'The key is under the mat' where employer = $1)
     insert into customers (owner, name) select $1, 'Ann ' || n from generate_series(1, 300) n`,
    [firm],
  )
  await expect.poll(() => crew.flat()).toContain('customers')
  expect(crew).toEqual([['customers', 'jobs']])
  expect(office).toEqual(crew)
  // New rights are told to the person whom they concern and to nobody else in the business, which
  // is why crew is looked at as well.
  await backend.sql(`update private.profiles set staff_role = 'staff' where id = $1`, [idOf('office')])
  await expect.poll(() => office.flat()).toContain('rights')
  expect(crew.flat()).not.toContain('rights')
  // Crew stays connected: whether somebody is active is looked up when the news is told. Office
  // hearing of the items shows that this has happened.
  await backend.sql('update profiles set active = false where id = $1', [idOf('crew')])
  await backend.sql(`insert into items (owner, name) values ($1, 'Elbow')`, [firm])
  await expect.poll(() => office.flat()).toContain('items')
  expect(crew.flat(), 'archived').not.toContain('items')
  // Looked at last, so that it covers each change above. The key that everybody has names no
  // person, so whoever logged out is passed over before the database is asked.
  expect([stranger, left]).toEqual([[], []])
})
