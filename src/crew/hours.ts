import { payPeriodRange } from '../business/pay-period'
import { supa } from '../core/client'
import { clearOpenShift } from '../core/device/open-shift'
import { pageAll } from '../core/reading'
import { isOwn } from '../core/sync/queue'
import { cachedFetch, keepRead, lastRead } from '../core/sync/reads'
import { ZBQ } from '../core/sync/store'
import { qUpsert, qUpsertAll, type Saved } from '../core/sync/write'
import { crew, type WorkerContext } from './context'
import { isSignedIn, within } from './session'
import { type Punch, type Shift, WAREHOUSE, withPunches } from './shift'

/** As many of the newest shifts lie on the phone for places without signal. */
const KEPT = 30
const DAY = 86_400_000

const copyOf = (person: string) => `timesheet_${person}`

export interface Hours {
  shifts: Shift[]
  from: WorkerContext['hoursFrom']
}

let expected: Promise<Shift[] | null | undefined> | undefined

/** The next reading takes these hours, which come with what the app opens with. */
export function expectHours(answer: Promise<Shift[] | null | undefined>): void {
  expected = answer
}

/** The shifts that the clock and the timesheet need, from the backend or else from the phone. */
export async function readHours(person: string): Promise<Hours> {
  const answer: { shifts?: Shift[] | null } = {}
  const come = expected && within(expected, null)
  expected = undefined
  const newest: Shift[] = await cachedFetch(copyOf(person), async () => {
    const shifts = await come
    answer.shifts = shifts ? newestFirst(shifts) : await _myTes(person, sinceLastPeriod())
    if (!answer.shifts) throw new Error('The hours could not be read.')
    return answer.shifts.slice(0, KEPT)
  })
  if (answer.shifts) return { shifts: answer.shifts, from: 'backend' }
  return { shifts: newest, from: answer.shifts === null && !newest.length ? 'nowhere' : 'phone' }
}

/** Only what the phone knows, at once; nothing when it never had an answer. */
export function keptHours(person: string): Hours | null {
  const shifts: Shift[] | null = lastRead(copyOf(person))
  return shifts && { shifts, from: 'asked' }
}

/**
 * The person's shifts, the newest first, from every profile that the employer keeps of them: all, those since an instant, or
 * those that had ended and begun before one. Null when they can't be read, which is not the same as none.
 */
export async function _myTes(
  person: string,
  since: Date | null = null,
  before: Date | null = null,
): Promise<Shift[] | null> {
  if (!(await isSignedIn(person))) return null
  const [from, until] = [since, before].map((at) => at?.toISOString() ?? null)
  const all = supa.rpc('my_time_entries', { p_since: from, p_before: until }).retry(false)
  const { data, error } = await within<{ data: unknown; error: unknown }>(all, { data: null, error: 'too slow' })
  if (!error) return Array.isArray(data) ? newestFirst(data) : null
  if (error === 'too slow') return null
  const own = pageAll((first, last) => {
    const read = supa.from('time_entries').select('*').eq('worker', person).order('clock_in').order('id')
    return (from ? read.or(`clock_in.gte.${from},clock_out.is.null`) : read).range(first, last).retry(false)
  })
  return within(own.then(newestFirst), null)
}

/**
 * Of the shifts that the phone knows, those that the backend lost: it was put back to a backup older than them. What the
 * office deleted stays deleted.
 */
export async function lostShifts(known: Shift[], shifts: Shift[]): Promise<Shift[]> {
  const there = new Set(shifts.map(({ id }) => id))
  const missing = known.filter(({ id, worker }) => worker === crew.user.id && !there.has(id))
  if (!missing.length) return []
  const asked = supa.rpc('lost_shifts', { p_ids: missing.map(({ id }) => id) }).retry(false)
  const { data } = await within<{ data: string[] | null }>(asked, { data: null })
  return missing.filter(({ id }) => data?.includes(id))
}

/** What the person worked in the warehouse, all of it. Most employers don't count that, and nobody asks for it there. */
export async function readWarehouse(person: string): Promise<WorkerContext['warehouse']> {
  if (!crew.lunchCfg.payroll_warehouse_from) return []
  const copy = `warehouse_${person}`
  const known = lastRead(copy)
  if (!(await isSignedIn(person))) return known
  const asked = supa.rpc('my_warehouse_sessions').retry(false)
  const { data } = await within<{ data: unknown }>(asked, { data: null })
  if (!Array.isArray(data)) return known
  keepRead(copy, data)
  return data
}

/** All that the person is paid for by the hour, as far as the clock keeps it up to date, the newest first. */
export function countedShifts(): Shift[] {
  const { lastTes, warehouse } = crew
  return newestFirst([...lastTes, ...(warehouse ?? []).map((shift) => ({ ...shift, job_id: WAREHOUSE }))])
}

/** What this phone wrote about the person's shifts and the backend has not taken. */
export async function ownPunches(): Promise<Punch[]> {
  const writes = (await ZBQ.all()).filter((write) => write.table === 'time_entries' && isOwn(write, crew.user.id))
  return writes.sort((one, other) => one.ts - other.ts) as Punch[]
}

/** Writes a shift, now or when there is signal. What is written is known here before anybody reads it again. */
export async function savePunch(shift: Shift): Promise<Saved> {
  return know(shift, await qUpsert('time_entries', shift, 'id'))
}

/** The end of a shift and the beginning of the next, of which the phone keeps both or neither. */
export async function saveSwitch(ended: Shift, begun: Shift, onKept: () => void): Promise<[Saved, Saved]> {
  const [end, beginning] = await qUpsertAll('time_entries', [ended, begun], 'id', onKept)
  return [know(ended, end!), know(begun, beginning!)]
}

/** Takes back a shift whose beginning was refused. The clock may have been drawn with it meanwhile. */
export function dropShift({ id }: Shift): void {
  clearOpenShift(crew.user.id)
  crew.lastTes = crew.lastTes.filter((shift) => shift.id !== id)
}

function know(shift: Shift, saved: Saved): Saved {
  if (saved.error) return saved
  crew.lastTes = withPunches(crew.lastTes, [{ payload: shift }])
  const kept = keptHours(crew.user.id)
  if (saved.online && kept) {
    keepRead(copyOf(crew.user.id), withPunches(kept.shifts, [{ payload: shift }]).slice(0, KEPT))
  }
  return saved
}

/**
 * Two pay periods, whatever the cadence: what the timesheet can show, with the night before, whose hours reach into them.
 * Where the business works it may still be the day before.
 */
export function sinceLastPeriod(): Date {
  return new Date(payPeriodRange('monthly', 'last', crew.lunchCfg).from.getTime() - 2 * DAY)
}

function newestFirst(shifts: Shift[]): Shift[] {
  return withPunches(shifts, [])
}
