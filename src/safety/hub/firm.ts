import { today10 } from '../../core/format'
import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']
export type Person = Pick<
  Tables['profiles']['Row'],
  'id' | 'full_name' | 'business' | 'email' | 'trade' | 'cert_expiry' | 'active'
>
export type Job = Pick<Tables['jobs']['Row'], 'id' | 'name' | 'active'>
export type Shift = Pick<Tables['time_entries']['Row'], 'worker' | 'job_id'>

/** Whom and what the safety records of a business are about. */
export interface Firm {
  people: Map<string, Person>
  jobs: Job[]
  /** Who clocked in since midnight, and on which job. */
  today: Shift[]
}

/** Whether somebody works here no longer: nobody renews their certificates. */
export const hasLeft = ({ people }: Pick<Firm, 'people'>, person: string) => people.get(person)?.active === false

/** The beginning of the day so many days before today, on this device's clock. */
export function midnight(daysBefore = 0, now = new Date()): Date {
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysBefore)
}

/** Whether a paper is for today, or was filed today. */
export function isOfToday(day: string | null, filed: string, now = new Date()): boolean {
  return day === today10(now) || Date.parse(filed) >= midnight(0, now).getTime()
}

export function nameIn({ people }: Pick<Firm, 'people'>, person: string | null | undefined): string {
  const known = people.get(person ?? '')
  return known?.full_name || known?.business || known?.email || 'Worker'
}

export function jobIn({ jobs }: Pick<Firm, 'jobs'>, job: string | null): string {
  return jobs.find(({ id }) => id === job)?.name ?? '—'
}
