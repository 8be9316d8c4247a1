import { supa } from '../../core/client'

/** Hourly rates by trade, then by level. */
export type RateCards = Map<string, Map<string, number>>

export const GENERAL = 'General laborer'

/** The rate cards of a business in the order they were first filed, or null when they can't be read. */
export async function readRates(business: string): Promise<RateCards | null> {
  const cards: RateCards = new Map()
  const read = supa.from('rate_cards').select('trade, level, rate').eq('employer', business)
  const { data, error } = await read.order('created_at').order('trade')
  if (error) return null
  for (const { trade, level, rate } of data) {
    const card = cards.get(trade || GENERAL) ?? new Map()
    cards.set(trade || GENERAL, card.set(level, Number(rate)))
  }
  return cards
}

/** A trade without a card of its own is paid as general labour. */
export function cardRate(cards: RateCards | null, trade: string, level: string): number | undefined {
  return (cards?.get(trade) ?? cards?.get(GENERAL))?.get(level)
}
