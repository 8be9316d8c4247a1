import type { IncomingMessage, ServerResponse } from 'node:http'
import { finished, Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { pack, packable, packingFor } from './packing'
import { Turns } from './query/turns'

/** A refusal with a status and a body of its own; whatever else is thrown becomes a plain 500. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly body: {
      message: string
      code?: string
      details?: string | null
      hint?: string | null
      [key: string]: unknown
    },
  ) {
    super(body.message)
  }
}

export function json(body: unknown, status = 200, headers: Record<string, string> = {}): Response {
  return new Response(JSON.stringify(body), { status, headers: { 'content-type': 'application/json', ...headers } })
}

/** Bytes that one place may have in our memory of requests until they are answered, and one person of answers: some large files. */
const MOST_HELD = 200 * 1024 * 1024
const held = new Map<string, number>()
/** Where a request's body comes from, and how much of it is here. */
const bodies = new WeakMap<ReadableStream, { place: string; size: number }>()

function hold(place: string, bytes: number): number {
  const now = (held.get(place) ?? 0) + bytes
  if (now > 0) held.set(place, now)
  else held.delete(place)
  return now
}

/** The whole body, refused as soon as it grows past the limit. */
export async function readBody(
  request: Pick<Request, 'headers' | 'body'>,
  limit: number,
  refusal: Refusal['body'] = {
    code: '413',
    message: `The request is larger than ${limit} bytes`,
  },
): Promise<Buffer> {
  const refuse = () => new Refusal(413, refusal)
  if (Number(request.headers.get('content-length') ?? 0) > limit) throw refuse()
  const body = request.body && bodies.get(request.body)
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of request.body ?? []) {
    size += chunk.length
    if (size > limit) throw refuse()
    if (body) {
      body.size += chunk.length
      if (hold(body.place, chunk.length) > MOST_HELD) {
        // Whoever renews their session just then would be signed out by any answer that doesn't say "later".
        throw new Refusal(503, {
          code: '503',
          message: 'A lot is being sent from here at once. Try again in a minute.',
        })
      }
    }
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/** Once a request is answered nobody needs its body any more. */
export function letGo({ body }: Request): void {
  const read = body && bodies.get(body)
  if (read) hold(read.place, -read.size)
}

export async function readJson(request: Request, limit = 1024 * 1024): Promise<any> {
  const text = (await readBody(request, limit)).toString('utf8')
  if (text.trim() === '') return undefined
  try {
    return await inLine(text, parseJson)
  } catch {
    throw new Refusal(400, { code: 'PGRST102', message: 'Empty or invalid json', details: null, hint: null })
  }
}

/** The embedded database breaks on what is nested some thousand levels deep, and with it the next request. */
export const DEEPEST_JSON = 500
/** Thousands of long rows have some hundred thousand values. Millions, of two signs each, would stop everybody for many seconds. */
const MOST_VALUES = 200_000
/** Rows have the names of their columns. One that was never used takes ten times as long as a known one. */
const MOST_NAMES = 5000

/** Signs of a body that is long to parse: full of short texts it takes up to a fifth of a second, in which nobody else is heard. */
const LONG = 100_000
const parsing = new Turns({ together: 1, each: 1, waiting: Number.POSITIVE_INFINITY })

/** Parses a whole body. Long ones come one at a time, and after each everybody else has as long as it took. */
export async function inLine<T>(text: string, parse: (text: string) => T): Promise<T> {
  if (text.length <= LONG) return parse(text)
  const end = await parsing.begin('')
  const begun = performance.now()
  try {
    return parse(text)
  } finally {
    setTimeout(end, performance.now() - begun)
  }
}

/** Reads JSON that is meant for the database, and throws when it is none that it could take. */
export function parseJson(text: string): any {
  requireSimple(text)
  return JSON.parse(text)
}

/** Counts what would be made of a text, before it is. */
function requireSimple(text: string): void {
  let depth = 0
  let values = 0
  const names = new Set<string>()
  let latest = ''
  for (let at = 0; at < text.length; at++) {
    const sign = text[at]
    if (sign === '"') {
      const start = at
      at = endOfString(text, at)
      latest = text.slice(start, at)
    }
    if (sign === ':' && names.add(latest).size > MOST_NAMES) throw new SyntaxError('The JSON has too many names')
    if (sign === ']' || sign === '}') depth--
    if (sign === '[' || sign === '{') depth++
    else if (sign !== ',') continue
    if (depth > DEEPEST_JSON) throw new SyntaxError('The JSON is nested too deeply')
    if (++values > MOST_VALUES) throw new SyntaxError('The JSON has too many values')
  }
}

function endOfString(text: string, start: number): number {
  let at = start + 1
  while (at < text.length && text[at] !== '"') at += text[at] === '\\' ? 2 : 1
  return at
}

export function toRequest(message: IncomingMessage, origin: string, place = ''): Request {
  const headers = new Headers()
  for (const [name, value] of Object.entries(message.headers)) {
    if (value !== undefined) headers.set(name, Array.isArray(value) ? value.join(', ') : value)
  }
  const method = message.method ?? 'GET'
  const body = method === 'GET' || method === 'HEAD' ? undefined : (Readable.toWeb(message) as ReadableStream)
  const request = new Request(new URL(message.url ?? '/', origin), {
    method,
    headers,
    body,
    duplex: 'half',
  } as RequestInit)
  if (request.body) bodies.set(request.body, { place, size: 0 })
  return request
}

/** For whom an answer is, and what is to happen once it is made. */
const marks = new WeakMap<Response, { who: string; made: () => void }>()

/** Counts what an answer takes on our side until its reader has it. */
export function countFor(who: string, response: Response, made = () => {}): Response {
  marks.set(response, { who: `answers for ${who}`, made })
  return response
}

/** Whether so much waits for somebody already: whoever asks and never reads would fill the memory. */
export function isBehind(who: string): boolean {
  return (held.get(`answers for ${who}`) ?? 0) > MOST_HELD
}

export async function send(response: Response, to: ServerResponse): Promise<void> {
  const mark = marks.get(response)
  try {
    await make(response, to, mark?.who)
  } finally {
    mark?.made()
  }
}

async function make(response: Response, to: ServerResponse, who?: string): Promise<void> {
  const { status, headers, body } = response
  if (!body || headers.has('content-length')) {
    to.writeHead(status, [...headers].flat())
    if (!body) return void to.end()
    // A stored file. Ends the source as well when the client goes away in the middle.
    return pipeline(Readable.fromWeb(body as any), to)
  }
  let content = new Uint8Array(await response.arrayBuffer())
  if (!headers.has('content-encoding') && packable(headers.get('content-type'), content.length)) {
    headers.set('vary', 'accept-encoding')
    const packing = packingFor(String(to.req.headers['accept-encoding']))
    if (packing) {
      headers.set('content-encoding', packing)
      content = new Uint8Array(await pack(content, packing, 'quick'))
    }
  }
  if (who) {
    const { length } = content
    hold(who, length)
    finished(to, () => hold(who, -length))
  }
  headers.set('content-length', String(content.length))
  to.writeHead(status, [...headers].flat()).end(content)
}

/** Takes in what is left of a refused request: browsers read the answer only once everything was sent. */
export function takeRest(message: IncomingMessage): void {
  if (message.complete) return
  message.removeAllListeners('data')
  message.resume()
}
