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
  const text = await readBody(request, limit + FORM, TOO_LARGE)
  const form = await new Response(text as unknown as BodyInit, { headers: { 'content-type': type } })
    .formData()
    .catch(() => null)
  const file = [...(form?.values() ?? [])].find((value) => value instanceof File)
  if (!file)
    throw new Refusal(400, { statusCode: '400', error: 'InvalidRequest', message: 'There is no file in the form' })
  if (file.size > limit) throw new Refusal(413, TOO_LARGE)
  const keep = Number(form!.get('cacheControl'))
  return {
    body: new Uint8Array(await file.arrayBuffer()),
    type: typeOf(file.type),
    keep: Number.isSafeInteger(keep) ? keep : 0,
  }
}

function typeOf(text: string): string {
  return /^[\w.+-]+\/[\w.+-]+(;[\w\s="'.+-]*)?$/.test(text) ? text.toLowerCase() : 'application/octet-stream'
}
