import { readDate, today10 } from '../core/format'

/** A day as a business writes it on its documents: 2026-05-04, unless it chose another order. */
export function documentDate(day: string | null | undefined, format: string | null | undefined): string {
  const date = readDate(day)
  if (!date) return ''
  const [year, month, monthDay] = today10(date).split('-')
  if (format === 'DD/MM/YYYY') return `${monthDay}/${month}/${year}`
  return format === 'MM/DD/YYYY' ? `${month}/${monthDay}/${year}` : `${year}-${month}-${monthDay}`
}
