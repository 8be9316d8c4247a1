import type { Break } from '../business/hours'
import type { PayableShift } from '../business/pay'
import { displayName } from '../core/format'
import type { Database } from '../core/tables'
import type { RateCards } from './rates/cards'

type Tables = Database['public']['Tables']

export type Person = Tables['profiles']['Row']
export type Job = Pick<Tables['jobs']['Row'], 'id' | 'name' | 'lead_worker'>
export type Invite = Pick<Tables['worker_invites']['Row'], 'id' | 'email' | 'trade' | 'level' | 'pay_rate' | 'answer'>
export type Payment = Tables['worker_payments']['Row']
export type Shift = Pick<
  Tables['time_entries']['Row'],
  | 'id'
  | 'worker'
  | 'worked_as'
  | 'job_id'
  | 'clock_in'
  | 'clock_out'
  | 'active_break_start'
  | 'punched_until'
  | 'in_lat'
  | 'in_lng'
  | 'geo_flag'
  | 'geo_distance'
  | 'injured'
  | 'hours_accurate'
  | 'breaks_taken'
  | 'flagged_review'
  | 'correction_notes'
  | 'note'
  | 'task_notes'
  | 'attested_at'
  | 'unsigned_at'
  | 'worker_added'
  | 'edited_at'
  | 'edited_by'
  | 'approved'
  | 'approved_by'
  | 'approved_at'
> & { breaks: Break[] | null }

/** A shift of the warehouse that waits for a decision. */
export interface UnsettledShift {
  id: string
  clock_in: string
  hours: number
  location: string | null
  /** Whose it is; of an unassigned one, what the warehouse calls whoever worked it. */
  person?: string
  crew?: string
}

/** What payroll makes of the warehouse's shifts. */
export interface WarehousePay {
  /** The day from which they count; none while they don't. */
  enabled_from: string | null
  has_shifts: boolean
  /** Those that count. */
  sessions: { id: string; person_id: string; worked_as?: string | null; clock_in: string; clock_out: string }[]
  unassigned: { count: number; hours: number; shifts: UnsettledShift[] }
  /** At these hours their people were at work elsewhere. */
  duplicates: EndedShift[]
  before_cutover: UnsettledShift[]
  /** Nobody clocked these out. */
  forgotten: EndedShift[]
}

/** One whose end may be wrong. */
type EndedShift = UnsettledShift & { clock_out: string }

/** What the backend knows of a team. */
interface Known {
  /** Crew and office people, archived ones included. */
  workers: Person[]
  invites: Invite[]
  /** The shifts of the last days, the newest first: this week's are among them. */
  recent: Shift[]
  pays: Payment[]
  /** Null when they could not be read. */
  rates: RateCards | null
  warehouse: WarehousePay
  /** The warehouse role of those who also work there. */
  crewBy: Map<string, string>
}

/** What the team's views show, as the latest load read it. */
export interface Team extends Known {
  activeWk: Person[]
  nameOf: Map<string, string>
  /** The jobs of the shifts that were shown. */
  jobById: Map<string, Job>
  byId: Map<string, Person>
}

/** What people are owed follows from it. */
export interface Ledger extends Team {
  /** Every shift there ever was. */
  allTes: PaidShift[]
}

/** The first moment of a time and the first one after it. A missing one leaves its side open. */
export interface Range {
  from?: Date
  until?: Date
}

export const nobody = teamOf({
  workers: [],
  invites: [],
  recent: [],
  pays: [],
  rates: null,
  warehouse: {
    enabled_from: null,
    has_shifts: false,
    sessions: [],
    unassigned: { count: 0, hours: 0, shifts: [] },
    duplicates: [],
    before_cutover: [],
    forgotten: [],
  },
  crewBy: new Map(),
})

export function teamOf(known: Known): Team {
  const { workers } = known
  return {
    ...known,
    activeWk: workers.filter(({ active }) => active),
    nameOf: new Map(workers.map((person) => [person.id, displayName(person)])),
    jobById: new Map(),
    byId: new Map(workers.map((person) => [person.id, person])),
  }
}

/** What a shift's pay follows from. */
export interface PaidShift extends PayableShift {
  worker: string
  geo_flag?: boolean | null
}

/** Shifts that are alike in all but their times, as the database sends them. */
export interface PaidTime extends Omit<PaidShift, 'clock_in' | 'clock_out' | 'breaks'> {
  /** In seconds. The second is missing of those that still run, the last one of those without breaks. */
  shifts: [began: number, took: number | null, rest: number | null][]
}

export function paidShiftsOf({ worker, worked_as, approved, worker_added, geo_flag, shifts }: PaidTime): PaidShift[] {
  return shifts.map(([began, took, rest]) => {
    const after = (seconds: number) => Math.round((began + seconds) * 1000)
    const clock_in = after(0)
    const clock_out = took === null ? null : after(took)
    const breaks = rest === null ? null : [{ start_time: clock_in, end_time: after(rest) }]
    return { worker, worked_as, approved, worker_added, geo_flag, clock_in, clock_out, breaks }
  })
}

/** The same shifts after one was read again, changed or gone. */
export function withShift(shifts: Shift[], id: string, now: Shift | null): Shift[] {
  const others = shifts.filter((shift) => shift.id !== id)
  if (!now) return others
  const older = others.findIndex(({ clock_in }) => Date.parse(clock_in) < Date.parse(now.clock_in))
  return others.toSpliced(older < 0 ? others.length : older, 0, now)
}

/** All that is paid by the hour: the shifts, and those of the warehouse that count in payroll. */
export function payTes({ allTes, warehouse }: Ledger): PaidShift[] {
  const sessions = warehouse.sessions.map(({ person_id, worked_as, clock_in, clock_out }) => ({
    worker: person_id,
    worked_as,
    clock_in,
    clock_out,
  }))
  return [...allTes, ...sessions]
}
