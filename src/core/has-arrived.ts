import { supa } from './client'
import { isConnectionLost } from './failure'
import type { Database } from './tables'

type Table = keyof Database['public']['Tables'] & string

/** Whether a record is stored though the answer to it got lost: whoever enters it again would have it twice. */
export async function hasArrived(table: Table, id: string, error: { message: string } | null): Promise<boolean> {
  return error !== null && isConnectionLost(error.message) && isStored(table, id)
}

/** For a call that is carried out once however often it is sent: without an answer it is sent once more. */
export async function answered<Answer extends { error: { message: string } | null }>(
  call: () => PromiseLike<Answer>,
): Promise<Answer> {
  const answer = await call()
  return answer.error && isConnectionLost(answer.error.message) ? call() : answer
}

/** Without an answer nobody knows. */
export async function isStored(table: Table, id: string): Promise<boolean> {
  const { data } = await supa
    .from(table as 'jobs')
    .select('id')
    .eq('id', id)
    .retry(false)
  return Boolean(data?.length)
}
