import { toast } from '../../core/toast'

/**
 * Whether a write that answers the ids it reached has reached its invoice. The page's banner tells of errors, but the
 * database counts it as none when the person may not write, or somebody else was faster.
 */
export async function hasChanged(write: PromiseLike<{ data: { id: string }[] | null }>): Promise<boolean> {
  const { data } = await write
  if (data?.length === 0) toast('Nothing was changed. Reload the page to see how the invoice stands.')
  return Boolean(data?.length)
}
