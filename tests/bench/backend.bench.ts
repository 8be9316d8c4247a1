/*
 * Times two things against a floor of their own: reading customers over HTTP against the same
 * query through the driver, and a repeated `npm start` against the first one. Each part builds
 * what it needs inside one temporary folder and hands `compare` two functions, `floor` and
 * `measured`. The parts run one after the other, and the folder goes last, when the servers of
 * both have ended.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cp, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Context } from '../../backend/context'
import { openDatabase } from '../../backend/database'
import { idOf } from '../../backend/seed/world'
import { startServer } from '../../backend/server'
import { readSettings } from '../../backend/settings'
import { startPostgres } from '../../scripts/postgres.mjs'
import { tokenOf } from '../session'
import type { Compare } from './main'

export default async function backend(compare: Compare): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'wrenfold-bench-'))
  await reads(compare, folder)
  await starts(compare, folder)
  await rm(folder, { recursive: true })
}

/** On a Postgres server, with the rights of the same person. */
async function reads(compare: Compare, folder: string): Promise<void> {
  const postgres = startPostgres()
  const settings = readSettings({ PORT: '0', DATABASE_URL: postgres.url, WRENFOLD_DATA: join(folder, 'server') })
  const server = await startServer(settings, { pages: 'dist/app' })
  const context = server.context as Context
  const owner = idOf('owner')
  await context.database.query(`insert into profiles (id, role) values ($1, 'client')`, [owner])
  // Five times as many rows as one read takes, so the limit matters. The notes are 96 characters
  // long in each row.
  await context.database.query(
    `insert into customers (owner, name, email, phone, address, notes)
     select $1, 'Customer ' || n, 'customer' || n || '@example.com', '(403) 555-0142', n || ' Centre Street NW, Calgary', repeat('Call first. ', 8)
     from generate_series(1, 5000) n`,
    [owner],
  )
  // Gives the planner statistics for the new rows now, rather than leaving that to a background
  // run that could change the plan between measurements.
  await context.database.query('analyze')
  const driver = await openDatabase({ url: postgres.url })
  const caller = { role: 'authenticated', claims: { sub: owner } } as const
  // The driver's answers aren't packed either.
  const plain = { 'accept-encoding': 'identity' }
  const headers = { ...plain, apikey: context.keys.anon, authorization: `Bearer ${tokenOf(context, 'owner')}` }

  await compare('1,000 rows read through the interface, against the same query through the driver', 2, {
    floor: () =>
      driver.as(caller, (connection) => connection.query('select * from customers order by name limit 1000')),
    // Parsing the body belongs to the measurement, because the driver also ends with rows as
    // objects.
    measured: async () => (await fetch(`${server.url}/rest/v1/customers?order=name&limit=1000`, { headers })).json(),
  })

  // Both hold connections to Postgres, so they close before it stops.
  await driver.close()
  await server.close()
  postgres.stop()
}

/** In a copy of the sources, as somebody has it who just got them. */
async function starts(compare: Compare, folder: string): Promise<void> {
  const fresh = join(folder, 'fresh')
  const made = ['node_modules', 'dist', '.data', '.git']
  // Paths are compared whole and relative to the sources: 'dist' is left out, a 'dist' deeper down
  // would be copied.
  await cp('.', fresh, { recursive: true, filter: (path) => !made.includes(path) })
  const start = async () => {
    // `detached` gives npm a process group of its own. The negative pid below signals that whole
    // group, so the server that npm started ends too.
    const server = spawn('npm', ['start'], { cwd: fresh, env: { ...process.env, PORT: '0' }, detached: true })
    for await (const text of server.stdout) if (String(text).includes('is ready')) break
    process.kill(-server.pid!, 'SIGINT')
    // 'close' comes once the process has ended and its output streams are closed, so the next
    // start doesn't overlap with this one.
    await once(server, 'close')
  }
  // Both sides are the same function, and the difference lies in what the first run leaves in the
  // copy. Hence the floor has to run first, and just once.
  await compare('the second `npm start`, against the first', 0.3, { floor: start, measured: start, once: true })
}
