import type { Context, Sender, Service } from '../context'
import type { Caller, Database } from '../database'
import { Refusal } from '../http'
import { spend } from '../limits'
import { LARGEST_FROM_STRANGERS } from './body'
import { forget } from './catalogue'
import { refusalOf } from './errors'
import { callProcedure } from './procedures'
import { readRows } from './read'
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
  database: Database
}

export const query: Service = async (request, { path, url, caller, sender, context }) => {
  const { database } = context
  const profile = request.headers.get('accept-profile') ?? request.headers.get('content-profile') ?? 'public'
  if (profile !== 'public') {
    const message = 'The schema must be one of the following: public'
    throw new Refusal(406, { code: 'PGRST106', message, details: null, hint: null })
  }
  const [, procedure, name] = decodeURIComponent(path).match(/^\/(rpc\/)?([^/]+)$/) ?? []
  if (!name) throw new Refusal(404, { code: 'PGRST125', message: 'Invalid path specified in request URL' })
  if (caller.role === 'anon' && !['GET', 'HEAD'].includes(request.method)) limitStranger(context, sender, request)
  const prefers = new Set((request.headers.get('prefer') ?? '').split(',').map((wish) => wish.trim()))
  const asked: Query = { request, name, parameters: url.searchParams, prefers, caller, database }
  try {
    return await (procedure ? callProcedure : handlerOf(request.method))(asked)
  } catch (error) {
    if (/^42(?!501)/.test((error as { code?: string }).code ?? '')) forget(database, name)
    throw refusalOf(error, caller)
  }
}

/** What people send who aren't signed in is kept as well, so that it is limited by its length: 20 MB an hour and place. */
function limitStranger(context: Context, { address }: Sender, request: Request): void {
  const length = Number(request.headers.get('content-length') ?? LARGEST_FROM_STRANGERS)
  // The smallest row takes its room, too.
  const cost = Math.max(length, 2000)
  const wait = spend(context, [{ key: `sent by ${address}`, most: 20_000_000, seconds: 3600, cost }])
  if (wait === 0) return
  const message = `That was a lot at once. Please try again in ${Math.ceil(wait / 60)} minutes.`
  throw new Refusal(429, { code: '429', message, details: null, hint: null })
}

function handlerOf(method: string): (query: Query) => Promise<Response> {
  if (method === 'GET' || method === 'HEAD') return readRows
  if (method === 'POST') return insertRows
  if (method === 'PATCH') return updateRows
  if (method === 'DELETE') return deleteRows
  throw new Refusal(405, { code: 'PGRST117', message: `Unsupported HTTP method: ${method}`, details: null, hint: null })
}
