/*
 * Runs the payroll rules for warehouse shifts against a started backend: rows go in by plain SQL,
 * decisions go through rpc calls made as different demo users, and the resulting lists are
 * compared by shift name. The setup puts one shift into each of the four lists that standing
 * reads. The tests share that database and depend on their order: the first settles those shifts,
 * the second adds to what is left, and the third deletes all shifts before each of its cases.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { type Demo, firm, idOf } from '../seed/world'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  for (const table of ['warehouse_shifts', 'time_entries']) await backend.sql(`delete from ${table}`)
  await backend.sql(
    `update client_settings set payroll_warehouse_from = '2026-03-02', time_zone = 'America/Edmonton' where client_id = $1`,
    [firm],
  )
  const [{ id: staff }] = (await backend.sql(`select id from warehouse_staff where user_id = $1`, [idOf('crew')])) as [
    { id: string },
  ]
  // A null person makes a shift unassigned, though it still has a staff row. The cutover date is
  // read in Edmonton time, seven hours behind UTC then, so 05:00Z is 22:00 on March 1 and 15:00Z
  // is 08:00 on March 2.
  const shifts: [string, string | null, string][] = [
    // In Calgary this is still the day before.
    ['early', 'crew', '2026-03-02T05:00Z'],
    ['counted', 'crew', '2026-03-02T15:00Z'],
    ['nobody’s', null, '2026-03-03T15:00Z'],
    ['double', 'crew', '2026-03-04T15:00Z'],
  ]
  for (const [name, person, from] of shifts) {
    await backend.sql(
      `insert into warehouse_shifts (id, employer, staff_id, person_id, clock_in, clock_out)
       values ($1, $2, $3, $4, $5, timestamptz '${from}' + interval '2 hours')`,
      [idOf(name), firm, staff, person && idOf(person), from],
    )
  }
  // Overlaps the double shift from 15:00Z to 15:30Z, and that half hour is enough to make it a
  // duplicate.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) values ($1, $2, '2026-03-04T10:00Z', '2026-03-04T15:30Z')`,
    [firm, idOf('crew')],
  )
})
afterAll(() => backend?.close())

const names = ['early', 'counted', 'nobody’s', 'double', 'forgotten', 'after it']
/**
 * An unknown id gives undefined, which still takes a place in the list, so an unexpected shift
 * fails the comparison.
 */
const nameOf = ({ id }: { id: string }) => names.find((name) => idOf(name) === id)

async function standing() {
  const { data } = await backend.client('owner').rpc('payroll_warehouse_sessions', { p_employer: firm })
  const { sessions, unassigned, duplicates, before_cutover } = data as any
  // The tests pick these by index: 0 counted, 1 unassigned, 2 duplicates, 3 before the cutover.
  return [sessions, unassigned.shifts, duplicates, before_cutover].map((list) => list.map(nameOf))
}

const settle = (who: Demo, name: string, p_action: string, more = {}) =>
  backend.client(who).rpc('resolve_warehouse_shift', { p_id: idOf(name), p_action, ...more })

test('the office settles what payroll can’t count by itself, and the crew is shown the same hours', async () => {
  expect(await standing()).toEqual([['counted'], ['nobody’s'], ['double'], ['early']])
  // The crew and another user can't decide, an exclusion needs a note that isn't blank, and the
  // shift can't be assigned to that other user.
  for (const refused of [
    settle('crew', 'early', 'include'),
    settle('other', 'early', 'include'),
    settle('owner', 'double', 'exclude', { p_note: ' ' }),
    settle('owner', 'nobody’s', 'assign', { p_person: idOf('other') }),
  ]) {
    expect((await refused).error).not.toBeNull()
  }
  await settle('owner', 'early', 'include', { p_note: 'Included in payroll' })
  await settle('bookkeeper', 'nobody’s', 'assign', { p_person: idOf('crew') })
  await settle('owner', 'double', 'exclude', { p_note: 'Paid as a shift' })
  // The excluded shift is in no list any more, and the rest come latest first.
  expect(await standing()).toEqual([['nobody’s', 'counted', 'early'], [], [], []])
  const own = await backend.client('crew').rpc('my_warehouse_sessions')
  expect((own.data as any[]).map(nameOf)).toEqual(['nobody’s', 'counted', 'early'])
  expect((await backend.client('other').rpc('payroll_warehouse_sessions', { p_employer: firm })).error).not.toBeNull()
})

