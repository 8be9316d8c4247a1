import { readDate, today10 } from './format'
import { haversine, type Point, pointOf } from './point'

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

export interface Certificate {
  type?: string | null
  is_verified?: boolean | null
  expiry_date?: string | null
}

export interface CertificateGap {
  type: string
  reason: 'missing' | 'expired'
  expiry: Date | null
}

/** Which certificates a worker lacks for a job; none means cleared to work. One is valid through its last day. */
export function certGap(
  required: (string | null | undefined)[] | null | undefined,
  certificates: Certificate[] | null | undefined,
  today: Date = new Date(),
): CertificateGap[] {
  const day = today10(today)
  return (required ?? []).filter(Boolean).flatMap((type): CertificateGap[] => {
    const held = (certificates ?? []).filter((one) => one.type === type && one.is_verified !== false)
    if (held.length === 0) return [{ type: type!, reason: 'missing', expiry: null }]
    const last = held.map((one) => one.expiry_date?.slice(0, 10) ?? '').sort()
    if (last[0] === '' || last.at(-1)! >= day) return []
    return [{ type: type!, reason: 'expired', expiry: readDate(last.at(-1)) }]
  })
}
