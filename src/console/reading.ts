type Answer = { data: unknown; error: { message: string } | null }
type Read<Result extends Answer> = () => { retry(automatic: boolean): PromiseLike<Result> }

/** The answer of a read, which gets one more chance. The client's own repetitions would keep people waiting for seconds. */
export async function twice<Result extends Answer>(read: Read<Result>): Promise<Result> {
  const answer = await read().retry(false)
  if (!answer.error) return answer
  await new Promise((resolve) => setTimeout(resolve, 500))
  return read().retry(false)
}

/** The same for what the console can't open without: it throws when there is no answer. */
export async function surely<Result extends Answer>(read: Read<Result>): Promise<Result['data']> {
  const { data, error } = await twice(read)
  if (error) throw new Error(error.message)
  return data
}
