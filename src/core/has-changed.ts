import { explain } from './failure'
import { isTold } from './money-guard'
import { toast } from './toast'

interface Answer {
  data: { id: string }[] | null
  error?: { message: string } | null
}

/**
 * Whether a write that answers the ids it reached has reached its record; if not, the page says why. The database counts
 * it as no error when the person may not write, or somebody else was faster.
 */
export async function hasChanged(write: PromiseLike<Answer> | Answer): Promise<boolean> {
  const { data, error } = await write
  if (error && !isTold(error)) toast(`Nothing was changed: ${explain(error.message)}`)
  if (data?.length === 0)
    toast('Nothing was changed: you may only look here, or somebody else was faster. Reload the page to see.')
  return Boolean(data?.length)
}