test('a shift that nobody ended is over after twelve hours, and paid once the office has said when it was', async () => {
  const [{ id: staff }] = (await backend.sql('select id from warehouse_staff where user_id = $1', [idOf('crew')])) as [
    { id: string },
  ]
  const began = new Date(Date.now() - 64 * 3_600_000)
  const begin = () =>
    backend.sql(
      'insert into warehouse_shifts (id, employer, staff_id, person_id, clock_in) values ($1, $2, $3, $4, $5)',
      [idOf('forgotten'), firm, staff, idOf('crew'), began],
    )
  const owner = backend.client('owner')
  const waiting = async () =>
    ((await owner.rpc('payroll_warehouse_sessions', { p_employer: firm })).data as any).forgotten
  await begin()
  // The open shift must not block a new clock-in, which ends it at twelve hours. The same start is
  // then set up again to see that a clock-out alone does that too.
  expect((await owner.rpc('clock_in_staff', { p_staff: staff })).error, 'the next day').toBeNull()
  await owner.rpc('clock_out_staff', { p_staff: staff })
  expect(await waiting()).toMatchObject([{ hours: 12 }])
  await backend.sql('delete from warehouse_shifts where id = $1', [idOf('forgotten')])
  await begin()
  await owner.rpc('clock_out_staff', { p_staff: staff })
  expect(await waiting()).toMatchObject([{ hours: 12 }])
  const end = (hours: number) =>
    settle('owner', 'forgotten', 'end', { p_end: new Date(began.getTime() + hours * 3_600_000).toISOString() })
  // Their shift on a job the next morning takes none of the hours away, and neither does what they began in the warehouse before noon.
  const later = new Date(began.getTime() + 9 * 3_600_000)
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) values ($1, $2, $3, $3::timestamptz + interval '1 hour')`,
    [firm, idOf('crew'), later],
  )
  // Counted from the forgotten start, the job entry runs from hour 9 to 10 and this shift from
  // 10.5 to 11, both inside the twelve assumed hours.
  await backend.sql(
    `insert into warehouse_shifts (id, employer, staff_id, person_id, clock_in, clock_out)
     values ($1, $2, $3, $4, $5::timestamptz + interval '90 minutes', $5::timestamptz + interval '2 hours')`,
    [idOf('after it'), firm, staff, idOf('crew'), later],
  )
  expect(await waiting()).toMatchObject([{ hours: 12 }])
  expect((await standing())[0]).toContain('after it')
  expect((await end(-1)).error?.message).toMatch(/Enter when/)
  // An end at 9.5 is accepted but overlaps the job entry by half an hour, so the shift becomes a
  // duplicate until it is ended again at 8.
  expect((await end(9.5)).error).toBeNull()
  expect((await standing())[2], 'ended too late').toEqual(['forgotten'])
  expect((await owner.rpc('stop_warehouse_pay', { p_employer: firm, p_keep: true })).error).toBeNull()
  expect((await standing())[2], 'once later shifts don’t count any more').toEqual(['forgotten'])
  expect((await end(8)).error).toBeNull()
  expect(await waiting()).toEqual([])
  expect((await standing())[0]).toContain('forgotten')
})

test('whoever is clocked out worked as long as that took, up to 16 hours; any other end waits for the office', async () => {
  const staff = async (person: string) => {
    const found = await backend.sql('select id from warehouse_staff where user_id = $1 and active', [idOf(person)])
    if (found[0]) return found[0].id as string
    const row = `insert into warehouse_staff (employer, name, role, user_id) values ($1, $2, 'picker', $3) returning id`
    return (await backend.sql(row, [firm, person, idOf(person)]))[0]!.id as string
  }
  const [mine, colleague] = [await staff('crew'), await staff('lead')]
  const [owner, phone] = [backend.client('owner'), backend.client('crew')]
  // Gives back a function, so nothing happens until the case calls it. Switching off ends the
  // shift, and switching on again leaves the person usable for the next case.
  const setActive = (table: string, id: string) => async () => {
    for (const active of [false, true]) await backend.sql(`update ${table} set active = $2 where id = $1`, [id, active])
  }
  const byOffice = () => owner.rpc('clock_out_staff', { p_staff: mine })
  // After the start, in hours ago, and the way of ending come the expected hours and forgotten
  // flag. A clock-out at 15.5 counts in full, while one at 16.5 falls back to 12 and is flagged.
  // The last two ways keep their 5 hours but are flagged all the same.
  for (const [how, began, end, ...counted] of [
    ['by the office', 15.5, byOffice, 15.5, false],
    ['by its person', 13, () => phone.rpc('wh_clock_out'), 13, false],
    ['too late', 16.5, byOffice, 12, true],
    ['by leaving the roster', 5, setActive('warehouse_staff', mine), 5, true],
    ['by archiving', 5, setActive('private.profiles', idOf('crew')), 5, true],
  ] as const) {
    await backend.sql('delete from warehouse_shifts')
    const row = `insert into warehouse_shifts (employer, staff_id, person_id, clock_in) values ($1, $2, $3, now() - $4::float * interval '1 hour')`
    await backend.sql(row, [firm, mine, idOf('crew'), began])
    // A colleague clocks in before.
    if (began < 16) expect((await owner.rpc('clock_in_staff', { p_staff: colleague })).error).toBeNull()
    // The colleague's clock-in must have left this shift open, even at 13 and 15.5 hours, or it
    // could not count in full.
    await end()
    const hours = 'round(extract(epoch from clock_out - clock_in) / 3600, 1)::float'
    const [ended] = await backend.sql(`select ${hours} as hours, forgotten from warehouse_shifts where staff_id = $1`, [
      mine,
    ])
    // Object.values follows the column order of the select, and the name stands on both sides so
    // that a failure shows its case.
    expect([how, ...Object.values(ended!)]).toEqual([how, ...counted])
  }
})
