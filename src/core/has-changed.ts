import { toast } from './toast'

type Answer = { data: { id: string }[] | null }

/**
 * Whether a write that answers the ids it reached has reached its record. The page's banner tells of errors, but the
 * database counts it as none when the person may not write, or somebody else was faster.
 */
export async function hasChanged(write: PromiseLike<Answer> | Answer): Promise<boolean> {
  const { data } = await write
  if (data?.length === 0)
    toast('Nothing was changed: you may only look here, or somebody else was faster. Reload the page to see.')
  return Boolean(data?.length)
}
