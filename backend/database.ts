import { existsSync } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import pg from 'pg'
import { openFolder } from './disk'
import { Refusal } from './http'
import { holdFolder } from './lock'
import { hasLittle, isFull, keepReserve, mayWriteLittle, useReserve } from './room'
import { type Engine, shareOut } from './shares'
import { StartFailure } from './start-failure'
import { limitTime, Misfit, type TimeLimit } from './time-limit'

export type Row = Record<string, any>

export interface Answer<T = Row> {
  rows: T[]
  /** Rows touched by a write, or read. */
  count: number
}

export interface Connection {
  query<T = Row>(sql: string, values?: unknown[]): Promise<Answer<T>>
  /** Several statements at once, without values: schema files. */
  execute(sql: string): Promise<void>
}

/** Who asks: the database decides by these what the caller may read and write. */
export interface Caller {
  role: 'anon' | 'authenticated' | 'service_role'
  /** What the access token says: `sub`, `email`, `role` … */
  claims: Record<string, unknown>
  /** The request's headers in lower case; the rights read `x-wf-as` from them. */
  headers?: Record<string, string>
}

export interface Database extends Connection {
  readonly kind: 'embedded' | 'server'
  /** All or nothing. */
  transaction<T>(work: (connection: Connection) => Promise<T>): Promise<T>
  /** A transaction with the rights of the caller instead of the owner of the database. */
  as<T>(caller: Caller, work: (connection: Connection) => Promise<T>): Promise<T>
  /** One at a time, among all servers that share the database. */
  alone<T>(work: () => Promise<T>): Promise<T>
  /** Hears the messages that the database sends on a channel; answers how to stop. */
  listen(channel: string, hear: (payload: string) => void): Promise<() => Promise<void>>
  close(): Promise<void>
}

const BECOME = `select set_config('role', $1, true), set_config('request.jwt.claims', $2, true), set_config('request.headers', $3, true),
  set_config('statement_timeout', $4, true)`

function identityOf({ role, claims, headers }: Caller, seconds: number): string[] {
  return [role, JSON.stringify({ ...claims, role }), JSON.stringify(headers ?? {}), `${seconds * 1000}ms`]
}

export async function openDatabase(options: { folder?: string; url?: string | null }): Promise<Database> {
  return shareOut(await (options.url ? openServer(options.url) : openEmbedded(options.folder)))
}

const READ_ONLY = '25006'
const DISK_FULL = {
  code: '53100',
  message:
    'The disk of the server is full, so this wasn’t saved. Tell whoever runs the server, and try again once there is room.',
  details: null,
  hint: null,
}

const TIDY_EVERY = 5 * 60_000
const A_DAY = (24 * 60 * 60_000) / TIDY_EVERY

/** Postgres inside this process: one connection, so transactions wait for each other. */
async function openEmbedded(folder: string | undefined): Promise<Engine> {
  if (folder) await mkdir(dirname(folder), { recursive: true })
  const letGo = folder ? await holdFolder(folder) : async () => {}
  if (folder && isFull(dirname(folder))) useReserve(folder)
  if (folder && !existsSync(folder)) await make(folder)
  const { lite, limit } = await openEngine(folder).catch((error) => {
    throw folder && isFull(dirname(folder))
      ? new StartFailure(
          `The disk is full, so Wrenfold can’t open its database in ${folder}. Make some room, then start again.`,
        )
      : error
  })
  const connection = (executor: Pick<PGlite, 'query' | 'exec'>): Connection => ({
    async query<T>(sql: string, values?: unknown[]) {
      const { rows, affectedRows } = await executor.query<T>(sql, values as any[])
      return { rows, count: affectedRows || rows.length }
    },
    execute: async (sql) => void (await executor.exec(sql)),
  })
  // Nothing else does it here: its log would grow for ever, and without knowing its tables it would read far too much of them.
  let tidied = 0
  const tidying = setInterval(() => {
    if (!folder || hasLittle(folder)) {
      if (tidied++ % A_DAY === 0) lite.exec('vacuum analyze').catch(() => {})
      lite.exec('checkpoint').catch(() => {})
    }
    if (folder) keepReserve(folder).catch(() => {})
  }, TIDY_EVERY).unref()
  // While the disk is full the database only reads, and takes writes again by itself once there is room.
  let full = false
  const withRoom = async <T>(work: () => Promise<T>): Promise<T> => {
    if (folder && isFull(folder) !== full) {
      full = !full
      if (full) {
        useReserve(folder)
        if (hasLittle(folder)) await lite.exec('checkpoint')
        full = isFull(folder)
      }
      await lite.exec(`set default_transaction_read_only = ${full}`)
    }
    return work().catch((error) => {
      throw full && error.code === READ_ONLY ? new Refusal(503, DISK_FULL) : error
    })
  }
  const direct = connection(lite)
  const together = <T>(work: (connection: Connection) => Promise<T>) => {
    const writes = full && mayWriteLittle(folder!)
    return lite.transaction(async (executor) => {
      if (writes) await executor.exec('set transaction read write')
      return work(connection(executor as any))
    }) as Promise<T>
  }
  const transaction = <T>(work: (connection: Connection) => Promise<T>) => withRoom(() => together(work))
  return {
    kind: 'embedded',
    query: (sql, values) =>
      withRoom(() => (full ? together((inner) => inner.query(sql, values)) : direct.query(sql, values))),
    execute: (sql) => withRoom(() => direct.execute(sql)),
    transaction,
    alone: (work) => work(),
    as: (caller, seconds, work) =>
      transaction(async (inner) => {
        await inner.query(BECOME, identityOf(caller, seconds))
        return limit && seconds ? limit.within(seconds, () => work(inner)) : work(inner)
      }),
    listen: (channel, hear) => lite.listen(channel, hear),
    async close() {
      clearInterval(tidying)
      await lite.close()
      await limit?.end()
      await letGo()
    },
  }
}

