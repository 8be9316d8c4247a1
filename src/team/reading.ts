import { namesOf } from '../business/names'
import { readSettingsOf } from '../business/read-settings'
import { supa } from '../core/client'
import { pageAll } from '../core/reading'
import {
  type Invite,
  type Job,
  type Payment,
  type Person,
  type Shift,
  type Team,
  teamOf,
  type WarehousePay,
} from './team'

/** Reads the team of a business whole, or fails: a part of the hours would make a wrong sum. */
export async function readTeam(business: string): Promise<Team> {
  const [workers, invites, jobs, allTes, pays, crewBy, warehouse] = await Promise.all([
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
    readWhole<Shift>('list_time_entries', business),
    readWhole<Payment>('list_worker_payments', business),
    readWarehouseRoles(business),
    readWarehousePay(business),
    readSettingsOf(business),
  ])
  const team = teamOf(workers, invites, jobs, allTes, pays, crewBy, warehouse)
  await nameOthers(team)
  return team
}

/** What `list_time_entries` answers of each shift. */
const SHIFT =
  'id, worker, job_id, clock_in, clock_out, breaks, in_lat, in_lng, geo_flag, geo_distance, injured, hours_accurate, ' +
  'breaks_taken, flagged_review, correction_notes, note, task_notes, worker_added, attested_at, unsigned_at, edited_at, ' +
  'edited_by, approved, approved_by, approved_at'

/** Reads one shift again into its place among the others. A deleted one leaves it. */
export async function rereadShift(team: Team, id: string): Promise<void> {
  const { data, error } = await supa.from('time_entries').select(SHIFT).eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  const others = team.allTes.filter((shift) => shift.id !== id)
  const shift = data as unknown as Shift | null
  const older = shift ? others.findIndex(({ clock_in }) => Date.parse(clock_in) < Date.parse(shift.clock_in)) : -1
  if (shift) others.splice(older < 0 ? others.length : older, 0, shift)
  team.allTes = others
  if (shift) await nameOthers({ ...team, allTes: [shift], pays: [] })
}

/** A list that is too long for a page, in one answer. */
async function readWhole<Row>(
  procedure: 'list_time_entries' | 'list_worker_payments',
  business: string,
): Promise<Row[]> {
  const { data, error } = await supa.rpc(procedure, { p_employer: business })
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
async function nameOthers({ nameOf, allTes, pays }: Team): Promise<void> {
  const { __auditActor: actor, __auditActorName: name } = window
  if (actor && name && !nameOf.has(actor)) nameOf.set(actor, name)
  const named = new Set([
    ...allTes.flatMap(({ edited_by, approved_by }) => [edited_by, approved_by]),
    ...pays.map(({ recorded_by }) => recorded_by),
  ])
  const others = await namesOf([...named].filter((id) => !nameOf.has(id ?? '')))
  for (const [id, name] of others) nameOf.set(id, name)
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
