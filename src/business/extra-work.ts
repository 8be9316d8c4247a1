import { money2 } from '../core/money'

interface ExtraWork {
  amount?: number | null
  billed_amount?: number | null
}

/** What no invoice asks for yet of a change order. Draws of its project hold their share of the agreed extra work. */
export function leftToBill({ amount, billed_amount }: ExtraWork): number {
  return money2(Number(amount ?? 0) - Number(billed_amount ?? 0))
}
