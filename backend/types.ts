import { readFileSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { openDatabase } from './database'
import { applySchema } from './schema'

// Writes the types of the tables from the schema: npm run types. With --check it only says whether they are stale.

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
  select c.relname as table, a.attname as column, t.typname as type, a.attnotnull or coalesce((
    -- a view of a table that hides some columns
    select b.attnotnull from pg_attribute b
    where b.attrelid = to_regclass('private.' || c.relname) and b.attname = a.attname), false) as required
  from pg_attribute a join pg_class c on c.oid = a.attrelid join pg_type t on t.oid = a.atttypid
  where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'v') and a.attnum > 0 and not a.attisdropped
  order by c.relname collate "C", a.attname collate "C"`)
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
const text = `// Written by \`npm run types\` from the database. Do not edit.

export type Json = any

type Table<Row> = { Row: Row; Insert: Partial<Row>; Update: Partial<Row>; Relationships: [] }

export interface Database {
  public: {
    Tables: {
${tables.join('\n')}
    }
    Views: { [name: string]: never }
    Functions: { [name: string]: { Args: { [parameter: string]: any }; Returns: any } }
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
