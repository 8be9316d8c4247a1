import { offerCrew } from '../../business/people/choices'
import { todayAt } from '../../business/settings'
import { visitOf } from '../../business/visits/planned'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { hasSent } from '../../core/has-sent'
import { toast } from '../../core/toast'
import type { Plan, Visit } from '../visits/plans'
import { isSureToUndo, tellMarked } from '../visits/undo'
import type { Upcoming } from './upcoming'

const CHANGED = 'somebody has changed this visit meanwhile, or you may only look at it here.'

/** A visit where it stands now. */
export interface Standing {
  key: string
  plan: Plan
  date: string
  day: string
  worker: string | null
  record?: Pick<Visit, 'id' | 'status'> & Partial<Pick<Visit, 'invoiced' | 'moved_to' | 'worker'>>
}

/** Moves a visit to another day or gives it to somebody else. Answers true when there is something new to see. */
export async function rescheduleVisit(visit: Standing): Promise<boolean> {
  const { plan, date, day, worker } = visit
  return hasSent({
    title: 'Reschedule / reassign',
    note: [plan.customer_name, plan.title].filter(Boolean).join(' · '),
    fields: [
      { name: 'date', label: 'Visit date', type: 'date', value: day },
      {
        name: 'worker',
        label: 'Assigned to',
        type: 'select',
        value: worker,
        offer: (select) => offerCrew(select, plan.employer, { nameless: 'Worker' }),
      },
    ],
    save: (entered) => placeVisit(visit, entered.date || date, entered.worker || null),
  })
}

/** What is stored of the day: nothing where it is the planned one. */
const movedTo = (planned: string, day: string) => (day === planned ? null : day)

/**
 * Lets a visit take place on a day, with somebody. Back where its plan has it, nothing is kept of it. Says what went wrong,
 * or nothing.
 */
export async function placeVisit(visit: Standing, day: string, worker: string | null): Promise<string | undefined> {
  const { plan, date, record } = visit
  const place = { moved_to: movedTo(date, day), worker }
  const change = record ? changesTo({ moved_to: movedTo(date, visit.day), worker: visit.worker }, place) : place
  if (!Object.keys(change).length) return
  const isPlanned = !record || record.status === 'planned'
  const fault =
    isPlanned && !place.moved_to && worker === (plan.worker || null)
      ? record && (await remove(record))
      : await write(visit, change)
  return fault ? `Couldn't save: ${fault}` : undefined
}

/** When one of an earlier day was done is known to nobody any more. */
export const finishVisit = (visit: Standing, reload: () => unknown) =>
  mark(visit, 'done', visit.day < todayAt(visit.plan.employer) ? null : new Date().toISOString(), reload)
export const skipVisit = (visit: Standing, reload: () => unknown) => mark(visit, 'skipped', null, reload)

/** Offers at once to take it back: a visit of an earlier day leaves the list with its mark. */
async function mark(
  visit: Standing,
  status: 'done' | 'skipped',
  completed_at: string | null,
  reload: () => unknown,
): Promise<boolean> {
  const { key, worker, plan, record } = visit
  const fault = await write(visit, { status, worker, price: plan.price, completed_at })
  if (fault) toast(`Couldn't save: ${fault}`)
  else tellMarked(status, () => reopenVisit(key, { status: record?.status, completed_at }), reload)
  return !fault || fault === CHANGED
}

/**
 * Takes back that a visit was marked as done or skipped. It is as it was before, on its day, and its invoice stays if it has one by now.
 * Told when the mark was set (`completed_at`), it leaves alone what the crew has finished since.
 */
export async function reopenVisit(
  key: string,
  { status = 'planned', completed_at }: { status?: string | undefined; completed_at?: string | null } = {},
): Promise<boolean> {
  const visits = supa.from('service_visits').update({ status, price: null, completed_at: null, billed_by_hand: false })
  let marked = visits.match(visitOf(key)).in('status', ['done', 'skipped'])
  if (status === 'planned') marked = marked.is('started_at', null)
  if (completed_at !== undefined) marked = marked.filter('completed_at', completed_at ? 'eq' : 'is', completed_at)
  const answer = await marked.select('id, invoiced')
  if (answer.data?.[0]?.invoiced) toast('It has been billed: its invoice stays.')
  return hasChanged(answer)
}

/** Forgets what happened to a visit, so that it stands where its plan has it. */
export async function undoVisit({ record, plan }: Upcoming): Promise<boolean> {
  if (!record) return true
  if (!(await isSureToUndo(record, plan.customer_name))) return false
  const fault = await remove(record)
  if (fault) toast(`Couldn't undo: ${fault}`)
  return true
}

/** Writes only over what the office has seen: since then the crew may have finished the visit, or a colleague moved it or sent somebody else. */
async function write({ key, plan, date, record }: Standing, change: Partial<Visit>): Promise<string | undefined> {
  const visits = supa.from('service_visits')
  const { data, error } = await (record
    ? asSeen(visits.update(change).match({ id: record.id, status: record.status }), {
        moved_to: record.moved_to,
        ...('worker' in change && { worker: record.worker }),
      }).select('id')
    : visits.insert({ employer: plan.employer, schedule_id: plan.id, visit_date: date, ...change }).select('id'))
  if (error && error.code !== '23505') return explain(error.message)
  if (data?.length) return
  // It may be this person's own doing, whose answer got lost.
  const stored = await supa.from('service_visits').select('*').match(visitOf(key)).maybeSingle()
  return stored.data && !Object.keys(changesTo(stored.data, change)).length ? undefined : CHANGED
}

/** Not one that was billed since: done again, it would be billed again. */
async function remove(record: NonNullable<Standing['record']>): Promise<string | undefined> {
  const { id, status, invoiced = false, moved_to, worker } = record
  const visit = supa.from('service_visits').delete().match({ id, status, invoiced })
  const { data, error } = await asSeen(visit, { moved_to, worker }).select('id')
  if (error) return explain(error.message)
  return data.length ? undefined : CHANGED
}

function asSeen<Query extends { filter(column: string, operator: string, value: unknown): Query }>(
  query: Query,
  seen: Partial<Pick<Visit, 'moved_to' | 'worker'>>,
): Query {
  const only = (all: Query, [column, value]: [string, string | null | undefined]) =>
    all.filter(column, value ? 'eq' : 'is', value ?? null)
  return Object.entries(seen).reduce(only, query)
}
