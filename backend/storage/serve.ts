import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import type { StoredFile } from './files'

// What a browser may show by itself. Anything else could run as a page of ours, so it is saved instead;
// an image element shows it all the same.
const SHOWN =
  /^(image\/(png|jpeg|gif|webp|avif|bmp|heic|heif)|application\/pdf|text\/plain|(audio|video)\/[\w.+-]+)(;|$)/i

/** Answers a stored file, or the part of it that was asked for; players of videos ask for parts. */
export async function serveFile(
  request: Request,
  folder: string,
  name: string,
  { version, metadata }: StoredFile,
  { audience, download }: { audience: 'public' | 'private'; download: string | null },
): Promise<Response | null> {
  const type = metadata.mimetype
  const headers = new Headers({
    'content-type': type,
    'x-content-type-options': 'nosniff',
    'cache-control': `${audience}, ${metadata.cacheControl}`,
    'accept-ranges': 'bytes',
    etag: `"${version}"`,
  })
  if (download !== null || !SHOWN.test(type)) {
    headers.set('content-disposition', `attachment; filename*=UTF-8''${encodeName(download || name.split('/').pop()!)}`)
  }
  if (request.headers.get('if-none-match') === `"${version}"`) return new Response(null, { status: 304, headers })
  const file = await open(join(folder, version)).catch((error) => {
    if (error.code === 'ENOENT') return null
    throw error
  })
  if (!file) return null
  const { size } = await file.stat()
  const part = readRange(request.headers.get('range'), size)
  const { start, end } = part ?? { start: 0, end: size - 1 }
  headers.set('content-length', String(end - start + 1))
  if (part) headers.set('content-range', `bytes ${start}-${end}/${size}`)
  const status = part ? 206 : 200
  if (request.method === 'HEAD' || size === 0) {
    await file.close()
    return new Response(null, { status, headers })
  }
  return new Response(Readable.toWeb(file.createReadStream({ start, end })) as ReadableStream, { status, headers })
}

/** `bytes=0-99`, `bytes=100-` or `bytes=-100`; what can't be met is answered with the whole file. */
export function readRange(text: string | null, size: number): { start: number; end: number } | null {
  const [, first, last] = text?.match(/^bytes=(\d*)-(\d*)$/) ?? []
  if (!first && !last) return null
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return start <= end ? { start, end } : null
}

function encodeName(name: string): string {
  return encodeURIComponent(decodeAgain(name)).replace(/['()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)
}

/** The official client encodes the name of a download twice. */
function decodeAgain(name: string): string {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}
