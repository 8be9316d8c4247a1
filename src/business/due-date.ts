import { readDate, today10 } from '../core/format'
import { settingsOf } from './settings'

/** Payment terms that a business has set up under a name of its own. */
interface Terms {
  label: string
  days: number
}

export function termsOf(business: string): Terms[] {
  const { payment_terms: terms } = settingsOf(business)
  return Array.isArray(terms) ? (terms as unknown as Terms[]) : []
}

/** The day by which payment terms such as "Net 30", or the business's own, ask for the money. None where they name no time. */
export function dueDate(terms: string, issued: string, own: Terms[] = []): string {
  const named = own.find(({ label }) => label.toLowerCase() === terms.trim().toLowerCase())
  const days = named ? named.days : daysIn(terms)
  const date = readDate(issued)
  if (days === undefined || !date) return ''
  return today10(new Date(date.getFullYear(), date.getMonth(), date.getDate() + Number(days)))
}

function daysIn(terms: string): number | string | undefined {
  if (/receipt/i.test(terms)) return 0
  return (/\bnet\s*(\d{1,3})\b/i.exec(terms) ?? /\b(\d{1,3})\s*days/i.exec(terms))?.[1]
}
