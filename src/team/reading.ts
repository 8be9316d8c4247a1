import { supa } from '../core/client'
import { type Break, hrs } from '../core/hours'
import { pageAll } from '../core/reading'
import type { Database } from '../core/tables'

type Tables = Database['public']['Tables']

const SHIFT = [
  'id',
  'worker',
  'job_id',
  'clock_in',
  'clock_out',
  'breaks',
  'in_lat',
  'in_lng',
  'geo_flag',
  'geo_distance',
  'injured',
  'hours_accurate',
  'breaks_taken',
  'flagged_review',
  'correction_notes',
  'task_notes',
  'worker_added',
  'edited_at',
  'edited_by',
  'approved',
  'approved_by',
  'approved_at',
] as const

export type Person = Tables['profiles']['Row']
export type Job = Pick<Tables['jobs']['Row'], 'id' | 'name' | 'lead_worker'>
export type Invite = Pick<Tables['worker_invites']['Row'], 'id' | 'email' | 'trade' | 'level' | 'pay_rate'>
export type Payment = Pick<Tables['worker_payments']['Row'], 'id' | 'worker' | 'amount' | 'voided'>
export type Shift = Pick<Tables['time_entries']['Row'], (typeof SHIFT)[number]> & { breaks: Break[] | null }

/** What the team's views show, as the latest load read it. */
export interface Team {
  /** Crew and office people, archived ones included. */
  workers: Person[]
  activeWk: Person[]
  invites: Invite[]
  jobs: Job[]
  /** All shifts, the newest first. */
  allTes: Shift[]
  pays: Payment[]
  /** The warehouse role of those who also work there. */
  crewBy: Map<string, string>
  nameOf: Map<string, string>
  jobById: Map<string, Job>
  /** Hourly pay by person. */
  rateOf: Map<string, number>
  /** Hours since Monday by person. */
  weekHrs: Map<string, number>
}

/** Reads the team of a business whole, or fails: a part of the hours would make a wrong sum. */
export async function readTeam(business: string): Promise<Team> {
  const [workers, invites, jobs, allTes, pays, crewBy] = await Promise.all([
    pageAll<Person>((from, to) =>
      supa
        .from('profiles')
        .select('*')
        .eq('employer', business)
        .order('active', { ascending: false, nullsFirst: false })
        .order('full_name')
        .order('id')
        .range(from, to),
    ),
    pageAll<Invite>((from, to) =>
      supa
        .from('worker_invites')
        .select('id, email, trade, level, pay_rate')
        .eq('employer', business)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
    pageAll<Job>((from, to) =>
      supa
        .from('jobs')
        .select('id, name, lead_worker')
        .eq('employer', business)
        .order('created_at')
        .order('id')
        .range(from, to),
    ),
    pageAll<Shift>((from, to) =>
      supa
        .from('time_entries')
        .select(SHIFT.join(', ') as '*')
        .eq('employer', business)
        .order('clock_in', { ascending: false })
        .order('id')
        .range(from, to),
    ),
    pageAll<Payment>((from, to) =>
      supa
        .from('worker_payments')
        .select('id, worker, amount, voided')
        .eq('employer', business)
        .order('paid_on', { ascending: false })
        .order('id')
        .range(from, to),
    ),
    readWarehouseRoles(business),
  ])
  const team = teamOf(workers, invites, jobs, allTes, pays, crewBy)
  await nameOthers(team)
  return team
}

export const nobody = teamOf([], [], [], [], [], new Map())

function teamOf(
  workers: Person[],
  invites: Invite[],
  jobs: Job[],
  shifts: Shift[],
  pays: Payment[],
  crewBy: Team['crewBy'],
): Team {
  // Somebody who clocked in while the pages were read moved a row from one to the next.
  const allTes = [...new Map(shifts.map((shift) => [shift.id, shift])).values()]
  return {
    workers,
    activeWk: workers.filter(({ active }) => active),
    invites,
    jobs,
    allTes,
    pays,
    crewBy,
    nameOf: new Map(workers.map((person) => [person.id, displayName(person)])),
    jobById: new Map(jobs.map((job) => [job.id, job])),
    rateOf: new Map(workers.map(({ id, pay_rate }) => [id, Number(pay_rate) || 0])),
    weekHrs: weekHours(allTes),
  }
}

/** Hours on the clock since Monday, up to now where somebody still is. A shift that began before counts nothing. */
export function weekHours(shifts: Pick<Shift, 'worker' | 'clock_in' | 'clock_out'>[], now = new Date()) {
  const monday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - ((now.getDay() + 6) % 7)).getTime()
  const hours = new Map<string, number>()
  for (const { worker, clock_in, clock_out } of shifts) {
    if (Date.parse(clock_in) < monday) continue
    hours.set(worker, (hours.get(worker) ?? 0) + hrs(clock_in, clock_out ?? now.toISOString()))
  }
  return hours
}

function displayName({ id, full_name, business }: Pick<Person, 'id' | 'full_name' | 'business'>): string {
  return full_name || business || id.slice(0, 8)
}

/** Names those who approved or corrected shifts without being on the team: the owner, an agent, an operator. */
async function nameOthers({ nameOf, allTes }: Team): Promise<void> {
  const { __auditActor: actor, __auditActorName: name } = window
  if (actor && name && !nameOf.has(actor)) nameOf.set(actor, name)
  const named = new Set(allTes.flatMap(({ edited_by, approved_by }) => [edited_by, approved_by]))
  const missing = [...named].filter((id): id is string => id !== null && !nameOf.has(id))
  if (!missing.length) return
  const { data } = await supa.from('profiles').select('id, full_name, business').in('id', missing)
  for (const person of data ?? []) nameOf.set(person.id, displayName(person))
}

/** They only decorate the roster, which does without them. */
async function readWarehouseRoles(business: string): Promise<Team['crewBy']> {
  const { data } = await supa
    .from('warehouse_staff')
    .select('user_id, role')
    .eq('employer', business)
    .eq('active', true)
    .not('user_id', 'is', null)
  return new Map(data?.map(({ user_id, role }) => [user_id!, role]))
}
