import { costOf, itemsOf } from './request'

interface Paid {
  vendor: string | null
  items: unknown
  created_at: string
  decided_at: string | null
}

/** What a material cost last, and who sold it. */
export interface Price {
  cost: number
  vendor: string
  date: string
}

const keyOf = (name: string | null | undefined) => (name ?? '').trim().toLowerCase()

/** By the materials' names in small letters, those of the newest orders first. */
export function lastPaid(orders: Paid[]): Map<string, Price> {
  const prices = new Map<string, Price>()
  for (const { vendor, items, created_at, decided_at } of orders) {
    const date = decided_at ?? created_at
    for (const item of itemsOf(items)) {
      const key = keyOf(item.name)
      const known = prices.get(key)
      if (!key || !(costOf(item) > 0) || (known && Date.parse(date) <= Date.parse(known.date))) continue
      prices.set(key, { cost: costOf(item), vendor: vendor ?? '', date })
    }
  }
  return prices
}

/** The price of this material, or of one whose name has a longer word in common with it. */
export function suggestCost(prices: Map<string, Price>, name: string): Price | undefined {
  const key = keyOf(name)
  if (!key) return
  const words = [key, ...key.split(/\s+/).filter((word) => word.length > 3)]
  const alike = () => [...prices.keys()].find((known) => words.some((word) => known.includes(word)))
  return prices.get(key) ?? prices.get(alike() ?? '')
}
