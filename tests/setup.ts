import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { mkdir, readdir, rename, rm, stat, utimes } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { openDatabase } from '../backend/database'
import { applySchema, schemaVersion } from '../backend/schema'
import { plantDemo } from '../backend/seed/demo'
import { readSettings } from '../backend/settings'

const KEPT = resolve('node_modules/.cache/wrenfold')
/** A copy that no test has asked for within an hour is of an older schema or was never finished. */
const UNUSED = 3_600_000
/** What the demo has going on, such as a lone worker's timer, is overdue some hours later. */
const thisHour = new Date().toISOString().slice(0, 13)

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
  // The last run's may be of an older schema.
  await admin.query('drop database if exists wrenfold_prepared')
  await admin.query('create database wrenfold_prepared')
  await admin.close()
  const database = await openDatabase({ url: Object.assign(new URL(server), { pathname: '/wrenfold_prepared' }).href })
  await applySchema(database)
  await plantDemo(database, readSettings({ WRENFOLD_DEMO_PASSWORD: PASSWORD }))
  await database.close()
}

/** A database with schema and demo, made once for both and for this hour; tests work on copies of it. */
export async function preparedDatabase(): Promise<string> {
  const folder = join(KEPT, `${schemaVersion}-${seedVersion()}-${thisHour}`)
  if (existsSync(folder)) {
    await utimes(folder, new Date(), new Date())
    return folder
  }
  await mkdir(KEPT, { recursive: true })
  const making = `${folder}.${process.pid}`
  const database = await openDatabase({ folder: making })
  await applySchema(database)
  await plantDemo(database, readSettings({ WRENFOLD_DEMO_PASSWORD: PASSWORD }))
  await database.close()
  for (const name of await readdir(KEPT)) {
    const other = join(KEPT, name)
    // Another run may have moved it away by now.
    const asked = await stat(other).catch(() => null)
    if (asked && Date.now() - asked.mtimeMs > UNUSED) await rm(other, { recursive: true, force: true })
  }
  // Somebody else's copy that was finished first is as good.
  await rename(making, folder).catch(() => rm(making, { recursive: true }))
  return folder
}
