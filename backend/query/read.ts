import { Refusal } from '../http'
import { answerRows, requireOne } from './answer'
import { findRelation, type Relation } from './catalogue'
import { type Asked, readAsked } from './grammar'
import type { Query } from './service'
import { fetchRows } from './size'
import { asksOthers, columnList, columnsOf, type Give, giver, orderClause, quoted, whereClause } from './sql'

/** No read answers more rows; longer ones page. */
export const MOST_ROWS = 1000

export async function readRows(query: Query): Promise<Response> {
  const { request, name, parameters, prefers, caller, database } = query
  const asked = readAsked(parameters, request.headers.get('range'))
  const relation = await findTable(query, columnsOf(asked))
  const source = `public.${quoted(name)} as target`
  const onlyCount = request.method === 'HEAD'
  const counted = onlyCount || [...prefers].some((wish) => wish.startsWith('count='))
  const [rows, total] = await database.as(caller, async (connection) => {
    const { give, values } = giver()
    const sql = selectRows(asked, relation, source, give)
    const read = onlyCount ? [] : (await fetchRows(connection, query, sql, values)).rows
    if (!counted) return [read, null]
    const count = giver()
    const where = whereClause(asked.conditions, relation, count.give)
    const answer = await connection.query(`select count(*)::int as total from ${source}${where}`, count.values)
    return [read, answer.rows[0]!.total as number]
  })
  if (total !== null && asked.offset > total) refuseOffset(asked.offset, total)
  if (!onlyCount) requireOne(request, rows.length)
  const partly = total !== null && rows.length < total
  return answerRows(request, rows, { offset: asked.offset, total, status: partly ? 206 : 200 })
}

/** The statement that reads what was asked from a source of rows called `target`. */
export function selectRows(asked: Asked, relation: Relation, source: string, give: Give): string {
  const where = whereClause(asked.conditions, relation, give)
  const limit = give(String(Math.min(asked.limit ?? MOST_ROWS, MOST_ROWS)), 'bigint')
  const offset = give(String(asked.offset), 'bigint')
  const wanted = `from ${source}${where}${orderClause(asked.order, relation)} limit ${limit} offset ${offset}`
  // What other tables tell is worked out for these rows alone, not for those before them.
  const found = asksOthers(asked.selected, relation)
    ? `select ${columnList(asked.selected, relation, `row(target.*)::${relation.type}`)} from (select target.* ${wanted}) as target`
    : `select ${columnList(asked.selected, relation)} ${wanted}`
  return `select row_to_json(found)::text as json from (${found}) as found`
}

export async function findTable({ database, name }: Query, needed: string[]): Promise<Relation> {
  const relation = await findRelation(database, name, needed)
  if (relation) return relation
  throw new Refusal(404, {
    code: 'PGRST205',
    message: `Could not find the table 'public.${name}' in the schema cache`,
    details: null,
    hint: null,
  })
}

function refuseOffset(offset: number, total: number): never {
  throw new Refusal(416, {
    code: 'PGRST103',
    message: 'Requested range not satisfiable',
    details: `An offset of ${offset} was requested, but there are only ${total} rows.`,
    hint: null,
  })
}