async function openEngine(folder: string | undefined): Promise<{ lite: PGlite; limit: TimeLimit | null }> {
  if (!folder) return { lite: await PGlite.create(), limit: null }
  try {
    const limit = await limitTime()
    return { lite: await openFolder(folder, limit), limit }
  } catch (error) {
    if (!(error instanceof Misfit)) throw error
    console.error(`This release of the embedded database can’t stop statements that take too long: ${error.message}`)
    return { lite: await openFolder(folder), limit: null }
  }
}

/** A database gets its name once it is whole: one whose making was interrupted can’t be opened. */
async function make(folder: string): Promise<void> {
  const making = `${folder}.new`
  await rm(making, { recursive: true, force: true })
  await (await openFolder(making)).close()
  await rename(making, folder)
}

const OLDEST_SERVER = 15

async function greet(pool: pg.Pool): Promise<void> {
  const ask = async () =>
    pool.query<{ version: string; name: string; spells: boolean }>(
      `select current_setting('server_version') as version, current_database() as name, lower('É') = 'é' as spells`,
    )
  const { rows } = await ask().catch((error) => {
    throw new StartFailure(
      `The Postgres server named in DATABASE_URL doesn’t let Wrenfold in: ${error.message || error.code}`,
    )
  })
  const { version, name, spells } = rows[0]!
  if (Number.parseInt(version, 10) < OLDEST_SERVER) {
    throw new StartFailure(
      `Wrenfold needs Postgres ${OLDEST_SERVER} or newer. The server named in DATABASE_URL has ${version}.`,
    )
  }
  if (spells) return
  throw new StartFailure(`The database ${name} only knows the letters of English: nobody would find “Élodie” by “élodie” in it. Make another one, and
put its backup into that if it has been in use:
createdb --encoding UTF8 --locale C.UTF-8 --template template0 NAME`)
}

/** Milliseconds that a connection waits for more work. A new one has to plan every question anew. */
const RESTING = 60 * 60_000

async function openServer(url: string): Promise<Engine> {
  // Statements that needn't wait for each other's answers travel together.
  const pool = new pg.Pool({ connectionString: url, max: 20, pipeline: true, idleTimeoutMillis: RESTING })
  pool.on('connect', (client) => {
    // One that breaks in the middle of its work fails the statement, which is where it is dealt with.
    client.on('error', () => {})
    // Compiling a sum takes longer than working it out.
    client.query(`set timezone to 'UTC'; set jit to off`).catch(() => {})
  })
  // A connection that breaks while it is idle is replaced by the next query.
  pool.on('error', () => {})
  await greet(pool)
  const connection = (executor: { query: pg.Pool['query'] }): Connection => ({
    async query<T>(sql: string, values?: unknown[]) {
      const { rows, rowCount } = await executor.query(sql, values)
      return { rows: rows as T[], count: rowCount ?? rows.length }
    },
    execute: async (sql) => void (await executor.query(sql)),
  })
  const transaction = async <T>(work: (connection: Connection) => Promise<T>, identity?: string[]): Promise<T> => {
    const client = await pool.connect()
    let broken: Error | undefined
    try {
      // Once the first of these fails, the database refuses the others; the work is waited for in any case,
      // so that none of its statements can follow the rollback.
      const steps = await Promise.allSettled([
        client.query('begin'),
        identity && client.query(BECOME, identity),
        work(connection(client as any)),
      ])
      for (const step of steps) if (step.status === 'rejected') throw step.reason
      await client.query('commit')
      return (steps[2] as PromiseFulfilledResult<T>).value
    } catch (error) {
      await client.query('rollback').catch((failure: Error) => {
        broken = failure
      })
      throw error
    } finally {
      client.release(broken)
    }
  }
  return {
    kind: 'server',
    ...connection(pool as any),
    transaction: (work) => transaction(work),
    as: (caller, seconds, work) => transaction(work, identityOf(caller, seconds)),
    async alone(work) {
      const client = await pool.connect()
      try {
        await client.query(`select pg_advisory_lock(hashtext('wrenfold'))`)
        return await work()
      } finally {
        // The lock ends with its connection.
        client.release(true)
      }
    },
    async listen(channel, hear) {
      let client: pg.Client
      let over = false
      const connect = async () => {
        client = new pg.Client({ connectionString: url })
        client.on('notification', (message) => hear(message.payload ?? ''))
        client.on('error', () => {})
        await client.connect()
        await client.query(`listen ${pg.escapeIdentifier(channel)}`)
        client.once('end', again)
      }
      // The server restarted, or the line broke: what was said meanwhile is lost, what comes next is heard.
      const again = () => void (over || setTimeout(() => connect().catch(again), 1000).unref())
      await connect()
      return () => {
        over = true
        return client.end()
      }
    },
    close: () => pool.end(),
  }
}
