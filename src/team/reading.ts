import { jobs } from '../business/jobs/jobs'
import { namesOf } from '../business/people/names'
import { people } from '../business/people/people'
import { readSettingsOf } from '../business/read-settings'
import { supa } from '../core/client'
import { pageAll } from '../core/reading'
import { readRates } from './rates/cards'
import {
  type Invite,
  type Ledger,
  type PaidTime,
  type Payment,
  type Person,
  paidShiftsOf,
  type Range,
  type Shift,
  type Team,
  teamOf,
  type WarehousePay,
} from './team'
import type { CrewTime } from './time/lines'

const worksFirst = (one: Person, other: Person) => Number(other.active ?? false) - Number(one.active ?? false)

/** Longer than the week so far, wherever the business works. */
const RECENT = 8 * 86_400_000

/** Reads the team of a business whole, or fails: what it worked and was paid for goes into sums. */
export async function readTeam(business: string): Promise<Team> {
  const [workers, invites, recent, pays, rates, crewBy, warehouse] = await Promise.all([
    people.all(business),
    pageAll<Invite>((from, to) =>
      supa
        .from('worker_invites')
        .select('id, email, trade, level, pay_rate, answer')
        .eq('employer', business)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
    readShifts(business, { from: new Date(Date.now() - RECENT) }),
    readPayments(business),
    readRates(business),
    readWarehouseRoles(business),
    readWarehousePay(business),
    readSettingsOf(business, { anew: true }),
  ])
  const team = teamOf({
    workers: workers.toSorted(worksFirst),
    invites,
    recent,
    pays,
    rates,
    crewBy,
    warehouse,
  })
  await nameOthers(
    team,
    pays.map(({ recorded_by }) => recorded_by),
  )
  return team
}

/** What `list_time_entries` answers of each shift. */
const SHIFT =
  'id, worker, worked_as, job_id, clock_in, clock_out, breaks, active_break_start, punched_until, in_lat, in_lng, geo_flag, ' +
  'geo_distance, injured, hours_accurate, breaks_taken, flagged_review, correction_notes, note, task_notes, worker_added, attested_at, unsigned_at, edited_at, ' +
  'edited_by, approved, approved_by, approved_at'

/** One shift as it is now. Null when it is gone. */
export async function readShift(id: string): Promise<Shift | null> {
  const { data, error } = await supa.from('time_entries').select(SHIFT).eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  return data as unknown as Shift | null
}

/** The shifts that began in a time, or one person's of them, the newest first. */
export async function readShifts(business: string, { from, until }: Range, worker?: string | null): Promise<Shift[]> {
  const { data, error } = await supa.rpc('list_time_entries', {
    p_employer: business,
    p_from: from?.toISOString(),
    p_until: until?.toISOString(),
    p_worker: worker ?? undefined,
  })
  if (error) throw new Error(error.message)
  return data
}

/** What each of the crew worked in that time. */
export async function readCrewTime(business: string, { from, until }: Range): Promise<CrewTime[]> {
  const { data, error } = await supa.rpc('crew_time', {
    p_employer: business,
    p_from: from?.toISOString(),
    p_until: until?.toISOString(),
  })
  if (error) throw new Error(error.message)
  return data
}

/** The team with all that it ever worked, which decides about its pay. */
export async function readLedger(business: string, team: Team): Promise<Ledger> {
  const { data, error } = await supa.rpc('list_paid_time', { p_employer: business })
  if (error) throw new Error(error.message)
  return { ...team, allTes: (data as PaidTime[]).flatMap(paidShiftsOf) }
}

async function readPayments(business: string): Promise<Payment[]> {
  const { data, error } = await supa.rpc('list_worker_payments', { p_employer: business })
  if (error) throw new Error(error.message)
  return data
}

/** Without them what people are owed would be too little. */
async function readWarehousePay(business: string): Promise<WarehousePay> {
  const { data, error } = await supa.rpc('payroll_warehouse_sessions', { p_employer: business })
  if (error) throw new Error(error.message)
  return data as unknown as WarehousePay
}

/** Names those who approved or corrected shifts or recorded payments without being on the team: the owner, an agent, an operator. */
async function nameOthers({ nameOf }: Team, people: (string | null)[]): Promise<void> {
  const { __auditActor: actor, __auditActorName: name } = window
  if (actor && name && !nameOf.has(actor)) nameOf.set(actor, name)
  const others = await namesOf(people.filter((id) => !nameOf.has(id ?? '')))
  for (const [id, name] of others) nameOf.set(id, name)
}

/** Learns what these shifts tell of: their jobs, of which a business has had tens of thousands, and whoever had to do with them. */
export async function knowShifts(team: Team, shifts: Shift[]): Promise<void> {
  const { jobById } = team
  const [own] = await Promise.all([
    jobs.byId(
      shifts.map(({ job_id }) => (jobById.has(job_id ?? '') ? null : job_id)),
      ['name', 'lead_worker'],
    ),
    nameOthers(
      team,
      shifts.flatMap(({ edited_by, approved_by }) => [edited_by, approved_by]),
    ),
  ])
  for (const job of own) jobById.set(job.id, job)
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
