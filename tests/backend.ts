import { randomUUID } from 'node:crypto'
import { cpSync, existsSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import type { Server } from 'node:http'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { inject, onTestFinished } from 'vitest'
import WebSocket from 'ws'
import type { Context } from '../backend/context'
import { openDatabase } from '../backend/database'
import { type Demo, firm, idOf } from '../backend/seed/world'
import { startServer } from '../backend/server'
import { readSettings } from '../backend/settings'
import type { Database as Tables } from '../src/core/tables'
import { tokenOf } from './session'

export { idOf } from '../backend/seed/world'
export { tokenOf } from './session'
export { PASSWORD } from './setup'

export type Client = SupabaseClient<Tables>

export interface TestBackend {
  server: Server
  url: string
  context: Context
  /** The official client, signed in as a demo person, or as nobody. `actFor` names the business in `x-wf-as`. */
  client(who?: Demo, options?: { actFor?: string }): Client
  /** SQL with the rights of the database's owner, to prepare and to look. */
  sql<T = Record<string, any>>(text: string, values?: unknown[]): Promise<T[]>
  close(): Promise<void>
}

/**
 * A backend of its own with the demo in it, on a free port. Pages are served from the last build, or from TEST_PAGES.
 * With TEST_DATABASE_URL (a Postgres server) it runs there, in a database of its own.
 */
export async function startBackend(environment: Record<string, string> = {}): Promise<TestBackend> {
  const data = await mkdtemp(join(tmpdir(), 'wrenfold-'))
  const server = process.env.TEST_DATABASE_URL
  const name = `wrenfold_${randomUUID().slice(0, 8)}`
  let databaseUrl = ''
  if (server) {
    const admin = await openDatabase({ url: server })
    await admin.query(`create database ${name} template wrenfold_prepared`)
    await admin.close()
    databaseUrl = Object.assign(new URL(server), { pathname: `/${name}` }).href
  } else {
    cpSync(inject('prepared'), join(data, 'database'), { recursive: true })
  }
  const settings = readSettings({
    PORT: '0',
    WRENFOLD_DATA: data,
    DATABASE_URL: databaseUrl,
    WRENFOLD_STAND_INS: '1',
    ...environment,
  })
  settings.port = 0
  const pages = process.env.TEST_PAGES ?? (existsSync('dist/app') ? 'dist/app' : 'public')
  const running = await startServer(settings, {
    pages: resolve(pages),
    // On a Monday the owner's mail would come between those that a test waits for.
    prepare: async ({ query }) => {
      await query('insert into wf.owner_digests values (wf.latest_monday(), now()) on conflict do nothing')
    },
  })
  const context = running.context as Context
  // The server works in the test's own process: while that is busy, a connection that ends is still used.
  running.server.keepAliveTimeout = 600_000
  if (LATEST) answerLate(running.server)
  return {
    server: running.server,
    url: running.url,
    context,
    client(who, { actFor } = {}) {
      return createClient<Tables>(running.url, context.keys.anon, {
        auth: { persistSession: false, autoRefreshToken: false, detectSessionInUrl: false },
        global: { headers: actFor ? { 'x-wf-as': actFor } : {} },
        realtime: { transport: WebSocket as any },
        ...(who && { accessToken: async () => tokenOf(context, who) }),
      })
    },
    sql: async <T>(text: string, values?: unknown[]) => (await context.database.query<T>(text, values)).rows,
    async close() {
      await running.close()
      await rm(data, { recursive: true, force: true })
      if (server) {
        const admin = await openDatabase({ url: server })
        await admin.query(`drop database ${name} with (force)`)
        await admin.close()
      }
    },
  }
}

/** With TEST_DELAY=1500 half of what a browser asks waits up to so many milliseconds: what only works on a fast server fails. */
const LATEST = Number(process.env.TEST_DELAY || 0)

function answerLate(server: Server): void {
  const answers = server.listeners('request')
  server.removeAllListeners('request')
  server.on('request', (request, response) => {
    const isAsked = request.headers['sec-fetch-mode'] === 'cors' && request.url?.includes('/v1/')
    const late = isAsked ? Math.max(0, Math.random() * 2 - 1) * LATEST : 0
    setTimeout(() => answers.forEach((answer) => void answer(request, response)), late)
  })
}

/** A backend for one test, gone when the test is over. */
export async function backendForTest(environment?: Record<string, string>): Promise<TestBackend> {
  const backend = await startBackend(environment)
  onTestFinished(() => backend.close())
  return backend
}

/** Makes the demo's affiliate one of an agent's people, who may look at the demo business and change nothing. */
export async function addLooker({ sql }: TestBackend): Promise<void> {
  await sql(
    `with looker as (insert into agency_staff (agency_user_id, user_id, email, role, status)
       values ($1, $2, 'looks@demo.test', 'viewer', 'active') returning id)
     insert into agency_staff_clients (staff_id, client_id) select id, $3 from looker`,
    [idOf('agent'), idOf('affiliate'), firm],
  )
}

/** Makes the office's person one who sees no money. */
export async function hideMoney({ sql }: TestBackend): Promise<void> {
  await sql(`update private.profiles set staff_role = 'staff' where id = $1`, [idOf('office')])
}

/** Lets the days of the demo business be those of this machine, at any hour. */
export async function keepDays({ sql }: TestBackend): Promise<void> {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  await sql('update client_settings set time_zone = $1 where client_id = $2', [timeZone, firm])
}

/** Sets terms of pay as if they had held from the start. */
export async function payAlways(
  { sql }: TestBackend,
  terms: Record<string, unknown>,
  ...people: string[]
): Promise<void> {
  const changes = Object.keys(terms).map((name, at) => `${name} = $${at + 2}`)
  await sql(`update private.profiles set ${changes.join(', ')} where id = any ($1)`, [people, ...Object.values(terms)])
  await sql(`update private.profiles set earlier_pay = '[]' where id = any ($1)`, [people])
}
