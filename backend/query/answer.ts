import { Refusal } from '../http'
import type { Rows } from './size'

const ONE_ROW = 'application/vnd.pgrst.object+json'

/** Refuses when one row was asked for and another number came: inside the transaction, so that a write is undone. */
export function requireOne(request: Request, count: number): void {
  if (!wantsOne(request) || count === 1) return
  throw new Refusal(406, {
    code: 'PGRST116',
    message: 'Cannot coerce the result to a single JSON object',
    details: `The result contains ${count} rows`,
    hint: null,
  })
}

export function answerRows(
  request: Request,
  rows: Rows,
  { offset = 0, total = null, status = 200 }: { offset?: number; total?: number | null; status?: number } = {},
): Response {
  const one = wantsOne(request)
  return new Response(one ? rows[0] : listOf(rows), {
    status,
    headers: {
      'content-type': `${one ? ONE_ROW : 'application/json'}; charset=utf-8`,
      'content-range': `${rows.length ? `${offset}-${offset + rows.length - 1}` : '*'}/${total ?? '*'}`,
    },
  })
}

/** One text of all rows would take ten times as long: it is copied again on each step of its way out. */
function listOf(rows: Rows): Uint8Array<ArrayBuffer> {
  return Buffer.concat([
    Buffer.from('['),
    ...rows.map((row, place) => Buffer.from(place ? `,${row}` : row)),
    Buffer.from(']'),
  ])
}

function wantsOne(request: Request): boolean {
  return (request.headers.get('accept') ?? '').includes(ONE_ROW)
}
