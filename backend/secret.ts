import { createHmac, randomBytes } from 'node:crypto'
import { readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Database } from './database'
import { state } from './schema'
import { StartFailure } from './start-failure'

/**
 * What sign-ins and keys rest on. It is made at the first start and lies in the data folder, beside the stored files. A database
 * on a server of its own remembers whose it is: beside another folder every other sign-in would fail, and the files would be
 * missing.
 */
export async function keptSecret(folder: string, database: Database): Promise<Uint8Array> {
  const file = join(folder, 'secret')
  const kept = await readFile(file).catch((error) => {
    if (error.code === 'ENOENT') return null
    throw new StartFailure(damaged(file, error.message))
  })
  if (kept && kept.length !== 32) throw new StartFailure(damaged(file, `it has ${kept.length} bytes, not 32`))
  const secret = kept ?? randomBytes(32)
  const mark = createHmac('sha256', secret).update('folder').digest('base64url')
  if (database.kind === 'server') {
    const { rows } = await database.query<{ value: string }>(`select value from local.facts where name = 'folder'`)
    if (rows[0] && rows[0].value !== mark) throw new StartFailure(strange(folder))
  }
  if (secret !== kept) {
    await writeFile(`${file}.new`, secret, { mode: 0o600 })
    await rename(`${file}.new`, file)
  }
  await state(database, 'folder', mark)
  return secret
}

const damaged = (
  file: string,
  reason: string,
) => `Wrenfold can’t use ${file}, which sign-ins and saved keys rest on: ${reason}.
Put it back from the backup. If there is none, delete it: then everybody signs in anew, and keys are entered again.`

const strange = (
  folder: string,
) => `The database named in DATABASE_URL goes with another data folder than ${folder}: its files and keys are there.
Name that folder in the setting WRENFOLD_DATA, or copy it here, from the backup if need be. Several servers share one.
If it is lost, this makes do without: psql "$DATABASE_URL" -c "delete from local.facts where name = 'folder'"`
