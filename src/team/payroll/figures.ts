import { earnedToDate } from '../../business/earned'
import { fmtHrs } from '../../business/hours'
import { byWorker, isSalary, type PaidHours, type PayRules, paidToDate, totalHours } from '../../business/pay'
import { type PayTerms, termsNow } from '../../business/terms'
import { money2 } from '../../core/money'
import { type Ledger, type Person, payTes } from '../team'

/** What the business owes a person, over all shifts and payments there ever were. */
export interface Balance {
  person: Person
  /** How they are paid now. */
  terms: PayTerms
  name: string
  paidHours: PaidHours
  earned: number
  /** What the hours cost the business. */
  cost: number
  paid: number
  /** What was taken off what they were paid, and is settled with it. */
  deducted: number
  owing: number
  /** Shifts that began away from the job's site. */
  offSite: number
}

/** Everybody on the team, and whoever left with money outstanding. */
export function balances(team: Ledger, rules?: PayRules): Balance[] {
  return allBalances(team, rules).filter(({ person, owing }) => person.active || owing !== 0)
}

/** The same for whoever was ever on the team. */
export function allBalances(team: Ledger, rules?: PayRules): Balance[] {
  const shiftsOf = byWorker(payTes(team))
  const paysOf = byWorker(team.pays)
  return team.workers.map((person) => {
    const shifts = shiftsOf.get(person.id) ?? []
    const { hours, earned, cost } = earnedToDate(person, shifts, rules)
    const { paid, deducted } = paidToDate(paysOf.get(person.id) ?? [])
    return {
      person,
      terms: termsNow(person, rules),
      name: team.nameOf.get(person.id) ?? 'Worker',
      paidHours: hours,
      earned,
      cost,
      paid,
      deducted,
      owing: money2(earned - paid - deducted),
      offSite: shifts.filter(({ clock_out, geo_flag }) => clock_out && geo_flag).length,
    }
  })
}

/** What was deducted has a column where that was anything. */
export function payrollRows(list: Balance[]): string[][] {
  const deducts = list.some(({ deducted }) => deducted)
  return [
    [
      'Worker',
      'Reg hrs',
      'OT x1.5 hrs',
      'OT x2 hrs',
      'Total hrs',
      'Estimated gross',
      'Paid',
      'Owing',
      ...(deducts ? ['Deducted'] : []),
    ],
    ...list.map(({ terms, name, paidHours: hours, earned, paid, deducted, owing }) => [
      name,
      ...[hours.regular, hours.overtime, hours.double].map((part) => (isSalary(terms) ? '' : fmtHrs(part))),
      fmtHrs(totalHours(hours)),
      ...[earned, paid, owing, ...(deducts ? [deducted] : [])].map((amount) => amount.toFixed(2)),
    ]),
  ]
}
