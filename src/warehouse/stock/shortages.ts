import { less } from '../quantity'
import type { Place } from './shelves'

interface Spot {
  id: string
  name: string
}

/** What is short somewhere, and the cheapest way to have it there: from a place that can spare it, or from a supplier. */
export interface Suggestion {
  material: string
  name: string
  /** The place that is short. */
  to: Spot
  /** The place that gives. Without one it has to be bought. */
  from?: Spot
  quantity: number
}

interface Held extends Spot {
  low: boolean
  surplus: number
  deficit: number
}

/** One suggestion a material, for the place that lacks most of it. */
export function suggestionsFor(places: Place[]): Suggestion[] {
  const materials = new Map<string, { name: string; held: Held[] }>()
  for (const { location_id, name, lines } of places) {
    for (const line of lines) {
      const onHand = Number(line.on_hand) || 0
      const level = Number(line.reorder_level) || 0
      const deficit = level > 0 ? Math.max(0, less(level, onHand)) : 0
      const known = materials.get(line.material_id) ?? { name: line.material, held: [] }
      known.held.push({ id: location_id, name, low: line.low, surplus: less(onHand, Math.max(0, level)), deficit })
      materials.set(line.material_id, known)
    }
  }
  return [...materials].flatMap(([material, { name, held }]) => {
    const short = held.filter(({ low, deficit }) => low || deficit > 0)
    if (short.length === 0) return []
    const worst = most(short, ({ deficit }) => deficit)
    const need = worst.deficit || 1
    const giving = held.filter((place) => place !== worst && place.surplus > 0)
    const to = { id: worst.id, name: worst.name }
    if (giving.length === 0) return [{ material, name, to, quantity: need }]
    const { id, name: source, surplus } = most(giving, (place) => place.surplus)
    return [{ material, name, to, from: { id, name: source }, quantity: Math.min(surplus, need) }]
  })
}

/** The first of those that have the most. */
function most(places: Held[], of: (place: Held) => number): Held {
  return places.reduce((best, place) => (of(place) > of(best) ? place : best))
}
