import type { Server } from 'node:http'
import { setImmediate as pause } from 'node:timers/promises'
import { type WebSocket, WebSocketServer } from 'ws'
import { isOver } from '../auth/sessions'
import type { Context } from '../context'
import type { Caller } from '../database'
import { mostFor } from '../limits'
import { asEssential } from '../room'
import { placeOf } from '../sender'
import { callerOf } from '../tokens'
import { type Change, type Channel, expired, feedsOf, openChannel } from './channel'
import { type Frame, readFrame, writeChange, writeFrame } from './frames'
import { tellNews } from './news'

const PATH = '/realtime/v1/websocket'
/** Of a connection, and of a person on all devices: a page has two or three. */
const MOST_CHANNELS = 100
/** Changes that are worked out at once, and the length of their rows. */
const MOST_TOGETHER = 100
const MOST_SIZE = 4 * 1024 * 1024
/** Bytes of a message: a token, and what to listen to. Each channel is remembered by what its client called it. */
const LONGEST_MESSAGE = 64 * 1024
/** Clients send a heartbeat every 25 seconds, hidden pages at least once a minute. */
const SILENCE = 150_000
/** Pages join a channel as soon as they are connected. Whoever isn't signed in can't: such connections are few and short. */
const IDLE = 60_000
const MOST_IDLE = 30
/** Bytes that wait for a client which doesn't read them. It connects anew and reads what it missed. */
const MOST_UNREAD = 32 * 1024 * 1024

export interface Connection {
  socket: WebSocket
  /** The key of the connection: whom a channel speaks for when it brings no token of its own. */
  key: string
  /** The network address that it comes from. */
  place: string
  channels: Map<string, Channel>
  opened: number
  heard: number
}

