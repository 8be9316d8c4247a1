/*
 * Keeps each upload in two places: its bytes in a folder under a random name, and the rest in a
 * row of storage.objects whose `version` is that name. Bytes are written before the row, so a row
 * never names a file still being written. Reading goes the other way, from bucket and name through
 * the row to the version. Versions listed in local.dropped_files are cleared by the sweep, which
 * the service calls after it stores or deletes.
 */
import { randomUUID } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Connection, Database } from '../database'
import { Refusal } from '../http'
import { isScarce } from '../room'
import type { Upload } from './upload'

export interface StoredFile {
  /** The name of the file on the disk. */
  version: string
  metadata: { mimetype: string; size: number; cacheControl: string }
}

/** Where a file goes. */
export interface Placed {
  bucket: string
  name: string
  owner: string | null
  /** Whether a file that is there already gives way. */
  replace: boolean
}

/** Writes the file to the disk and then its row, with the rights of `run`; a file without a row doesn't stay. */
export async function storeFile(
  folder: string,
  place: Placed,
  { body, type, keep }: Upload,
  run: (work: (connection: Connection) => Promise<void>) => Promise<void>,
): Promise<string> {
  if (isScarce(folder, body.length)) {
    const message = 'The disk of the server is almost full, so this file wasn’t kept. Tell whoever runs the server.'
    throw new Refusal(507, { statusCode: '507', error: 'InsufficientStorage', message })
  }
  const version = randomUUID()
  const metadata = { mimetype: type, size: body.length, cacheControl: `max-age=${keep}` }
  try {
    // `wx` fails rather than write over an existing file, and `flush` puts the bytes on the disk
    // before a row can name them.
    await writeFile(join(folder, version), body, { flag: 'wx', flush: true })
    await run((connection) => writeRow(connection, place, version, metadata))
  } catch (error) {
    // With `force`, a file that was never created raises no error here that would hide the first
    // one.
    await rm(join(folder, version), { force: true })
    throw error
  }
  return version
}

/**
 * A null version makes a row without bytes, which findFile passes over.
 */
export async function writeRow(
  connection: Connection,
  { bucket, name, owner, replace }: Placed,
  version: string | null,
  metadata: object,
): Promise<void> {
  const columns = ['owner', 'owner_id', 'version', 'metadata', 'updated_at']
  const replacing = columns.map((column) => `${column} = excluded.${column}`).join(', ')
  await connection.query(
    `insert into storage.objects (bucket_id, name, owner, owner_id, version, metadata)
    values ($1, $2, $3, $4, $5, $6) ${replace ? `on conflict (bucket_id, name) do update set ${replacing}` : ''}`,
    [bucket, name, owner, owner, version, JSON.stringify(metadata)],
  )
}

export async function findFile(connection: Connection, bucket: string, name: string): Promise<StoredFile | undefined> {
  const { rows } = await connection.query<StoredFile>(
    'select version, metadata from storage.objects where bucket_id = $1 and name = $2 and version is not null',
    [bucket, name],
  )
  return rows[0]
}

/** Removes from the disk what no row speaks of any more. */
export async function sweep(database: Database, folder: string): Promise<void> {
  const { rows } = await database.query<{ version: string }>('select version from local.dropped_files limit 1000')
  for (const { version } of rows) {
    // The file goes before its entry: after a stop between the two, the next sweep finds the entry
    // again and `force` lets the missing file pass.
    await rm(join(folder, version), { force: true })
    await database.query('delete from local.dropped_files where version = $1', [version])
  }
}
