/*
 * Turns inserts, updates and deletions asked for over HTTP into one SQL statement each and runs it
 * as the caller. Each exported function hands `change` a callback that builds the statement.
 * `change` finds the table and refuses unknown columns before it calls back, since the builders
 * look columns up without checking. The callback also fills the list of values that goes with the
 * SQL, so the text has to be built before the list is used. The row limit for updates and the
 * locks are dealt with on the same connection, just before the change itself.
 */
import type { Connection } from '../database'
import { Refusal } from '../http'
import { answerRows, requireOne } from './answer'
import { readGiven, requireFew } from './body'
import type { Relation } from './catalogue'
import { type Asked, columnsIn, readAsked, readNames } from './grammar'
import { findTable } from './read'
import type { Query } from './service'
import { fetchRows } from './size'
import { columnList, columnsOf, type Give, giver, quoted, whereClause } from './sql'
import { limitNumber, limitRows } from './strangers'

/** Records that one change may touch. */
const MOST_CHANGED = 20_000

export async function insertRows(query: Query): Promise<Response> {
  const { parameters, prefers } = query
  limitNumber(query)
  const listed = parameters.get('columns')
  const { text, columns: given } = await readGiven(query, {
    many: true,
    listed: listed === null ? null : readNames(listed),
  })
  const conflict = readNames(parameters.get('on_conflict') ?? '')
  return change(query, [...given, ...conflict], (relation, _asked, give) => {
    const columns = storedOf(given, relation)
    // A single object is wrapped, so `{"a":1}` becomes `[{"a":1}]` and one row takes the same path
    // as many.
    const rows = `jsonb_array_elements(${give(text.startsWith('[') ? text : `[${text}]`, 'jsonb')}) as element`
    // A record can't be declared with no columns, so without stored ones it is left out and each
    // element inserts a row of defaults.
    const record = columns.length ? `, jsonb_to_record(element) as given (${definitions(columns, relation)})` : ''
    const values = columns.map((column) => {
      // `missing=default` tells an absent key from an explicit null: `{"note":null}` stores null,
      // while `{}` takes the column's standard. Without that preference, or without a standard,
      // both give null.
      const standard = prefers.has('missing=default') && relation.columns.get(column)?.standard
      const value = `given.${quoted(column)}`
      return standard ? `case when element ? ${give(column, 'text')} then ${value} else ${standard} end` : value
    })
    return `insert into ${tableOf(relation)} ${columns.length ? `(${columns.map(quoted).join(', ')})` : ''}
      select ${values.join(', ')} from ${rows}${record}${conflictClause(prefers, conflict, columns, relation)}`
  })
}

export async function updateRows(query: Query): Promise<Response> {
  const { text, columns: given } = await readGiven(query)
  return change(query, given, (relation, asked, give) => {
    const columns = storedOf(given, relation)
    // Worked out before the empty case below, so that a change without a filter is refused even
    // when nothing in it can be stored.
    const where = chosenRows('UPDATE', asked, relation, give)
    // An empty change touches no row, yet is no fault.
    if (!columns.length) return `delete from ${tableOf(relation)}${where} and false`
    const values = columns.map((column) => `${quoted(column)} = given.${quoted(column)}`).join(', ')
    const source = `jsonb_to_record(${give(text, 'jsonb')}) as given (${definitions(columns, relation)})`
    return `update ${tableOf(relation)} set ${values} from ${source}${where}`
  })
}

export async function deleteRows(query: Query): Promise<Response> {
  return change(query, [], (relation, asked, give) => {
    return `delete from ${tableOf(relation)}${chosenRows('DELETE', asked, relation, give)}`
  })
}

async function change(
  query: Query,
  written: string[],
  statement: (relation: Relation, asked: Asked, give: Give) => string,
): Promise<Response> {
  const { request, parameters, prefers, caller, database } = query
  const asked = readAsked(parameters, null)
  const relation = await findTable(query, [...columnsOf(asked), ...written])
  requireColumns(written, relation)
  const { give, values } = giver()
  const sql = statement(relation, asked, give)
  const shown = prefers.has('return=representation')
  // Only what is shown is returned: the caller need not have the right to read the rest.
  const found = `with found as (${sql} returning ${columnList(asked.selected, relation)})`
  const { rows, count } = await database.as(caller, async (connection) => {
    // An update can write one short body into many rows, so its rows are counted before anything
    // is changed.
    if (request.method === 'PATCH') await limitCopies(query, connection, relation, asked)
    await holdTold(connection, relation, asked)
    const changed = shown
      ? await fetchRows(connection, query, 'select row_to_json(found)::text as json from found', values, found)
      : { rows: [], count: (await connection.query(sql, values)).count }
    requireOne(request, changed.count)
    return changed
  })
  // An insert answers 201 with or without rows; an update or deletion answers 200 with them and
  // 204 without.
  const made = request.method === 'POST' ? 201 : null
  if (!shown) return new Response(null, { status: made ?? 204, headers: { 'content-range': `*/${count}` } })
  return answerRows(request, rows, { total: count, status: made ?? 200 })
}

