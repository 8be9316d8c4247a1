import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { callNew } from '../../core/save-new'
import { refresh } from './shelves'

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
  const { data, error } = await callNew('stock_movements', { procedure, details }, (p_id) =>
    supa.rpc(procedure, { ...details, p_id } as never),
  )
  if (!error) return { returned: data as number | null }
  if (error.code !== 'stored') return { fault: explain(error.message) }
  void refresh()
  return {
    fault:
      'what you entered before was saved after all. Look at it under “Recent movements”, then save only what is still missing.',
  }
}
