import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain, isConnectionLost } from '../../core/failure'
import { hasArrived } from '../../core/has-arrived'

/** What was sent and not answered yet: it may be stored. */
const unanswered = new Map<string, string>()

type Details = {
  stock_move: {
    p_material: string
    p_location: string
    p_delta: number
    p_kind: string
    p_job: string | null
    p_note: string | null
    p_unit_cost: number | null
  }
  stock_return: { p_material: string; p_location: string; p_job: string; p_qty: number; p_note: string | null }
  stock_transfer: { p_material: string; p_from: string; p_to: string; p_qty: number; p_note: null }
  wh_scan_move: Omit<Details['stock_move'], 'p_unit_cost'>
}

/**
 * Moves stock and answers what went wrong, or nothing. The same movement sent again after its answer got lost counts once.
 */
export async function moveStock<Procedure extends keyof Details>(
  procedure: Procedure,
  details: Details[Procedure],
): Promise<string | null> {
  const content = JSON.stringify([procedure, details])
  const p_id = unanswered.get(content) ?? uuid()
  unanswered.set(content, p_id)
  const { error } = await supa.rpc(procedure, { ...details, p_id } as never)
  // Only the office can look it up.
  const isDone = !error || (await hasArrived('stock_movements', p_id, error))
  if (isDone || !isConnectionLost(error.message)) unanswered.delete(content)
  return isDone ? null : explain(error.message)
}
