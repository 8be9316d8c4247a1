import { randomUUID } from 'node:crypto'
import type { Connection } from '../database'
import { countFor, isBehind, Refusal } from '../http'
import type { Query } from './service'
import { Turns } from './turns'

// A thousand rows may be a few kilobytes or, with photos and long notes in them, gigabytes; and until an answer has left, it is in
// the memory several times. So the database stops at a size. What is larger than usual is made again when its turn comes.

const MB = 1024 * 1024
export const USUAL = 4 * MB
const LARGEST = 32 * MB
/** The requests of one person go on together as those of a page do; whoever sends hundreds waits by themselves. */
const requests = new Turns({ together: Number.POSITIVE_INFINITY, each: 8, waiting: 500 })
const largeAnswers = new Turns({ together: 2, each: 1, waiting: 20 })

const BUSY = {
  code: '429',
  message: 'You are asking for a lot at once. Wait for what is on its way, then try again.',
  details: null,
  hint: null,
}
const TOO_MUCH = {
  code: '413',
  message: 'This is too much for one answer. Ask for fewer records at once.',
  details: null,
  hint: null,
}

/** Each row as the JSON that the database built; it passes through untouched. */
export type Rows = string[]

/** Runs a statement that answers one column called `json`; `before` is what stands in front of it. */
export async function fetchRows(
  connection: Connection,
  { most }: Query,
  sql: string,
  values: unknown[],
  before = '',
): Promise<{ rows: Rows; count: number }> {
  const { rows, count } = await connection.query<{ json: string }>(
    // Each row is made once, which "offset" sees to, and kept nowhere.
    `${before} select case when coalesce(sum(octet_length(json)) over (rows unbounded preceding), 0) <= ${most} then json else wf.refuse_size() end as json
     from (${sql} offset 0) made`,
    values,
  )
  return { rows: rows.map(({ json }) => json), count }
}

const isTooLarge = (error: unknown) => (error as { code?: string }).code === 'WF413'

/** Answers a request in its person's turn, and one whose answer is large once more when there is room for it. */
export async function inSize(query: Query, answer: (query: Query) => Promise<Response>): Promise<Response> {
  const { caller, sender } = query
  // Strangers who may come from anywhere have nothing in common.
  const who = String(caller.claims.sub ?? (sender.isCrowd ? randomUUID() : sender.address))
  if (isBehind(who) || requests.isFull(who)) throw new Refusal(429, BUSY)
  const endRequest = await requests.begin(who)
  try {
    return countFor(who, await answer(query))
  } catch (error) {
    if (!isTooLarge(error)) throw error
  } finally {
    endRequest()
  }
  if (largeAnswers.isFull(who)) throw new Refusal(429, BUSY)
  query.most = LARGEST
  const end = await largeAnswers.begin(who)
  try {
    return countFor(who, await answer(query), end)
  } catch (error) {
    end()
    throw isTooLarge(error) ? new Refusal(413, TOO_MUCH) : error
  }
}
