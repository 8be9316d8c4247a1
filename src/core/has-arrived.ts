import { supa } from './client'
import { isConnectionLost } from './failure'

/** Whether a record is stored though the answer to it got lost: whoever enters it again would have it twice. */
export async function hasArrived(
  table: 'incidents' | 'stock_movements',
  id: string,
  error: { message: string } | null,
): Promise<boolean> {
  if (!error || !isConnectionLost(error.message)) return false
  const { data } = await supa.from(table).select('id').eq('id', id).retry(false)
  return Boolean(data?.length)
}
