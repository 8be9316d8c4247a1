/*
 * Answers the storage calls that the official client makes: opening, uploading, signing and
 * deleting files. A request is matched to a handler by its method and the shape of its path, and
 * an error of a handler is reworded for the client on its way out. What a caller does with rows
 * runs under their own rights in the database, while buckets, public files and links without a
 * maker are read by the service itself. Storing and deleting both end with a sweep of the disk.
 */
import { html } from '../../src/core/html'
import type { Context, Service } from '../context'
import type { Caller } from '../database'
import { json, Refusal, readJson } from '../http'
import { notePage } from '../providers/page'
import { refusalOf } from '../query/errors'
import { makeToken, readToken } from '../tokens'
import { findFile, type Placed, type StoredFile, storeFile, sweep, writeRow } from './files'
import { serveFile } from './serve'
import { readUpload } from './upload'

interface Call {
  request: Request
  url: URL
  caller: Caller
  context: Context
  bucket: string
  /** The path inside the bucket; missing where a call is about several files. */
  name?: string
}

/** What a bucket takes when it doesn't say so itself. */
const LARGEST_FILE = 50 * 1024 * 1024
/** Seconds that a link can last: a mail's reader may look at its photos weeks later. */
const LONGEST_LINK = 90 * 24 * 3600

const HANDLERS = new Map<string, (call: Required<Call>) => Promise<Response>>([
  ['GET /public/*/*', openPublic],
  ['GET /sign/*/*', openSigned],
  ['GET /*/*', openOwn],
  ['GET /authenticated/*/*', openOwn],
  ['POST /*/*', upload],
  ['PUT /*/*', upload],
  ['POST /sign/*/*', signOne],
  ['POST /sign/*', signSeveral],
  ['DELETE /*', remove],
])

export const storage: Service = async (request, { path, url, caller, context }) => {
  const [, kind = '', bucket, name] =
    decodeURIComponent(path).match(/^\/object(\/(?:public|sign|authenticated))?\/([^/]+)(?:\/(.+))?$/s) ?? []
  // HEAD shares the handlers of GET; serveFile leaves out the body by looking at the request
  // itself.
  const method = request.method === 'HEAD' ? 'GET' : request.method
  const handle = bucket && HANDLERS.get(`${method} ${kind}/*${name ? '/*' : ''}`)
  if (!handle) throw refuse(404, 'not_found', 'There is no such call')
  try {
    // Without `await`, a handler's rejection would slip past the `catch` and reach the client
    // unworded.
    return await handle({ request, url, caller, context, bucket, name: name ?? '' })
  } catch (error) {
    throw inOwnWords(refusalOf(error, caller))
  }
}

async function openPublic(call: Required<Call>): Promise<Response> {
  const { context, bucket, name } = call
  const { isPublic } = await findBucket(call)
  // A bucket that isn't public gives the same 404 as a missing file, so the answer doesn't tell
  // which it was.
  return deliver(call, isPublic ? await findFile(context.database, bucket, name) : undefined, 'public')
}

const GONE = [
  'This file is gone',
  'It has been deleted since this link was made, or whoever made the link may no longer see it.',
] as const
const EXPIRED = [
  'This link has expired',
  'Links to files work for a short while. Go back to where you found it and open the file again.',
] as const

async function openSigned(call: Required<Call>): Promise<Response> {
  const { request, url, context, bucket, name } = call
  const claims = readToken(url.searchParams.get('token') ?? '', context.secret)
  // The signature alone isn't enough: the token must name this very file. An unreadable token
  // gives undefined here, which equals no path.
  const isValid = claims?.file === `${bucket}/${name}`
  const file = isValid ? await findFor(context, claims.by, bucket, name) : undefined
  // People follow these links from pages that have stood open for a while.
  if (!file && request.headers.get('accept')?.includes('text/html')) {
    const [title, text] = isValid ? GONE : EXPIRED
    return notePage(title, html`<p>${text}</p>`, 404)
  }
  // A bad token ends here with 400. A good one whose file is gone goes on to `deliver` and gets
  // 404.
  if (!isValid) throw refuse(400, 'InvalidJWT', 'This link has expired. Open the file again.')
  return deliver(call, file, 'private')
}

