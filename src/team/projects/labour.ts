import type { SettingsRow } from '../../business/settings'
import { money2 } from '../../core/money'
import type { Person } from './project'

/** Hours of work, what they cost the business, and what it charges for them. */
export interface Labour {
  h: number
  cost: number
  rev: number
}

type Rates = Pick<Person, 'bill_rate'>

/** Paid hours of one person and what they cost, by what they are told apart by: a project or a trade. */
export interface Work {
  key: string
  worker: string
  hours: number
  cost: number
}

/** What hours come to. */
export function labourBy(work: Work[], people: Map<string, Rates>, rules: Partial<SettingsRow>): Map<string, Labour> {
  const sums = new Map<string, Labour>()
  for (const { key, worker, hours, cost } of work) {
    const sum = sums.get(key) ?? { h: 0, cost: 0, rev: 0 }
    const charged = people.get(worker)?.bill_rate
    sum.h += hours
    sum.cost += cost
    // A rate of 0 is a choice: this person's hours aren't charged.
    sum.rev += charged == null ? cost * (Number(rules.default_labor_markup) || 1) : hours * Number(charged)
    sums.set(key, sum)
  }
  for (const sum of sums.values()) Object.assign(sum, { cost: money2(sum.cost), rev: money2(sum.rev) })
  return sums
}

/** What is left of an amount after its costs, in whole per cent of it. */
export function marginOf(amount: number, cost: number): number {
  return percent((amount - cost) / amount)
}

/** A share in whole per cent, halves up, without the dust that the machine leaves in the last places. */
export function percent(share: number): number {
  return Math.round(Number((share * 100).toFixed(7)))
}
