import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']

export type Project = Pick<
  Tables['jobs']['Row'],
  | 'id'
  | 'name'
  | 'address'
  | 'active'
  | 'lat'
  | 'lng'
  | 'lead_worker'
  | 'phase'
  | 'progress'
  | 'contract_value'
  | 'customer_id'
  | 'customer_name'
  | 'warranty_start'
  | 'warranty_months'
  | 'closed'
  | 'required_specialties'
  | 'progress_token'
  | 'budget_hours'
  | 'status'
  | 'target_completion_date'
  | 'notes'
>

export type Person = Pick<
  Tables['profiles']['Row'],
  | 'id'
  | 'full_name'
  | 'business'
  | 'email'
  | 'active'
  | 'trade'
  | 'bill_rate'
  | 'is_journeyman'
  | 'is_master'
  | 'is_apprentice'
  | 'mentor_id'
>

export interface Place {
  id: string
  job_id: string
  worker: string
}

export type Ticket = Pick<
  Tables['specialist_endorsements']['Row'],
  'profile_id' | 'type' | 'is_verified' | 'expiry_date'
>

export interface Billed {
  amount: number
  collected: number
  /** What is done of the contract and not billed yet. */
  to_draw: number
  /** What of the contract is on no invoice, deposits included. */
  unbilled: number
  /** What was asked for of the contract, whatever it is by now. */
  drawn: number
}

/** What of a contract counts as not yet billed: an invoice that somebody wrote by hand for the project is one, too. */
export const leftOf = (contract: number, { amount, unbilled }: Pick<Billed, 'amount' | 'unbilled'>) =>
  Math.min(unbilled, Math.max(0, contract - amount))

type OfJob<Facts> = Facts & { job_id: string }
type SafetyRecord = { job_id: string | null; day: string | null; created_at: string }

/** What `list_projects` answers: all projects of a business and whatever says how they stand. */
export interface Answer {
  jobs: Project[]
  people: Person[]
  crew: Place[]
  tickets: Ticket[]
  /** The closed shifts of each person on each project, and what they cost. */
  work: OfJob<{ worker: string; hours: number; cost: number }>[]
  clocked: OfJob<{ clock_in: string }>[]
  logs: OfJob<{ log_date: string }>[]
  assessments: SafetyRecord[]
  talks: SafetyRecord[]
  punch: OfJob<{ n: number }>[]
  permits: OfJob<{ expiry_date: string }>[]
  stalled: OfJob<{ n: number }>[]
  work_orders: OfJob<{ status: string; line_items: { billed?: boolean }[] | null; created_at: string }>[]
  materials: OfJob<{ n: number; oldest: string }>[]
  tasks: OfJob<{ priority: string | null; due_date: string | null }>[]
  /** Draws, extra work and whatever else was invoiced, without taxes, as contracts are. */
  billed: OfJob<Billed>[]
}
