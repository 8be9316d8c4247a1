import { Refusal } from '../http'
import { answerRows, requireOne } from './answer'
import { readGiven, readPlain } from './body'
import { findProcedures, type Procedure } from './catalogue'
import { type Asked, parametersIn, readAsked } from './grammar'
import { MOST_ROWS, selectRows } from './read'
import type { Query } from './service'
import { fetchRows } from './size'
import { type Give, giver, quoted } from './sql'
import { limitNumber } from './strangers'

/** Calls a stored procedure with named parameters: from the body, or from the address of a read. */
export async function callProcedure(query: Query): Promise<Response> {
  const { request, parameters, caller, database } = query
  const reading = request.method === 'GET' || request.method === 'HEAD'
  if (!reading && request.method !== 'POST') throw refuse(405, 'PGRST101', 'A procedure is called by GET or POST')
  const body = reading ? null : await readGiven(query)
  const given = body ? body.columns : parametersIn(parameters)
  const procedure = await findProcedure(query, given)
  if (procedure.writes && !reading) limitNumber(query)
  const asked = readAsked(parameters, request.headers.get('range'), reading ? given : [])
  const { give, values } = giver()
  const call = body ? callWithBody(procedure, body, give) : callWithAddress(procedure, given, parameters, give)
  const sql = statement(procedure, call, asked, give)
  const rows = await database.as(caller, async (connection) => {
    // A read changes nothing, whatever the procedure tries.
    if (reading) await connection.query('set transaction read only')
    const { rows: found } = await fetchRows(connection, query, sql, values)
    if (procedure.answers === 'row') requireOne(request, found.length)
    return found
  })
  if (procedure.answers === 'nothing') return new Response(null, { status: 204 })
  if (procedure.many) return answerRows(request, rows, asked)
  return new Response(rows[0], { headers: { 'content-type': 'application/json; charset=utf-8' } })
}

async function findProcedure({ name, database }: Query, given: string[]): Promise<Procedure> {
  const found = await findProcedures(database, name, given)
  if (found.length === 1) return found[0]!
  if (found.length) {
    throw refuse(300, 'PGRST203', `Could not choose the best candidate function between those called public.${name}`)
  }
  const shown = given.length ? `(${given.join(', ')})` : ' without parameters'
  throw refuse(404, 'PGRST202', `Could not find the function public.${name}${shown} in the schema cache`)
}

function callWithBody(
  procedure: Procedure,
  { text, columns }: { text: string; columns: string[] },
  give: Give,
): string {
  if (!columns.length) return `public.${quoted(procedure.name)}()`
  const taken = procedure.parameters.filter(({ name }) => columns.includes(name))
  const definitions = taken.map(({ name, type }) => `${quoted(name)} ${type}`).join(', ')
  const passed = taken.map(({ name }) => `${quoted(name)} => given.${quoted(name)}`).join(', ')
  return `jsonb_to_record(${give(text, 'jsonb')}) as given (${definitions}), public.${quoted(procedure.name)}(${passed})`
}

function callWithAddress(procedure: Procedure, given: string[], parameters: URLSearchParams, give: Give): string {
  const passed = procedure.parameters
    .filter(({ name }) => given.includes(name))
    .map(({ name, type }) => {
      const value = parameters.get(name)!
      return `${quoted(name)} => ${give(/^jsonb?$/.test(type) ? JSON.stringify(readPlain(value)) : value, type)}`
    })
  return `public.${quoted(procedure.name)}(${passed.join(', ')})`
}

function statement(procedure: Procedure, call: string, asked: Asked, give: Give): string {
  if (procedure.answers === 'nothing') return `select null as json from ${call}`
  if (procedure.answers === 'row') return selectRows(asked, procedure.row, `${call} as target`, give)
  return `select coalesce(to_json(target.value)::text, 'null') as json from ${call} as target (value) limit ${MOST_ROWS}`
}

function refuse(status: number, code: string, message: string): Refusal {
  return new Refusal(status, { code, message, details: null, hint: null })
}
