/*
 * Checks which stops a person gets and in what order, and how later entries go over known visits.
 * 4 March 2026 is a Wednesday, weekday 2, so a weekly plan that is active has a stop on that day.
 * The plans share one latitude, which leaves the longitude to decide what is near.
 */
import { expect, test } from 'vitest'
import { type Plan, stopsOf, type Visit, withLater } from './route'

const TODAY = '2026-03-04'
const plan = (id: string, lng: number | null, worker = 'ana') =>
  ({ id, worker, frequency: 'weekly', weekday: 2, lat: 51, lng }) as Plan
const visit = (schedule_id: string, more: Partial<Visit>): Visit => ({ schedule_id, visit_date: TODAY, ...more })
const route = (plans: Plan[], visits: Visit[] = []) =>
  stopsOf(plans, visits, 'ana', TODAY)
    .filter(({ day }) => day === TODAY)
    .map((stop) => stop.plan.id)
    .join(' ')

test('today’s open stops are driven from one to the nearest next', () => {
  const [far, near, middle] = [plan('far', -114.3), plan('near', -114), plan('middle', -114.1)]
  expect(route([near, far, middle])).toBe('near middle far')
  // The done stop keeps its place in the given order, and only the open ones are sorted by
  // distance.
  expect(route([near, far, middle], [visit('far', { status: 'done' })])).toBe('near far middle')
  // Without a longitude no distance can be measured, so this stop comes last.
  expect(route([near, far, plan('lost', null)])).toBe('near far lost')
})

test('a stop goes to whoever the office gave it to', () => {
  const plans = [plan('mine', -114), plan('hers', -114.1, 'bea')]
  expect(route(plans)).toBe('mine')
  // The worker on a visit's record outweighs the plan's, so the two stops change hands.
  expect(route(plans, [visit('mine', { worker: 'bea' }), visit('hers', { worker: 'ana' })])).toBe('hers')
})

test('a visit that began last night, or that nobody finished in days, can be finished', () => {
  const begun = { visit_date: '2026-03-03', status: 'started', worker: 'ana' }
  // Neither date is a Wednesday: the started records alone bring these stops, and the oldest comes
  // first although it is given last.
  const visits = [visit('mine', begun), visit('mine', { ...begun, visit_date: '2026-03-02' })]
  const keys = stopsOf([plan('mine', -114)], visits, 'ana', TODAY).map(({ key }) => key)
  expect(keys.slice(0, 3)).toEqual(['mine|2026-03-02', 'mine|2026-03-03', 'mine|2026-03-04'])
  expect(stopsOf([plan('mine', -114)], [visit('mine', { ...begun, status: 'done' })], 'ana', TODAY)[0]!.date).toBe(
    TODAY,
  )
})

test('whoever is there when the office ends the plan finishes the visit, and has no more of them', () => {
  const ended = { ...plan('mine', -114), active: false }
  const left = (status?: string) =>
    stopsOf([ended], status ? [visit('mine', { status, worker: 'ana' })] : [], 'ana', TODAY)
  // An ended plan yields no stops of its own; only a started record still brings one.
  expect([undefined, 'planned', 'started', 'done'].map((status) => left(status).length)).toEqual([0, 0, 1, 0])
})

test('what was written later goes over a visit field by field', () => {
  const later = [visit('lawn', { status: 'done' }), visit('pool', { status: 'started' })]
  // The later lawn entry doesn't name moved_to, so the earlier value stays; pool was unknown and
  // is added.
  expect(withLater([visit('lawn', { status: 'started', moved_to: '2026-03-05' })], later)).toEqual([
    visit('lawn', { status: 'done', moved_to: '2026-03-05' }),
    visit('pool', { status: 'started' }),
  ])
})
