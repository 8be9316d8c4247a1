/*
 * Turns a request to a table or procedure into one mutable query object and runs the handler that
 * fits it. Schema, path, length, body and address parameters are dealt with first, so a refusal
 * there never reaches a handler. The handler then runs under the size limits of `inSize`, and what
 * it throws leaves through `refusalOf`.
 */
import type { Sender, Service } from '../context'
import type { Caller, Database } from '../database'
import { DEEPEST_JSON, Refusal } from '../http'
import { receive } from './body'
import { forget } from './catalogue'
import { refusalOf } from './errors'
import { callProcedure } from './procedures'
import { readRows } from './read'
import { inSize, USUAL } from './size'
import { limitLength } from './strangers'
import { deleteRows, insertRows, updateRows } from './write'

/** One request to the tables and procedures of the database. */
export interface Query {
  request: Request
  /** The table or the procedure. */
  name: string
  parameters: URLSearchParams
  /** Wishes of the client: `return=representation`, `count=exact` … */
  prefers: Set<string>
  caller: Caller
  sender: Sender
  database: Database
  /** The body. */
  sent: string
  /** Bytes that the answer may have. */
  most: number
}

export const query: Service = async (request, { path, url, caller, sender, context }) => {
  const { database } = context
  const profile = request.headers.get('accept-profile') ?? request.headers.get('content-profile') ?? 'public'
  if (profile !== 'public') {
    const message = 'The schema must be one of the following: public'
    throw new Refusal(406, { code: 'PGRST106', message, details: null, hint: null })
  }
  // Decoding comes before matching: `/rpc/total` gives the procedure `total`, while `/a%2Fb`
  // becomes `/a/b` and is refused.
  const [, procedure, name] = decodeURIComponent(path).match(/^\/(rpc\/)?([^/]+)$/) ?? []
  if (!name) throw new Refusal(404, { code: 'PGRST125', message: 'Invalid path specified in request URL' })
  const prefers = new Set((request.headers.get('prefer') ?? '').split(',').map((wish) => wish.trim()))
  const asked: Query = {
    request,
    name,
    parameters: url.searchParams,
    prefers,
    caller,
    sender,
    database,
    sent: '',
    most: USUAL,
  }
  await limitLength(asked)
  // `sent` stays empty until here, as `limitLength` must pass before the body is received.
  asked.sent = await receive(asked)
  for (const value of url.searchParams.values()) requireShallow(value)
  try {
    // The `await` keeps rejections inside this `try`. An answer over `USUAL` makes `inSize` call
    // the handler again with the same object and a higher `most`.
    return await inSize(asked, procedure ? callProcedure : handlerOf(request.method))
  } catch (error) {
    // 42703, an unknown column, matches; 42501, a missing privilege, doesn't.
    if (/^42(?!501)/.test((error as { code?: string }).code ?? '')) forget(database, name)
    throw refusalOf(error, caller)
  }
}

/** JSON in an address isn't read here: its brackets are counted. */
function requireShallow(value: string): void {
  // Closing brackets aren't subtracted, so the count is an upper bound: `[{},{}]` counts 3 though
  // it is 2 deep.
  if (value.replace(/[^[{]/g, '').length <= DEEPEST_JSON) return
  throw new Refusal(400, { code: '22P02', message: 'The JSON is nested too deeply', details: null, hint: null })
}

/**
 * Procedures bypass this choice, whatever their method.
 */
function handlerOf(method: string): (query: Query) => Promise<Response> {
  if (method === 'GET' || method === 'HEAD') return readRows
  if (method === 'POST') return insertRows
  if (method === 'PATCH') return updateRows
  if (method === 'DELETE') return deleteRows
  throw new Refusal(405, { code: 'PGRST117', message: `Unsupported HTTP method: ${method}`, details: null, hint: null })
}
