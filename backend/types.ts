import { readFileSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { openDatabase } from './database'
import { applySchema } from './schema'

// Writes the types of the tables and procedures from the schema: npm run types. With --check it only says whether they are stale.

const FILE = resolve('src/core/tables.ts')
const TYPES: Record<string, string> = {
  bool: 'boolean',
  int2: 'number',
  int4: 'number',
  int8: 'number',
  float4: 'number',
  float8: 'number',
  numeric: 'number',
  json: 'Json',
  jsonb: 'Json',
}

const database = await openDatabase({})
await applySchema(database)
const { rows } = await database.query<{ table: string; column: string; type: string; required: boolean }>(`
  select * from (select c.relname as table, a.attname as column, t.typname as type, a.attnotnull or coalesce((
    -- a view of a table that hides some columns
    select b.attnotnull from pg_attribute b
    where b.attrelid = to_regclass('private.' || c.relname) and b.attname = a.attname), false) as required
  from pg_attribute a join pg_class c on c.oid = a.attrelid join pg_type t on t.oid = a.atttypid
  where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'v') and a.attnum > 0 and not a.attisdropped
  union all
  select c.relname, p.proname, t.typname, t.typname = 'bool' -- what other tables tell is known, a yes or no always
  from pg_proc p join pg_class c on c.reltype = p.proargtypes[0] join pg_type t on t.oid = p.prorettype
  where p.pronamespace = 'told'::regnamespace and c.relnamespace = 'public'::regnamespace
    and not exists (select from pg_attribute a where a.attrelid = c.oid and a.attname = p.proname)) known
  order by "table" collate "C", "column" collate "C"`)
interface Parameter {
  name: string
  type: string
  optional: boolean
  /** A column of the answer's rows. */
  out: boolean
}
const { rows: procedures } = await database.query<{
  name: string
  type: string
  /** The table whose rows it answers. */
  relation: string | null
  many: boolean
  parameters: Parameter[]
}>(`
  select p.proname as name, t.typname as type, c.relname as relation, p.proretset as many, coalesce((
    select json_agg(json_build_object('name', p.proargnames[n], 'type', a.typname, 'out', coalesce(p.proargmodes[n] in ('o', 't'), false),
      'optional', n > p.pronargs - p.pronargdefaults) order by n)
    from unnest(coalesce(p.proallargtypes, p.proargtypes::oid[])) with ordinality as given (type, n) join pg_type a on a.oid = given.type
  ), '[]') as parameters
  from pg_proc p join pg_type t on t.oid = p.prorettype
  left join pg_class c on c.oid = t.typrelid and c.relkind in ('r', 'v')
  where p.pronamespace = 'public'::regnamespace and p.prokind = 'f' and t.typname <> 'trigger'
    and not exists (select from pg_depend d where d.objid = p.oid and d.deptype = 'e')
  order by p.proname collate "C"`)
await database.close()

const typeOf = (type: string) =>
  type.startsWith('_') ? `${TYPES[type.slice(1)] ?? 'string'}[]` : (TYPES[type] ?? 'string')
const tables = [...new Set(rows.map((row) => row.table))].map((table) => {
  const columns = rows.filter((row) => row.table === table)
  const lines = columns.map(
    ({ column, type, required }) => `        ${column}: ${typeOf(type)}${required ? '' : ' | null'}`,
  )
  return `      ${table}: Table<{\n${lines.join('\n')}\n      }>`
})

function answerOf({ type, relation, many, parameters }: (typeof procedures)[number]): string {
  const columns = parameters.filter(({ out }) => out)
  const one = columns.length
    ? // A row is known by its id; anything else in it may be missing.
      `{ ${columns.map(({ name, type }) => `${name}: ${typeOf(type)}${name === 'id' ? '' : ' | null'}`).join('; ')} }`
    : relation
      ? `Tables['${relation}']['Row']`
      : type === 'void'
        ? 'undefined'
        : `${typeOf(type)}${TYPES[type] === 'Json' ? '' : ' | null'}`
  return many ? (/\W/.test(one) ? `(${one})[]` : `${one}[]`) : one
}

const functions = procedures.map((procedure) => {
  const given = procedure.parameters.filter(({ out }) => !out)
  const parameters = given.map(({ name, type, optional }) => `${name}${optional ? '?' : ''}: ${typeOf(type)} | null`)
  const args = given.length ? `{ ${parameters.join('; ')} }` : 'Record<PropertyKey, never>'
  return `      ${procedure.name}: { Args: ${args}; Returns: ${answerOf(procedure)} }`
})

const text = `// Written by \`npm run types\` from the database. Do not edit.

export type Json = any

type Table<Row> = { Row: Row; Insert: Partial<Row>; Update: Partial<Row>; Relationships: [] }

type Tables = Database['public']['Tables']

export interface Database {
  public: {
    Tables: {
${tables.join('\n')}
    }
    Views: { [name: string]: never }
    Functions: {
${functions.join('\n')}
    }
    Enums: { [name: string]: never }
    CompositeTypes: { [name: string]: never }
  }
}
`
if (!process.argv.includes('--check')) writeFileSync(FILE, text)
else if (readFileSync(FILE, 'utf8') !== text) {
  console.error('src/core/tables.ts is older than the schema: run `npm run types` and commit it.')
  process.exitCode = 1
}
