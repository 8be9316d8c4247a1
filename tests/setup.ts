import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { openDatabase } from '../backend/database'
import { applySchema, schemaVersion } from '../backend/schema'
import { plantDemo } from '../backend/seed/demo'
import { readSettings } from '../backend/settings'

const KEPT = resolve('node_modules/.cache/wrenfold')
const today = new Date().toISOString().slice(0, 10)

/** Every sign-in of the demo has this password in tests. */
export const PASSWORD = 'correct-horse-1'

function seedVersion(): string {
  const seeds = createHash('sha256')
  for (const name of readdirSync('backend/seed').sort()) seeds.update(readFileSync(join('backend/seed', name)))
  return seeds.digest('hex').slice(0, 12)
}

/** The same on a Postgres server, as the template that each test's own database is made from. */
export async function preparedTemplate(server: string): Promise<void> {
  const admin = await openDatabase({ url: server })
  await admin.query('create database wrenfold_prepared')
  await admin.close()
  const database = await openDatabase({ url: Object.assign(new URL(server), { pathname: '/wrenfold_prepared' }).href })
  await applySchema(database)
  await plantDemo(database, readSettings({ WRENFOLD_DEMO_PASSWORD: PASSWORD }))
  await database.close()
}

/** A database with schema and demo, made once for both and for this day; tests work on copies of it. */
export async function preparedDatabase(): Promise<string> {
  const folder = join(KEPT, `${schemaVersion}-${seedVersion()}-${today}`)
  if (existsSync(folder)) return folder
  await mkdir(KEPT, { recursive: true })
  const making = `${folder}.${process.pid}`
  const database = await openDatabase({ folder: making })
  await applySchema(database)
  await plantDemo(database, readSettings({ WRENFOLD_DEMO_PASSWORD: PASSWORD }))
  await database.close()
  for (const old of await readdir(KEPT)) {
    if (!old.includes('.') && !old.includes(today)) await rm(join(KEPT, old), { recursive: true, force: true })
  }
  // Somebody else's copy that was finished first is as good.
  await rename(making, folder).catch(() => rm(making, { recursive: true }))
  return folder
}
