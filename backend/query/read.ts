import { Refusal } from '../http'
import { answerRows, checkRows, type Found, PACKED } from './answer'
import { findRelation, type Relation } from './catalogue'
import { type Asked, readAsked } from './grammar'
import type { Query } from './service'
import { columnList, columnsOf, type Give, giver, orderClause, quoted, whereClause } from './sql'

/** No read answers more rows; longer ones page. */
export const MOST_ROWS = 1000

export async function readRows(query: Query): Promise<Response> {
  const { request, name, parameters, caller, database } = query
  const asked = readAsked(parameters, request.headers.get('range'))
  const relation = await findTable(query, columnsOf(asked))
  const { give, values } = giver()
  const sql = selectRows(asked, relation, `public.${quoted(name)} as target`, give, query)
  const { rows } = await database.as(caller, (connection) => connection.query<Found>(sql, values))
  checkRows(request, rows[0]!)
  return answerRows(request, rows[0]!, asked)
}

/** The statement that reads what was asked from a source of rows called `target`. */
export function selectRows(
  asked: Asked,
  relation: Relation,
  source: string,
  give: Give,
  { request, prefers }: Query,
): string {
  const where = whereClause(asked.conditions, relation, give)
  const limit = give(String(Math.min(asked.limit ?? MOST_ROWS, MOST_ROWS)), 'bigint')
  const offset = asked.offset ? ` offset ${give(String(asked.offset), 'bigint')}` : ''
  const counted = [...prefers].some((wish) => wish.startsWith('count='))
  const packed = request.method === 'HEAD' ? 'null as body, count(*)::int as rows' : PACKED
  const total = counted ? `, (select count(*) from ${source}${where})::int as total` : ''
  return `select ${packed}${total} from (
    select ${columnList(asked.selected, relation)} from ${source}${where}${orderClause(asked.order, relation)}
    limit ${limit}${offset}) as found`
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
