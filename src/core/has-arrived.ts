import { supa } from './client'
import { isConnectionLost } from './failure'

type Table = 'incidents' | 'stock_movements'

/** Whether a record is stored though the answer to it got lost: whoever enters it again would have it twice. */
export async function hasArrived(table: Table, id: string, error: { message: string } | null): Promise<boolean> {
  return error !== null && isConnectionLost(error.message) && isStored(table, id)
}

/** Without an answer nobody knows. */
export async function isStored(table: Table, id: string): Promise<boolean> {
  const { data } = await supa.from(table).select('id').eq('id', id).retry(false)
  return Boolean(data?.length)
}
