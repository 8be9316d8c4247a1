import { money2 } from '../../core/money'

export interface Margin {
  /** In whole percent of the cost. */
  markup: number
  /** In whole percent of the price. */
  margin: number
  profit: number
}

/** What is left of a price, where both it and the cost are known. */
export function marginOf(cost: unknown, rate: unknown): Margin | null {
  const [paid, asked] = [Number(cost), Number(rate)]
  if (!(paid > 0 && asked > 0)) return null
  const gain = asked - paid
  return {
    markup: Math.round((gain / paid) * 100),
    margin: Math.round((gain / asked) * 100),
    profit: money2(gain),
  }
}
