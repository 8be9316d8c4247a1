import { readDate, today10 } from '../../../core/format'

/** The day by which payment terms such as "Net 30" ask for the money. None where they name no time. */
export function dueDate(terms: string, issued: string): string {
  const days = /receipt/i.test(terms)
    ? 0
    : (/\bnet\s*(\d{1,3})\b/i.exec(terms) ?? /\b(\d{1,3})\s*days/i.exec(terms))?.[1]
  const date = readDate(issued)
  if (days === undefined || !date) return ''
  return today10(new Date(date.getFullYear(), date.getMonth(), date.getDate() + Number(days)))
}
