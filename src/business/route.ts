import { haversine, type Point, pointOf } from '../core/point'

/** A day's items by their time of day, the untimed ones last. */
export function agendaSort<Item extends { start?: string | null }>(items: Item[] | null | undefined): Item[] {
  return [...(items ?? [])].sort((one, other) => {
    if (!one.start || !other.start) return Number(!one.start) - Number(!other.start)
    return one.start < other.start ? -1 : one.start > other.start ? 1 : 0
  })
}

type Place = { lat?: unknown; lng?: unknown }

/** Always on to the nearest stop that is left; stops without a position come last. */
export function nnRoute<Stop extends Place>(stops: Stop[] | null | undefined, origin?: Place | null): Stop[] {
  const placed = (stops ?? []).map((stop) => ({ stop, point: pointOf(stop) }))
  const left = placed.filter((entry): entry is { stop: Stop; point: Point } => entry.point !== null)
  const lost = placed.filter(({ point }) => !point).map(({ stop }) => stop)
  const route: Stop[] = []
  let here = pointOf(origin) || left[0]?.point
  while (left.length > 0 && here) {
    const distances = left.map(({ point }) => haversine(here as Point, point))
    const [next] = left.splice(distances.indexOf(Math.min(...distances)), 1)
    route.push(next!.stop)
    here = next!.point
  }
  return [...route, ...lost]
}
