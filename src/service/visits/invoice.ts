import { todayAt } from '../../business/settings'
import { groupVisits, isDue, type VisitGroup } from '../../business/visits/billing'
import { dayOfVisit } from '../../business/visits/planned'
import { supa } from '../../core/client'
import { fmtDate, writeFor } from '../../core/format'
import { onlyLooks } from '../../core/looking'
import { type Plan, plansOf, readUnbilled, type Visit } from './plans'

/** One customer's finished visits that are on no invoice yet. */
export type Bill = VisitGroup<Visit, Plan>

/** Nothing was made when somebody has billed all of it meanwhile. */
type Outcome = { made: { id: string; number: string; amount: number } | null } | { failed: string }

/** Writes a draft invoice for each bill, one after another. */
export async function invoiceVisits(business: string, bills: Bill[], customerNotes: string): Promise<Outcome[]> {
  const outcomes: Outcome[] = []
  for (const bill of bills) {
    const { data, error } = await supa.rpc('bill_visits', {
      p_invoice: draftOf(bill, business, customerNotes),
      p_visits: bill.visits.map(({ visit }) => visit.id),
      p_shown: bill.total,
    })
    outcomes.push(error ? { failed: error.message } : { made: data })
  }
  return outcomes
}

function draftOf({ id, name, customer_id, visits }: Bill, owner: string, customer_notes: string) {
  return {
    id,
    owner,
    customer_name: name,
    customer_id,
    issued_on: todayAt(owner),
    subject: `Service visits — ${name}`,
    line_items: visits.map(({ visit, plan }) => ({
      desc: `${plan.title || 'Service visit'} — ${writeFor('en', () => fmtDate(dayOfVisit(visit)))}`,
    })),
    customer_notes,
  }
}

/** Bills what has come due of the plans that bill by themselves. Answers how many invoices that made. */
export async function billDueVisits(business: string): Promise<number> {
  if (onlyLooks()) return 0
  try {
    const unbilled = await readUnbilled(business)
    const plans = await plansOf(unbilled)
    const today = todayAt(business)
    const due = unbilled.filter(({ schedule_id, visit_date, billed_by_hand }) => {
      const plan = plans[schedule_id]
      // Of one that has ended the office bills what is left.
      return plan?.active && plan.auto_invoice && !billed_by_hand && isDue(visit_date, plan.bill_period, today)
    })
    const bills = groupVisits(due, plans)
    const outcomes = await invoiceVisits(business, bills, 'Auto-billed recurring service visits.')
    return outcomes.filter((outcome) => 'made' in outcome && outcome.made).length
  } catch {
    // They stay unbilled, and the next run takes them.
    return 0
  }
}
