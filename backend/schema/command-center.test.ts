/*
 * Fills one firm with hand-picked rows and compares what command_center returns for it with sums
 * worked out by hand. What the firm had is deleted first, then jobs, money and shifts go in, and a
 * single call reads them together. A row added for one figure can therefore move another, so check
 * a new one against each expectation.
 */
import { expect, test } from 'vitest'
import { backendForTest, idOf } from '../../tests/backend'
import { otherFirm } from '../seed/world'

const MARCH = { p_owner: otherFirm, p_today: '2026-03-15', p_since: '2026-03-08T06:00Z' }
const worker = idOf('worker of March')

test('the command center adds up what there ever was, and lists only this week', async () => {
  const { sql, client } = await backendForTest()
  for (const [table, column] of [
    ['time_entries', 'employer'],
    ['expenses', 'client_id'],
    ['estimates', 'owner'],
    ['sales_receipts', 'owner'],
    ['invoices', 'owner'],
  ]) {
    await sql(`delete from ${table} where ${column} = $1`, [otherFirm])
  }
  await sql(
    `insert into private.profiles (id, role, employer, full_name, pay_rate) values ($1, 'worker', $2, 'Ida', 30)`,
    [worker, otherFirm],
  )
  // Of each job what it was billed for, and what was spent on it.
  for (const [name, billed, spent] of [
    ['b', 99],
    ['c', 98],
    ['d', 97],
    ['e', 96],
    ['a', 100, 20],
    ['idle'],
    ['less', 0, 10],
    ['loss', 10, 70],
  ]) {
    const [job] = await sql('insert into private.jobs (employer, name) values ($1, $2) returning id', [otherFirm, name])
    const row = [otherFirm, job!.id]
    // A 0 is skipped like a missing value: 'less' gets no invoice, just its expense of 10.
    if (billed)
      await sql(
        `insert into invoices (owner, job_id, status, issued_on, amount) values ($1, $2, 'draft', '2016-05-01', $3)`,
        [...row, billed],
      )
    if (spent)
      await sql(`insert into expenses (client_id, job_id, spent_on, amount) values ($1, $2, '2016-05-01', $3)`, [
        ...row,
        spent,
      ])
  }
  // Without paid_on, money counts in the month of issue: March gets 60 here and 5 from the
  // receipt. Owed is 40 - 10 plus 50; the overpaid invoice counts as 0, not -10. What is due today
  // isn't late yet, so 30 is.
  await sql(
    `insert into invoices (owner, status, issued_on, due_on, paid_on, amount, amount_paid) values
       ($1, 'unpaid', '2016-05-01', '2026-03-14', null, 40, 10), ($1, 'unpaid', '2026-03-01', '2026-03-15', null, 50, 0),
       ($1, 'unpaid', '2026-03-01', '2026-03-01', null, 50, 60), ($1, 'void', '2026-03-01', '2026-03-01', null, 70, 0),
       ($1, 'paid', '2026-01-01', '2026-03-01', '2026-02-28', 80, 80), ($1, 'paid', '2025-09-01', '2025-09-30', '2025-09-30', 90, 90)`,
    [otherFirm],
  )
  await sql(`insert into sales_receipts (owner, received_on, amount) values ($1, '2026-03-02', 5)`, [otherFirm])
  // An undecided expense counts and a refused one doesn't, so March has 3 without the 500.
  await sql(
    `insert into expenses (client_id, spent_on, amount, approved) values
       ($1, '2026-03-01', 3, null), ($1, '2026-02-28', 4, true), ($1, '2026-03-01', 500, false), ($1, '2026-01-31', 6, true)`,
    [otherFirm],
  )
  // working_option counts from 0, so the last quote is worth 20: 7 + 0 + 20 = 27. The draft is
  // left out.
  await sql(
    `insert into estimates (owner, status, amount, options, working_option) values ($1, 'sent', 7, null, null),
       ($1, 'sent', null, null, null), ($1, 'draft', 8, null, null), ($1, 'sent', 10, '[{"amount": 10}, {"amount": 20}]', 1)`,
    [otherFirm],
  )
  // An open shift is listed however old it is. Of the others the start decides: the one begun at
  // 05:00 is out, though it ended after p_since.
  await sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) values ($1, $2, '2025-12-01T14:00Z', null),
       ($1, $2, '2026-03-08T05:00Z', '2026-03-08T07:00Z'), ($1, $2, '2026-03-08T06:00Z', '2026-03-08T08:00Z')`,
    [otherFirm, worker],
  )
  const { data } = await client('other').rpc('command_center', MARCH)
  expect(data).toMatchObject({
    collected: { '2026-03': 65, '2026-02': 80 },
    spent: { '2026-03': 3, '2026-02': 4 },
    owed: { total: 80, late: 30, late_count: 1 },
    quotes: { total: 27, count: 3 },
    shifts: [{ clock_out: null }, { clock_out: '2026-03-08T08:00:00+00:00' }],
    people: [{ full_name: 'Ida', pay_rate: 30 }],
  })
  // The four best margins, then the worst loss. 'a' was billed most but keeps 80, which makes it
  // fifth; 'less' lost 10, not 60.
  expect(data.jobs.map(({ name, margin }: any) => `${name} ${margin}`)).toEqual([
    'b 99',
    'c 98',
    'd 97',
    'e 96',
    'loss -60',
  ])
  // Without expenses no job loses money, so the fifth place stays empty.
  await sql('delete from expenses where client_id = $1', [otherFirm])
  expect((await client('other').rpc('command_center', MARCH)).data.jobs).toHaveLength(4)
  expect((await client('crew').rpc('command_center', MARCH)).error?.code).toBe('42501')
})
