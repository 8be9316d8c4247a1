import { readDate, today10 } from '../../core/format'

/** Local calendar months as YYYY-MM, the current one last. */
export function monthsUpTo(now: Date, count: number): string[] {
  return Array.from({ length: count }, (_, at) =>
    today10(new Date(now.getFullYear(), now.getMonth() - count + 1 + at, 1)).slice(0, 7),
  )
}

/** The sums of each local calendar month. What has no date belongs to none. */
export function byMonth<Row extends { amount: number }>(
  rows: Row[],
  when: (row: Row) => string | null,
): Map<string, number> {
  const months = new Map<string, number>()
  for (const row of rows) {
    const date = readDate(when(row))
    if (!date) continue
    const month = today10(date).slice(0, 7)
    months.set(month, (months.get(month) ?? 0) + (Number(row.amount) || 0))
  }
  return months
}
