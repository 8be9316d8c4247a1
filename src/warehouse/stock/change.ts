import { less } from '../quantity'
import { onHandNow } from './shelves'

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
    if (quantity < 0) return 'Enter a quantity.'
    const onHand = await onHandNow(material).catch(() => null)
    if (onHand === null)
      return "Your count wasn't saved, because the stock couldn't be read. Try again when there is signal."
    return less(quantity, onHand) || 'No change to make.'
  }
  if (!(quantity > 0)) return 'Enter a quantity.'
  if (action === 'return' && !job) return 'Pick the job the material is coming back from.'
  return action === 'issue' ? -quantity : quantity
}
