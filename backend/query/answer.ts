import { Refusal } from '../http'

/** What a statement answers: its rows as the JSON that the database built. */
export interface Found {
  /** The rows, separated by commas. */
  body: string | null
  rows: number
  /** All rows that fulfil the conditions, when that was asked. */
  total?: number | null
}

const ONE_ROW = 'application/vnd.pgrst.object+json'

/** SQL that turns the rows of `found` into what `Found` says. */
export const PACKED = `string_agg(row_to_json(found)::text, ',') as body, count(*)::int as rows`

/** Refuses when one row was asked for and another number came: inside the transaction, so that a write is undone. */
export function checkRows(request: Request, { rows }: Found): void {
  if (!wantsOne(request) || rows === 1) return
  throw new Refusal(406, {
    code: 'PGRST116',
    message: 'Cannot coerce the result to a single JSON object',
    details: `The result contains ${rows} rows`,
    hint: null,
  })
}

export function answerRows(
  request: Request,
  found: Found,
  { offset = 0, status = 200, single = wantsOne(request) }: { offset?: number; status?: number; single?: boolean } = {},
): Response {
  const total = found.total ?? null
  if (total !== null && offset > total) {
    throw new Refusal(416, {
      code: 'PGRST103',
      message: 'Requested range not satisfiable',
      details: `An offset of ${offset} was requested, but there are only ${total} rows.`,
      hint: null,
    })
  }
  const text = found.body ?? ''
  return new Response(request.method === 'HEAD' ? null : single ? text : `[${text}]`, {
    status: total !== null && found.rows < total ? 206 : status,
    headers: {
      'content-type': `${wantsOne(request) ? ONE_ROW : 'application/json'}; charset=utf-8`,
      'content-range': `${found.rows ? `${offset}-${offset + found.rows - 1}` : '*'}/${total ?? '*'}`,
    },
  })
}

function wantsOne(request: Request): boolean {
  return (request.headers.get('accept') ?? '').includes(ONE_ROW)
}