async function limitCopies(query: Query, connection: Connection, relation: Relation, asked: Asked): Promise<void> {
  const { give, values } = giver()
  const where = whereClause(asked.conditions, relation, give)
  // Counting stops one past the limit: 20,000 rows count as 20,000, while 20,001 and a million
  // both count as 20,001, which is enough to refuse.
  const rows = `select 1 from ${tableOf(relation)}${where} limit ${MOST_CHANGED + 1}`
  const { rows: found } = await connection.query<{ count: number }>(`select count(*)::int from (${rows}) found`, values)
  const { count } = found[0]!
  requireFew(count, query.sent.length)
  // Whoever marks all their notifications read may have had more of them.
  if (count > MOST_CHANGED && relation.name !== 'notifications') {
    const message = 'These are too many records to change at once. Change fewer.'
    throw new Refusal(413, { code: '413', message, details: null, hint: null })
  }
  // At 2,000 a row, changing 300 rows costs 600,000 of the caller's allowance. For notifications
  // the count ends at 20,001, and the cost with it.
  limitRows(query, count)
}

/** What other tables tell of a row may be another by the time that somebody else lets go of it, so it's asked again then. */
async function holdTold(connection: Connection, relation: Relation, { conditions }: Asked): Promise<void> {
  if (!columnsIn(conditions).some((name) => relation.columns.get(name)?.told)) return
  const { give, values } = giver()
  const where = whereClause(conditions, relation, give)
  // The rows found are thrown away: the query is run for its locks, which last until the
  // transaction ends.
  await connection.query(`select 1 from ${tableOf(relation)}${where} for update`, values)
}

function requireColumns(names: string[], relation: Relation): void {
  // Only the first missing column is named, with the code and wording that PostgREST uses.
  const missing = names.find((name) => !relation.columns.has(name))
  if (missing === undefined) return
  throw new Refusal(400, {
    code: 'PGRST204',
    message: `Could not find the '${missing}' column of '${relation.name}' in the schema cache`,
    details: null,
    hint: null,
  })
}

/** Pages send rows back as they have read them, with what other tables tell. */
function storedOf(names: string[], relation: Relation): string[] {
  return names.filter((name) => relation.columns.get(name)!.stored)
}

function tableOf(relation: Relation): string {
  return `public.${quoted(relation.name)} as target`
}

function definitions(columns: string[], relation: Relation): string {
  return columns.map((column) => `${quoted(column)} ${relation.columns.get(column)!.storedType}`).join(', ')
}

function conflictClause(prefers: Set<string>, conflict: string[], columns: string[], relation: Relation): string {
  const merge = prefers.has('resolution=merge-duplicates')
  if (!merge && !prefers.has('resolution=ignore-duplicates')) return ''
  // Without `on_conflict` the table's key decides what a duplicate is. If neither names a column
  // the clause is left out, and a duplicate fails the insert as usual.
  const target = (conflict.length ? conflict : relation.key).map(quoted).join(', ')
  if (!target) return ''
  // `do update set` needs at least one column, so merging with nothing to store falls back to
  // ignoring.
  if (!merge || !columns.length) return ` on conflict (${target}) do nothing`
  return ` on conflict (${target}) do update set ${columns.map((column) => `${quoted(column)} = excluded.${quoted(column)}`).join(', ')}`
}

/** Every row of a table at once is never meant: the filter was forgotten. */
function chosenRows(verb: 'UPDATE' | 'DELETE', asked: Asked, relation: Relation, give: Give): string {
  if (asked.conditions.length) return whereClause(asked.conditions, relation, give)
  throw new Refusal(400, { code: '21000', message: `${verb} requires a WHERE clause`, details: null, hint: null })
}
