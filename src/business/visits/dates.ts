import { today10 } from '../../core/format'
import { dayAfter } from '../calendar'

/** How often a service plan sends somebody. */
export interface Rhythm {
  frequency?: string | null
  /** 0 is Monday. */
  weekday?: number | null
  day_of_month?: number | null
  start_date?: string | null
}

const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']

/** The days on which a plan has a visit, from today on. Nothing is stored of them until something happens to one. */
export function upcomingVisits(plan: Rhythm, days: number, today = today10()): string[] {
  return visitDays(plan, today, dayAfter(today, days))
}

/** The days on which a plan has a visit, from one to another. One without a start begins then. */
export function visitDays(plan: Rhythm, from: string, last: string): string[] {
  const start = plan.start_date || from
  if (Number.isNaN(Date.parse(start))) return []
  const first = [start, from].sort()[1]!
  switch (plan.frequency) {
    case 'weekly':
      return everyDays(7, firstVisit(plan, start), first, last)
    case 'biweekly':
      return everyDays(14, firstVisit(plan, start), first, last)
    case 'semimonthly':
      return everyMonth([dayOfMonth(plan), dayOfMonth(plan) + 15], first, last)
    case 'monthly':
      return everyMonth([dayOfMonth(plan)], first, last)
    default:
      return []
  }
}

/** How often, in words. */
export function frequencyLabel(plan: Rhythm): string {
  switch (plan.frequency) {
    case 'weekly':
      return `Weekly · ${WEEKDAYS[plan.weekday ?? 0] ?? 'Mon'}`
    case 'biweekly':
      return `Bi-weekly · ${WEEKDAYS[plan.weekday ?? 0] ?? 'Mon'}`
    case 'semimonthly':
      return `Semi-monthly · ${dayOfMonth(plan)} & +15`
    case 'monthly':
      return `Monthly · day ${dayOfMonth(plan)}`
    default:
      return plan.frequency || '—'
  }
}

/** 0 is Monday. */
export function weekdayOf(day: string): number {
  return (new Date(`${day}T00:00Z`).getUTCDay() + 6) % 7
}

export function daysBetween(from: string, to: string): number {
  return (Date.parse(`${to}T00:00Z`) - Date.parse(`${from}T00:00Z`)) / 86_400_000
}

const dayOfMonth = ({ day_of_month }: Rhythm) => day_of_month || 1

function firstVisit({ weekday }: Rhythm, start: string): string {
  return dayAfter(start, ((weekday ?? 0) - weekdayOf(start) + 7) % 7)
}

/** The rhythm goes by the plan's first visit, however long ago that was. */
function everyDays(step: number, begun: string, first: string, last: string): string[] {
  const passed = Math.max(0, Math.ceil(daysBetween(begun, first) / step))
  const days: string[] = []
  for (let day = dayAfter(begun, passed * step); day <= last; day = dayAfter(day, step)) days.push(day)
  return days
}

/** Days that a month doesn't have fall on its last one. */
function everyMonth(daysOfMonth: number[], first: string, last: string): string[] {
  const days = new Set<string>()
  for (let month = `${first.slice(0, 7)}-01`; month <= last; ) {
    const next = `${dayAfter(month, 31).slice(0, 7)}-01`
    const length = daysBetween(month, next)
    for (const day of daysOfMonth) days.add(dayAfter(month, Math.min(day, length) - 1))
    month = next
  }
  return [...days].filter((day) => day >= first && day <= last)
}
