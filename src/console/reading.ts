import { pause } from '../core/pause'

type Answer = { data: unknown; error: { message: string } | null }
type Read<Result extends Answer> = () => { retry(automatic: boolean): PromiseLike<Result> }

const LONGEST_WAIT = 15_000

/** The answer, or a failure once nobody would wait any longer: a lost connection may never say that it is lost. */
export function inTime<Result>(answer: PromiseLike<Result>): Promise<Result> {
  const late = new Promise<never>((_, fail) => {
    setTimeout(() => fail(new Error('There was no answer in time.')), LONGEST_WAIT)
  })
  return Promise.race([answer, late])
}

/** The same for an answer that says itself what went wrong. */
export function answerInTime<Result extends Answer>(answer: PromiseLike<Result>): Promise<Result> {
  return inTime(answer).catch(({ message }: Error) => ({ data: null, error: { message } }) as Result)
}

/** The answer of a read, which gets one more chance. The client's own repetitions would keep people waiting for seconds. */
export async function twice<Result extends Answer>(read: Read<Result>): Promise<Result> {
  const ask = () => answerInTime(read().retry(false))
  const answer = await ask()
  if (!answer.error) return answer
  await pause(500)
  return ask()
}

/** The same for what the console can't open without: it throws when there is no answer. */
export async function surely<Result extends Answer>(read: Read<Result>): Promise<Result['data']> {
  const { data, error } = await twice(read)
  if (error) throw new Error(error.message)
  return data
}
