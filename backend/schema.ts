import { createHash } from 'node:crypto'
import type { Connection, Database } from './database'
import factsTable from './facts.sql?raw'
import renewal from './renewal.sql?raw'
import rights from './rights.sql?raw'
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
const repairs = import.meta.glob('./repairs/*.sql', { query: '?raw', import: 'default', eager: true }) as Record<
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
  ...inOrder(repairs),
]
export const schemaVersion = createHash('sha256').update(JSON.stringify(schemaFiles)).digest('hex').slice(0, 16)

/** When this release was made, in seconds. The build knows. */
const RELEASE = Number(import.meta.env?.RELEASE ?? 0)

/**
 * Brings the database up to the schema of this release, all of it or nothing; one that already is costs a few reads.
 *
 * There is no list of migrations. Every file runs whole at every release, on new and old databases alike, and on one that
 * lost its roles or rights on the way through a backup. Policies, triggers, views and functions are made anew
 * (renewal.sql). Tables stay, so what changes about one that has been in a release stands below it once more, in a form
 * that finds nothing left to do the second time:
 *
 *     alter table invoices add column if not exists due_on date;
 */
export async function applySchema(database: Database, release = RELEASE): Promise<void> {
  await refuseForerunners(database)
  await database.transaction((connection) => connection.execute(factsTable))
  const facts = await factsOf(database)
  const isWhole = facts.get('schema') === schemaVersion && facts.get('rights') === (await rightsOf(database))
  if (!isWhole) await renew(database, release, facts)
  const { missing, person } = (await database.query<{ missing: string | null; person: string }>(ROLES)).rows[0]!
  if (!missing) return
  throw new StartFailure(`The database user ${person} can’t act for the people who use Wrenfold. This lets it, as an administrator of the database server:
grant ${missing} to "${person}";`)
}

/** The first release whose data later ones go on with. */
const FIRST = '1.0.0'

/** A first start that was killed has left no schema: that comes whole or not at all. */
async function refuseForerunners(database: Database): Promise<void> {
  const { rows } = await database.query<{ used: boolean; told: boolean }>(
    `select to_regnamespace('wf') is not null as used, to_regclass('local.facts') is not null as told`,
  )
  const { used, told } = rows[0]!
  if (!used || (told && (await factsOf(database)).get('first') === FIRST)) return
  const place = database.kind === 'embedded' ? 'folder in the setting WRENFOLD_DATA' : 'database in DATABASE_URL'
  throw new StartFailure(`A build from before Wrenfold ${FIRST} wrote this data, and ${FIRST} can’t go on with it.
Name another ${place}, or start the build that wrote it.`)
}

async function factsOf(database: Database): Promise<Map<string, string>> {
  const { rows } = await database.query<{ name: string; value: string }>('select name, value from local.facts')
  return new Map(rows.map(({ name, value }) => [name, value]))
}

const ROLES = `select current_user as person, string_agg(role, ', ') as missing
  from unnest('{anon,authenticated,service_role}'::text[]) role where not pg_has_role(role, 'member')`

/** A server of the older release may still be at work and hold what this one waits for: the database ends one of the two. */
const isDeadlock = (error: { code?: string }) => error.code === '40P01'

async function renew(database: Database, release: number, facts: Map<string, string>, tries = 5): Promise<void> {
  const renewed = database.transaction(async (connection) => {
    await connection.query(`select set_config('wrenfold.release', $1, true)`, [String(release)])
    await state(connection, 'schema', schemaVersion).catch(({ message }) => {
      throw new StartFailure(message)
    })
    if (facts.has('schema')) await connection.execute(renewal)
    for (const [name, sql] of schemaFiles) {
      await connection.execute(sql).catch((error) => {
        if (isDeadlock(error)) throw error
        throw new StartFailure(`The database can’t take this release, and stays as it was. ${name}: ${error.message}`)
      })
    }
    await state(connection, 'first', FIRST)
    await state(connection, 'release', String(Math.max(release, Number(facts.get('release') ?? 0))))
    await state(connection, 'rights', await rightsOf(connection))
  })
  await renewed.catch((error) => {
    if (!isDeadlock(error) || tries === 1) throw error
    return renew(database, release, facts, tries - 1)
  })
}

/** Keeps a fact about the database in it. */
export function state(connection: Connection, name: string, value: string) {
  return connection.query(
    'insert into local.facts values ($1, $2) on conflict (name) do update set value = excluded.value',
    [name, value],
  )
}

async function rightsOf(connection: Connection): Promise<string> {
  return (await connection.query<{ rights: string }>(rights)).rows[0]!.rights
}
