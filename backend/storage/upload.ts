import { Refusal, readBody } from '../http'

export interface Upload {
  body: Uint8Array
  type: string
  /** Seconds that a browser may keep the file. */
  keep: number
}

/** Room for the form around a file. */
const FORM = 64 * 1024
const TOO_LARGE = {
  statusCode: '413',
  error: 'Payload too large',
  message: 'The object exceeded the maximum allowed size',
}

/** Reads the file from the body, which is the file itself or a form with the file in it. */
export async function readUpload(request: Request, limit: number): Promise<Upload> {
  const type = request.headers.get('content-type') ?? ''
  if (!type.startsWith('multipart/form-data')) {
    const keep = request.headers.get('cache-control')?.match(/max-age=(\d+)/)?.[1]
    return { body: await readBody(request, limit, TOO_LARGE), type: typeOf(type), keep: Number(keep ?? 0) }
  }
  const parts = partsOf(await readBody(request, limit + FORM, TOO_LARGE), type)
  const file = parts.find(({ head }) => /; filename=/i.test(head))
  if (!file)
    throw new Refusal(400, { statusCode: '400', error: 'InvalidRequest', message: 'There is no file in the form' })
  if (file.content.length > limit) throw new Refusal(413, TOO_LARGE)
  const keep = Number(parts.find(({ head }) => head.includes('name="cacheControl"'))?.content)
  return {
    body: file.content,
    type: typeOf(file.head.match(/^content-type: *(.+)$/im)?.[1] ?? ''),
    keep: Number.isSafeInteger(keep) ? keep : 0,
  }
}

/** Node's own reader of forms takes half a minute for one of a million parts, and nobody else is answered meanwhile. */
const MOST_PARTS = 10

function partsOf(form: Buffer, type: string): { head: string; content: Buffer }[] {
  const boundary = `--${type.match(/boundary="?([^";]+)/i)?.[1]}`
  const parts = []
  let start = form.indexOf(boundary)
  while (start >= 0 && parts.length < MOST_PARTS) {
    const middle = form.indexOf('\r\n\r\n', start)
    const end = form.indexOf(`\r\n${boundary}`, middle + 4)
    if (middle < 0 || end < 0) break
    parts.push({
      head: form.toString('utf8', start, Math.min(middle, start + FORM)),
      content: form.subarray(middle + 4, end),
    })
    start = end + 2
  }
  return parts
}

function typeOf(text: string): string {
  return /^[\w.+-]+\/[\w.+-]+(;[\w\s="'.+-]*)?$/.test(text) ? text.toLowerCase() : 'application/octet-stream'
}