/** What somebody has shared stays open for as long as they may see it themselves. */
function findFor({ database }: Context, person: unknown, bucket: string, name: string) {
  // Links without a maker, such as those in sent mails, are read without anybody's rights.
  if (!person) return findFile(database, bucket, name)
  const maker: Caller = { role: 'authenticated', claims: { sub: person } }
  return database.as(maker, (connection) => findFile(connection, bucket, name))
}

async function openOwn(call: Required<Call>): Promise<Response> {
  const { context, caller, bucket, name } = call
  const file = await context.database.as(caller, (connection) => findFile(connection, bucket, name))
  return deliver(call, file, 'private')
}

async function deliver(call: Required<Call>, file: StoredFile | undefined, audience: 'public' | 'private') {
  const { request, url, context, name } = call
  const download = url.searchParams.get('download')
  const response = file && (await serveFile(request, context.files, name, file, { audience, download }))
  // Reached in two cases: no row was found, or serveFile found no bytes on the disk for it.
  if (!response) throw refuse(404, 'not_found', 'Object not found')
  return response
}

async function upload(call: Required<Call>): Promise<Response> {
  const { request, caller, context, bucket, name } = call
  // The signs that the hosted service allows, and no step out of the folder.
  if (!/^[\w!.*'() &$@=;:+,/-]+$/.test(name) || name.split('/').some((part) => /^\.{0,2}$/.test(part))) {
    throw refuse(400, 'InvalidKey', `Invalid key: ${name}`)
  }
  const { sizeLimit, types } = await findBucket(call)
  const place: Placed = {
    bucket,
    name,
    owner: (caller.claims.sub as string | undefined) ?? null,
    replace: request.method === 'PUT' || request.headers.get('x-upsert') === 'true',
  }
  // Must come before readUpload, so that a caller without the right is refused before the body is
  // read and held.
  await requireRight(call, place)
  const file = await readUpload(request, sizeLimit ?? LARGEST_FILE)
  if (types && !types.some((type) => new RegExp(`^${type.replaceAll('*', '.+')}$`).test(file.type.split(';')[0]!))) {
    throw refuse(415, 'invalid_mime_type', `mime type ${file.type} is not supported`)
  }
  const id = await storeFile(context.files, place, file, (work) => context.database.as(caller, work))
  // Clears the bytes of a version that this upload has just replaced.
  await sweep(context.database, context.files)
  return json({ Id: id, Key: `${bucket}/${name}` })
}

/** Tries the row before a byte of the file is taken in. */
async function requireRight({ request, caller, context }: Call, place: Placed): Promise<void> {
  // Thrown on purpose to leave the trial without keeping its row. It is compared by identity
  // below, so a real refusal still gets through.
  const undo = new Error('Only tried')
  try {
    await context.database.as(caller, async (connection) => {
      // The body is unread, so its announced length stands in for the size, and a missing one
      // counts as 0. For a form it is somewhat more than the file itself.
      await writeRow(connection, place, null, { size: Number(request.headers.get('content-length') ?? 0) })
      throw undo
    })
  } catch (error) {
    if (error !== undo) throw error
  }
}

async function signOne(call: Required<Call>): Promise<Response> {
  const { expiresIn } = (await readJson(call.request)) ?? {}
  const [signed] = await sign(call, [call.name], expiresIn)
  if (!signed?.signedURL) throw refuse(404, 'not_found', 'Object not found')
  return json({ signedURL: signed.signedURL })
}

async function signSeveral(call: Required<Call>): Promise<Response> {
  const { expiresIn, paths } = (await readJson(call.request)) ?? {}
  return json(await sign(call, readPaths(paths), expiresIn))
}

/** Addresses that open a file for a while without a sign-in: only of files that the caller may read. */
async function sign({ caller, context, bucket }: Call, names: string[], expiresIn: unknown) {
  // Also turns away a missing value, a number sent as text and NaN, which fails both comparisons.
  if (typeof expiresIn !== 'number' || !(expiresIn > 0 && expiresIn <= LONGEST_LINK)) {
    throw refuse(400, 'InvalidRequest', `expiresIn is a number of seconds from 1 to ${LONGEST_LINK}`)
  }
  const { rows } = await context.database.as(caller, (connection) => {
    return connection.query('select name from storage.objects where bucket_id = $1 and name = any ($2)', [
      bucket,
      names,
    ])
  })
  const readable = new Set(rows.map(({ name }) => name))
  // Goes by the names asked for, not the rows found, so the answer keeps their order and has an
  // entry for each, repeated ones included.
  return names.map((path) => {
    if (!readable.has(path)) {
      const error = 'Either the object does not exist or you do not have access to it'
      return { path, signedURL: null, error }
    }
    return { path, signedURL: signedPath(bucket!, path, expiresIn, context.secret, caller.claims.sub), error: null }
  })
}

/** Where somebody without a sign-in opens a file for so many seconds; `by` has made the link. */
export function signedPath(bucket: string, path: string, seconds: number, secret: Uint8Array, by?: unknown): string {
  // Rounded down to whole seconds: at 1000.9 seconds, a link for 60 ends at 1060.
  const exp = Math.floor(Date.now() / 1000 + seconds)
  return `/object/sign/${bucket}/${path}?token=${makeToken({ file: `${bucket}/${path}`, exp, by }, secret)}`
}

/** The photos in a mail are its reader's: they stay when whoever wrote it leaves the business. */
export function withLastingPhotos(mail: string, writer: string, secret: Uint8Array): string {
  return mail.replace(/(?<=\?token=)[\w-]+\.[\w-]+\.[\w-]+/g, (token) => {
    // An unreadable token gives an empty object, whose `by` doesn't match the writer, so it stays
    // as it was. Otherwise all but `by` is carried into the new token. Links made by others keep
    // their maker.
    const { by, ...given } = readToken(token, secret) ?? {}
    return by === writer ? makeToken(given, secret) : token
  })
}

async function remove({ request, caller, context, bucket }: Required<Call>): Promise<Response> {
  const names = readPaths((await readJson(request))?.prefixes)
  // Only rows that the caller may delete come back; the others are passed over without an error.
  const { rows } = await context.database.as(caller, (connection) => {
    return connection.query(
      'delete from storage.objects where bucket_id = $1 and name = any ($2) returning id, bucket_id, name, metadata',
      [bucket, names],
    )
  })
  await sweep(context.database, context.files)
  return json(rows)
}

async function findBucket({ context, bucket }: Call) {
  // Read without the caller's rights, so an upload learns the limits of a bucket whoever sends it.
  // The cast to float8 makes the limit arrive as a number, not as the text that drivers often make
  // of a bigint.
  const { rows } = await context.database.query<{
    isPublic: boolean
    sizeLimit: number | null
    types: string[] | null
  }>(
    `select public as "isPublic", file_size_limit::float8 as "sizeLimit", allowed_mime_types as types
    from storage.buckets where id = $1`,
    [bucket],
  )
  if (!rows[0]) throw refuse(404, 'Bucket not found', 'Bucket not found')
  return rows[0]
}

function readPaths(paths: unknown): string[] {
  if (Array.isArray(paths) && paths.length <= 1000 && paths.every((path) => typeof path === 'string')) return paths
  throw refuse(400, 'InvalidRequest', 'Expected a list of at most 1,000 paths')
}

function refuse(status: number, error: string, message: string): Refusal {
  return new Refusal(status, { statusCode: String(status), error, message })
}

/** Refusals of the database, as the client of this service expects them. */
function inOwnWords(error: unknown): unknown {
  // A body with a `statusCode` already has the shape that the client expects, as everything from
  // `refuse` does.
  if (!(error instanceof Refusal) || error.body.statusCode) return error
  const { code, message } = error.body
  // PostgreSQL's code for missing privileges, which row-level security uses too; 23505 below is a
  // broken unique constraint, here a name already taken.
  if (code === '42501') return refuse(403, 'Unauthorized', message)
  if (code === '23505') return refuse(409, 'Duplicate', 'The resource already exists')
  return refuse(error.status, code ?? 'InvalidRequest', message)
}
