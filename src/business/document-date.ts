import { fmtDate, readDate, today10 } from '../core/format'
import type { SettingsRow } from './settings'

/** A day as a business writes it on its documents: 2026-05-04, unless it chose another order. */
export function documentDate(day: string | null | undefined, format: string | null | undefined): string {
  const date = readDate(day)
  if (!date) return ''
  const [year, month, monthDay] = today10(date).split('-')
  if (format === 'DD/MM/YYYY') return `${monthDay}/${month}/${year}`
  return format === 'MM/DD/YYYY' ? `${month}/${monthDay}/${year}` : `${year}-${month}-${monthDay}`
}

/** A day as the business writes it on its papers and in its mails; with the month's name while it chose no order. */
export function dayOn({ date_format }: Partial<SettingsRow>, day: string | null | undefined): string {
  return (date_format && documentDate(day, date_format)) || fmtDate(day)
}
