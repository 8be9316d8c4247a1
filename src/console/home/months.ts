import { today10 } from '../../core/format'

/** Local calendar months as YYYY-MM, the current one last. */
export function monthsUpTo(now: Date, count: number): string[] {
  return Array.from({ length: count }, (_, at) =>
    today10(new Date(now.getFullYear(), now.getMonth() - count + 1 + at, 1)).slice(0, 7),
  )
}
