import { less } from '../quantity'
import { type Entry, KINDS } from './kinds'
import { type Moved, moveStock } from './movement'
import { onHandNow } from './shelves'

/** Records what was entered of a material at a place. */
export async function recordEntry(p_material: string, p_location: string, entry: Entry): Promise<Moved> {
  const change = await changeOf(p_material, entry)
  if (typeof change === 'string') return { fault: change }
  const { kind, job, cost, note: p_note } = entry
  const goods = { p_material, p_location, p_note }
  const moved =
    kind === 'return'
      ? await moveStock('stock_return', { ...goods, p_job: job!, p_qty: change })
      : await moveStock('stock_move', {
          ...goods,
          p_delta: change,
          p_kind: kind,
          p_job: kind === 'issue' ? job : null,
          p_unit_cost: kind === 'receive' ? cost : null,
        })
  return moved.fault ? { fault: `Couldn't save: ${moved.fault}` } : moved
}

/**
 * By how much an entered movement changes the stock, or what is missing in it. What was counted is compared with what lies
 * there now: since the page was read, a delivery may have left or an order arrived.
 */
async function changeOf(material: string, { kind, quantity, job }: Entry): Promise<number | string> {
  if (kind === 'adjust') {
    if (quantity < 0) return 'Enter a quantity.'
    const onHand = await onHandNow(material).catch(() => null)
    if (onHand === null)
      return "Your count wasn't saved, because the stock couldn't be read. Try again when there is signal."
    return less(quantity, onHand) || 'No change to make.'
  }
  if (!(quantity > 0)) return 'Enter a quantity.'
  if (kind === 'return' && !job) return 'Pick the job the material is coming back from.'
  return KINDS[kind].way * quantity
}