/** Opens the live feeds beside the HTTP services; answers how to close them. */
export async function feeds(server: Server, context: Context): Promise<() => Promise<void>> {
  const { database, secret } = context
  const connections = new Set<Connection>()
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE })

  server.on('upgrade', (request, socket, head) => {
    socket.on('error', () => socket.destroy())
    const [path, search] = (request.url ?? '').split('?')
    const key = new URLSearchParams(search).get('apikey') ?? ''
    if (path !== PATH || !callerOf(key, secret)) {
      socket.end(`HTTP/1.1 ${path === PATH ? '401 Unauthorized' : '404 Not Found'}\r\nconnection: close\r\n\r\n`)
      return
    }
    const place = placeOf(request, context.settings)
    const idle = [...connections].filter((other) => other.place === place.address && isIdle(other))
    if (idle.length >= mostFor(place, MOST_IDLE)) {
      socket.end('HTTP/1.1 429 Too Many Requests\r\nconnection: close\r\n\r\n')
      return
    }
    sockets.handleUpgrade(request, socket, head, (opened) => welcome(opened, key, place.address))
  })

  function welcome(socket: WebSocket, key: string, place: string): void {
    const now = Date.now()
    const connection: Connection = { socket, key, place, channels: new Map(), opened: now, heard: now }
    connections.add(connection)
    socket.on('close', () => connections.delete(connection))
    socket.on('error', () => socket.terminate())
    socket.on('message', (data: Buffer, binary) => {
      connection.heard = Date.now()
      const frame = binary ? null : readFrame(data.toString('utf8'))
      try {
        if (frame) answer(connection, frame)
      } catch (error) {
        // Thrown here it would end the whole process.
        console.error(error)
        socket.terminate()
      }
    })
  }

  function answer(connection: Connection, frame: Frame): void {
    const { channels } = connection
    const { topic, payload } = frame
    if (frame.event === 'phx_join') {
      join(connection, frame)
      return
    }
    // A token that doesn't hold silences the channel until a good one comes.
    if (frame.event === 'access_token') {
      const channel = channels.get(topic)
      if (channel) channel.caller = callerOf(payload.access_token, secret)
      return
    }
    if (frame.event === 'phx_leave') channels.delete(topic)
    reply(connection, frame, 'ok', {})
    if (frame.event === 'phx_leave') send(connection, { ...frame, event: 'phx_close', payload: {} })
  }

  function join(connection: Connection, frame: Frame): void {
    const { config, access_token } = frame.payload
    const caller = callerOf(access_token ?? connection.key, secret)
    const others = [...connections].flatMap(({ channels }) => [...channels.values()])
    const own = others.filter((other) => caller && other.caller?.claims.sub === caller.claims.sub)
    const channel =
      Math.max(connection.channels.size, own.length) < MOST_CHANNELS
        ? openChannel(frame.topic, frame.joining, config, caller)
        : 'You have Wrenfold open in too many places. Close some of them, then reload the page.'
    if (typeof channel === 'string') {
      reply(connection, frame, 'error', { reason: channel })
      return
    }
    connection.channels.set(frame.topic, channel)
    reply(connection, frame, 'ok', { postgres_changes: channel.feeds })
    if (!channel.feeds.length) return
    const payload = {
      extension: 'postgres_changes',
      status: 'ok',
      message: 'Subscribed to PostgreSQL',
      channel: topicOf(frame),
    }
    send(connection, { ...frame, reference: null, event: 'system', payload })
  }

  /** Changes go to those who listen for them and may read their rows. */
  async function deliver(changes: Change[]): Promise<void> {
    const interested = changes.map((change) =>
      [...connections].flatMap((connection) =>
        [...connection.channels.values()]
          .map((channel) => ({ connection, channel, caller: channel.caller!, ids: feedsOf(channel, change) }))
          .filter(({ caller, ids }) => ids.length && caller && !expired(caller)),
      ),
    )
    // Somebody may listen on many devices: the database is asked once for each person.
    const signIns = new Map(interested.flat().map(({ caller }) => [signInOf(caller), caller]))
    const over = await Promise.all([...signIns.values()].map((caller) => isOver(context, caller)))
    const open = new Map([...signIns].filter((_one, at) => !over[at]))
    const people = [...new Map([...open.values()].map((caller) => [personOf(caller), caller]))]
    if (!people.length) return
    const gone = changes[0]!.type === 'DELETE'
    const { rows } = await database.query<{ current: object | null; readers: number[] }>(
      'select * from local.who_reads($1, $2, $3) order by place',
      [
        changes[0]!.table,
        JSON.stringify(changes.map(({ key, row }) => ({ key, gone: gone ? (row ?? null) : null }))),
        JSON.stringify(people.map(([, { role, claims }], id) => ({ id, role, claims }))),
      ],
    )
    for (const [place, change] of changes.entries()) {
      const { current, readers } = rows[place]!
      const data = JSON.stringify({
        schema: 'public',
        table: change.table,
        type: change.type,
        commit_timestamp: change.at,
        // Values come as JSON already: with no types named, the client leaves them as they are.
        columns: [],
        ...(gone ? {} : { record: current }),
        ...(change.type === 'INSERT' ? {} : { old_record: change.key }),
        errors: null,
      })
      const reading = new Set(readers.map((id) => people[id]![0]))
      for (const { connection, channel, caller, ids } of interested[place]!) {
        if (!reading.has(personOf(caller)) || !open.has(signInOf(caller))) continue
        sendText(connection, writeChange(channel, ids, data))
      }
      // Whoever waits for something else gets a turn.
      await pause()
    }
  }

  const heard: Change[] = []

  /** The next changes of one table, as many as can be worked out together. */
  function takeNext(): Change[] {
    const [first] = heard
    let size = 0
    const end = heard.findIndex((change, at) => {
      size += change.size
      const isAlike = change.table === first!.table && (change.type === 'DELETE') === (first!.type === 'DELETE')
      return at > 0 && (!isAlike || at === MOST_TOGETHER || size > MOST_SIZE)
    })
    return heard.splice(0, end < 0 ? heard.length : end)
  }

  // One after the other, so that nobody hears of an answer before the question.
  let last = Promise.resolve()
  await asEssential(() => database.query('select local.follow_publication()'))
  const stopListening = await database.listen('changes', (notice) => {
    heard.push(JSON.parse(notice))
    last = last.then(() => (heard.length ? deliver(takeNext()) : undefined)).catch((error) => console.error(error))
  })
  const stopNews = await tellNews(context, connections, (connection, topic, event, payload) => {
    const { joining } = connection.channels.get(topic)!
    send(connection, {
      joining,
      reference: null,
      topic,
      event: 'broadcast',
      payload: { type: 'broadcast', event, payload },
    })
  })
  const sweep = setInterval(() => {
    for (const connection of connections) {
      const { socket, heard, opened } = connection
      if (Date.now() - heard > SILENCE || (isIdle(connection) && Date.now() - opened > IDLE)) socket.terminate()
    }
  }, 30_000)

  return async () => {
    clearInterval(sweep)
    await Promise.all([stopListening(), stopNews()])
    await last
    for (const { socket } of connections) socket.terminate()
    sockets.close()
  }
}

function isIdle({ channels }: Connection): boolean {
  return channels.size === 0
}

/** What tells one sign-in from another; each renewal of it has a token of its own. */
function signInOf({ role, claims }: Caller): string {
  return [role, claims.sub, claims.session_id].join()
}

/** Whoever signs in as somebody may read the same. */
function personOf({ role, claims }: Caller): string {
  return [role, claims.sub, claims.email].join()
}

function send(connection: Connection, frame: Frame): void {
  sendText(connection, writeFrame(frame))
}

function sendText({ socket }: Connection, text: string): void {
  if (socket.readyState !== socket.OPEN) return
  if (socket.bufferedAmount > MOST_UNREAD) socket.terminate()
  else socket.send(text)
}

function reply(connection: Connection, frame: Frame, status: 'ok' | 'error', response: object): void {
  send(connection, { ...frame, event: 'phx_reply', payload: { status, response } })
}

const topicOf = ({ topic }: Frame) => topic.replace(/^realtime:/, '')
