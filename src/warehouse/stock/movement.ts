import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain, isConnectionLost } from '../../core/failure'
import { hasArrived, isStored } from '../../core/has-arrived'
import { refresh } from './shelves'

/** What was sent and never answered: it may be stored. */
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
}

/** What kept a movement from being saved, or what came off the cost of a job by it, where the answer says so. */
export interface Moved {
  fault?: string
  returned?: number | null
}

/**
 * Moves stock. The same movement sent again after its answer got lost counts once. Before
 * another one people hear of the first, if it is stored after all: they may be correcting it.
 */
export async function moveStock<Procedure extends keyof Details>(
  procedure: Procedure,
  details: Details[Procedure],
): Promise<Moved> {
  const content = JSON.stringify([procedure, details])
  for (const [sent, id] of unanswered) {
    if (sent === content || !(await isStored('stock_movements', id))) continue
    unanswered.delete(sent)
    void refresh()
    return {
      fault:
        'what you entered before was saved after all. Look at it under “Recent movements”, then save only what is still missing.',
    }
  }
  const p_id = unanswered.get(content) ?? uuid()
  const { data, error } = await supa.rpc(procedure, { ...details, p_id } as never)
  const isDone = !error || (await hasArrived('stock_movements', p_id, error))
  if (isDone || !isConnectionLost(error.message)) unanswered.delete(content)
  else unanswered.set(content, p_id)
  return isDone ? { returned: data as number | null } : { fault: explain(error.message) }
}
