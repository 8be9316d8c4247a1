import { createHash } from 'node:crypto'
import type { Database } from './database'
import renewal from './renewal.sql?raw'
import { StartFailure } from './start-failure'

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

/**
 * Brings the database up to the schema of this release, all of it or nothing; one that already is costs one read.
 *
 * There is no list of migrations. Every file runs whole at every release, on new and old databases alike. Policies,
 * triggers, views and functions are made anew (renewal.sql). Tables stay, so what changes about one that has been in a
 * release stands below it once more, in a form that finds nothing left to do the second time:
 *
 *     alter table invoices add column if not exists due_on date;
 */
export async function applySchema(database: Database): Promise<void> {
  await database.execute(`
    create schema if not exists local;
    create table if not exists local.facts (name text primary key, value text not null);`)
  const applied = await database.query<{ value: string }>(`select value from local.facts where name = 'schema'`)
  if (applied.rows[0]?.value === schemaVersion) return
  await database.transaction(async (connection) => {
    if (applied.rows[0]) await connection.execute(renewal)
    for (const [name, sql] of schemaFiles) {
      await connection.execute(sql).catch((error) => {
        throw new StartFailure(`The database can’t take this release, and stays as it was. ${name}: ${error.message}`)
      })
    }
    await connection.query(
      `insert into local.facts values ('schema', $1) on conflict (name) do update set value = excluded.value`,
      [schemaVersion],
    )
  })
}
