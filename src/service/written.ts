import { explain } from '../../core/failure'

interface Answer {
  data: { id: string }[] | null
  error: { message: string } | null
}

/** What kept a write from its record, for the dialog that asked for it; nothing when it is done. */
export async function faultOf(failed: string, write: PromiseLike<Answer>): Promise<string | null> {
  const { data, error } = await write
  if (error) return `${failed}: ${explain(error.message)}`
  return data?.length ? null : `${failed}: it has changed meanwhile, or you may only look at it here.`
}
