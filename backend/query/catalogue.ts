import type { Database } from '../database'

export interface Column {
  /** The type as SQL writes it, for values to compare with. */
  type: string
  /** The same with its length or precision, for values to store. */
  storedType: string
  /** SQL of the default. */
  standard: string | null
  /** Worked out from other tables, by the function of its name. */
  told?: boolean
  /** Whether the table keeps what is written there. */
  stored?: boolean
}

/** Whatever has rows: a table, a view, the answer of a procedure. */
export interface Relation {
  name: string
  /** What SQL calls the type of its rows. */
  type: string
  columns: Map<string, Column>
  /** The columns of the primary key. */
  key: string[]
}

export interface Procedure {
  name: string
  parameters: { name: string; type: string; required: boolean }[]
  answers: 'nothing' | 'value' | 'row'
  many: boolean
  writes: boolean
  row: Relation
}

interface Known {
  relations: Map<string, Relation>
  procedures: Map<string, Procedure[]>
}

const known = new WeakMap<Database, Known>()

/**
 * What the database says of a table. It is asked again when the table or one of the needed columns isn't known:
 * it may have been made a moment ago.
 */
export async function findRelation(database: Database, name: string, needed: string[]): Promise<Relation | undefined> {
  const { relations } = knownOf(database)
  const kept = relations.get(name)
  if (kept && needed.every((column) => kept.columns.has(column))) return kept
  const { rows } = await database.query(RELATION, [name])
  if (!rows[0]) {
    relations.delete(name)
    return undefined
  }
  const { type, columns: all, key } = rows[0]
  const relation = { name, type, columns: new Map(all), key } as Relation
  relations.set(name, relation)
  return relation
}

/** The procedures of a name that take these parameters. */
export async function findProcedures(database: Database, name: string, given: string[]): Promise<Procedure[]> {
  const { procedures } = knownOf(database)
  const fitting = (all: Procedure[] = []) => all.filter((procedure) => fits(procedure, given))
  const kept = fitting(procedures.get(name))
  if (kept.length) return kept
  const { rows } = await database.query(PROCEDURES, [name])
  const found = rows.map((row) => procedureOf(name, row.procedure))
  if (found.length) procedures.set(name, found)
  return fitting(found)
}

/** After a refusal that a change of the schema may explain. */
export function forget(database: Database, name: string): void {
  knownOf(database).relations.delete(name)
  knownOf(database).procedures.delete(name)
}

function knownOf(database: Database): Known {
  let all = known.get(database)
  if (!all) known.set(database, (all = { relations: new Map(), procedures: new Map() }))
  return all
}

function fits({ parameters }: Procedure, given: string[]): boolean {
  return (
    given.every((name) => parameters.some((parameter) => parameter.name === name)) &&
    parameters.every((parameter) => !parameter.required || given.includes(parameter.name))
  )
}

function procedureOf(name: string, row: any): Procedure {
  const all = row.arguments as { name: string; mode: string; type: string }[]
  const inputs = all.filter(({ mode }) => 'ibv'.includes(mode))
  const outputs = all.filter(({ mode }) => 'obt'.includes(mode)).map(({ name, type }) => [name, columnOf(type)])
  const columns = new Map<string, Column>(outputs.length ? outputs : row.columns)
  return {
    name,
    parameters: inputs.map(({ name, type }, at) => ({ name, type, required: at < inputs.length - row.defaults })),
    answers: row.type === 'void' ? 'nothing' : columns.size ? 'row' : 'value',
    many: row.many,
    writes: row.writes,
    row: { name, type: row.type, columns, key: [] },
  }
}

function columnOf(type: string): Column {
  return { type, storedType: type, standard: null }
}

// A type modifier of -1 names the type without length in a form that can be read back: `bpchar`, not `character`.
const columnsOf = (relation: string, row: string) => `
  select json_agg(json_build_array(coalesce(a.attname, p.proname), json_build_object(
    'type', format_type(coalesce(a.atttypid, p.prorettype), -1),
    'storedType', format_type(coalesce(a.atttypid, p.prorettype), a.atttypmod),
    'standard', case when a.attgenerated = '' then pg_get_expr(d.adbin, d.adrelid) end,
    'told', p.proname is not null,
    'stored', a.attname is not null)) order by a.attnum, p.proname)
  from (select * from pg_attribute where attnum > 0 and not attisdropped and attrelid = ${relation}) a
  left join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
  full join (select * from pg_proc where pronamespace = to_regnamespace('told') and proargtypes[0] = ${row}) p on p.proname = a.attname`

const RELATION = `
  select c.reltype::regtype::text as type, coalesce((${columnsOf('c.oid', 'c.reltype')}), '[]') as columns, (
    select coalesce(json_agg(a.attname order by a.attnum), '[]')
    from pg_index i join pg_attribute a on a.attrelid = i.indrelid and a.attnum = any (i.indkey)
    where i.indrelid = c.oid and i.indisprimary) as key
  from pg_class c
  where c.relnamespace = 'public'::regnamespace and c.relname = $1 and c.relkind in ('r', 'p', 'v', 'm')`

const PROCEDURES = `
  select json_build_object(
    'arguments', (
      select coalesce(json_agg(json_build_object(
        'name', coalesce(p.proargnames[at], ''),
        'mode', coalesce(p.proargmodes[at]::text, 'i'),
        'type', format_type(argument, -1)) order by at), '[]')
      from unnest(coalesce(p.proallargtypes, p.proargtypes::oid[])) with ordinality as arguments (argument, at)),
    'defaults', p.pronargdefaults,
    'type', t.oid::regtype::text,
    'many', p.proretset,
    'writes', p.provolatile = 'v',
    'columns', coalesce((${columnsOf('t.typrelid', 't.oid')}), '[]')) as procedure
  from pg_proc p join pg_type t on t.oid = p.prorettype
  where p.pronamespace = 'public'::regnamespace and p.proname = $1 and p.prokind = 'f' and t.typname not like '%trigger'`
