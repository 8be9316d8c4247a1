import { balanceOf } from '../../business/owed'
import { chargeOf, periodAfter, rhythmOf, type Template } from '../recurring/template'

interface DueInvoice {
  amount: number
  amount_paid: number
  due_on: string | null
}

export interface Month {
  /** "2026-03" */
  key: string
  invoices: number
  recurring: number
}

/** The most periods that a template is followed: enough for each week, however old its next date is. */
const MOST_PERIODS = 60

/** The month of a day and the two that follow. */
export function monthsFrom(today: string): [string, string, string] {
  const [year, month] = today.split('-').map(Number) as [number, number]
  const key = (after: number) => new Date(Date.UTC(year, month - 1 + after)).toISOString().slice(0, 7)
  return [key(0), key(1), key(2)]
}

/** What is to come in each month: what customers owe by then, and what the templates will bill. */
export function forecast(invoices: DueInvoice[], templates: Template[], today: string): Month[] {
  const months = monthsFrom(today).map((key) => ({ key, invoices: 0, recurring: 0 }))
  const monthOf = (day: string) => months.find(({ key }) => key === day.slice(0, 7))
  for (const invoice of invoices) {
    const month = monthOf(invoice.due_on ?? '')
    if (month) month.invoices += Math.max(0, balanceOf(invoice))
  }
  const last = months.at(-1)!.key
  for (const template of templates) {
    const { total } = chargeOf(template)
    let day = template.next_run ?? ''
    for (let period = 0; day && day.slice(0, 7) <= last && period < MOST_PERIODS; period++) {
      const month = monthOf(day)
      if (month) month.recurring += total
      day = periodAfter(day, rhythmOf(template))
    }
  }
  return months
}
