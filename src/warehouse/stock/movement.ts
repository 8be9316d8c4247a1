import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain, isConnectionLost } from '../../core/failure'
import { onHandNow } from './shelves'

/** What was sent and not answered yet: it may be stored. */
const unanswered = new Map<string, string>()

interface Entered {
  action: string
  material: string
  quantity: number
  job?: string | null
}

/**
 * By how much an entered movement changes the stock, or what is missing in it. What was counted is compared with what lies
 * there now: since the page was read, a delivery may have left or an order arrived.
 */
export async function changeOf({ action, material, quantity, job }: Entered): Promise<number | string> {
  if (action === 'adjust') {
    const onHand = await onHandNow(material).catch(() => null)
    if (onHand === null)
      return "Your count wasn't saved, because the stock couldn't be read. Try again when there is signal."
    return quantity - onHand || 'No change to make.'
  }
  if (!(quantity > 0)) return 'Enter a quantity.'
  if (action === 'return' && !job) return 'Pick the job the material is coming back from.'
  return action === 'issue' ? -quantity : quantity
}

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
  if (!error || !isConnectionLost(error.message)) unanswered.delete(content)
  return error && explain(error.message)
}
