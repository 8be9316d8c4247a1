import { createHash } from 'node:crypto'
import type { Database } from './database'

// Read into the server's bundle at build time, in the order of their names.
const platform = import.meta.glob('./{platform,auth/tables,storage/tables,realtime/tables,providers/tables}.sql', {
  query: '?raw',
  import: 'default',
  eager: true,
}) as Record<string, string>
const areas = import.meta.glob('./schema/*.sql', { query: '?raw', import: 'default', eager: true }) as Record<
  string,
  string
>

const inOrder = (files: Record<string, string>) =>
  Object.keys(files)
    .sort()
    .map((name) => [name, files[name] as string] as const)
export const schemaFiles = [
  ...inOrder(platform).sort(([one], [other]) => Number(other.includes('platform')) - Number(one.includes('platform'))),
  ...inOrder(areas),
]
export const schemaVersion = createHash('sha256').update(JSON.stringify(schemaFiles)).digest('hex').slice(0, 16)

/** Brings the database up to the schema of this release; one that already is costs one read. */
export async function applySchema(database: Database): Promise<void> {
  await database.execute(`
    create schema if not exists local;
    create table if not exists local.facts (name text primary key, value text not null);`)
  const applied = await database.query<{ value: string }>(`select value from local.facts where name = 'schema'`)
  if (applied.rows[0]?.value === schemaVersion) return
  for (const [name, sql] of schemaFiles) {
    try {
      await database.execute(sql)
    } catch (error) {
      throw new Error(`${name}: ${(error as Error).message}`, { cause: error })
    }
  }
  await database.query(
    `insert into local.facts values ('schema', $1) on conflict (name) do update set value = excluded.value`,
    [schemaVersion],
  )
}
