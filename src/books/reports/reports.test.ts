/*
 * Runs the reports against a test backend, first by calling business_report directly and then
 * through the page and its CSV file. The setup empties the records of one firm and adds rows that
 * lie on the edges of a quarter, so each expected figure can be added up by hand. The tests share
 * that firm and depend on their order: the second removes the invoices it made, and the last one
 * changes the firm's country and adds an expense that would alter the figures of the others.
 */
import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { idOf, otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

let backend: TestBackend
const [job, customer, worker] = ['job', 'customer', 'worker'].map((name) => idOf(`reported ${name}`)) as [
  string,
  string,
  string,
]

beforeAll(async () => {
  backend = await startBackend()
  for (const [table, column] of [
    ['time_entries', 'employer'],
    ['expenses', 'client_id'],
    ['invoices', 'owner'],
  ]) {
    // A placeholder can stand for a value but not for a table or a column, so these names are put
    // in from the fixed list above.
    await backend.sql(`delete from ${table} where ${column} = $1`, [otherFirm])
  }
  await backend.sql('delete from private.materials where employer = $1', [otherFirm]).catch(() => {})
  await backend.sql(
    `update client_settings set country = 'Canada', province = 'Alberta', time_zone = 'America/Edmonton' where client_id = $1`,
    [otherFirm],
  )
  // The night shift below lasts 3 h 50 min less a break of 30 min, so 3.3333 hours at 30.15 make
  // the 100.50 of labour.
  await backend.sql(`insert into private.profiles (id, role, employer, pay_rate) values ($1, 'worker', $2, 30.15)`, [
    worker,
    otherFirm,
  ])
  await backend.sql(`insert into customers (id, owner, name) values ($1, $2, 'Osei Dental')`, [customer, otherFirm])
  await backend.sql(`insert into private.jobs (id, employer, name, budget_hours) values ($1, $2, 'Surgery', 4)`, [
    job,
    otherFirm,
  ])
  await backend.sql(
    `insert into invoices (owner, status, issued_on, due_on, paid_on, amount, amount_paid, gst_amount, customer_id, customer_name, job_id) values
       ($1, 'unpaid', '2026-02-01', '2026-03-31', '2026-02-10', 105, 52.5, 5, $2, 'Osei', $3), -- half paid, not due on the last day
       ($1, 'paid', '2026-03-31', '2026-03-31', '2026-04-02', 200, 200, 0, null, ' ann LEE', null), -- paid after the quarter
       ($1, 'paid', '2026-01-01', null, null, 10, 10, 0, null, 'Ann Lee', null), -- from before payments had a day
       ($1, 'unpaid', '2025-12-01', '2026-03-15', null, 40, 0, 0, null, 'Ann Lee', null), -- 16 days late
       ($1, 'draft', '2026-03-01', '2026-01-01', null, 7, 0, 0, $2, null, null),
       ($1, 'void', '2026-03-01', '2026-01-01', null, 999, 0, 0, $2, null, null)`,
    [otherFirm, customer, job],
  )
  // The deposits had paid for all of it.
  await backend.sql(
    `insert into invoices (owner, status, issued_on, amount, less_billed, gst_amount, customer_name) values
       ($1, 'unpaid', '2026-03-01', 0, 42, 2, 'Ann Lee'), ($1, 'draft', '2026-03-01', 0, 42, 2, 'Ann Lee')`,
    [otherFirm],
  )
  // Only a false approval keeps an expense out: the one with null counts. Its empty category and
  // missing vendor come back as "Uncategorized" and "(no vendor)".
  await backend.sql(
    `insert into expenses (client_id, spent_on, amount, tax_amount, category, vendor, approved, job_id) values
       ($1, '2026-01-01', 21, 1, 'Fuel', ' Esso ', true, $2), ($1, '2026-03-31', 10.5, 0.5, '', null, null, null),
       ($1, '2026-03-31', 500, 0, 'Fuel', 'Esso', false, $2), ($1, '2026-04-01', 500, 0, 'Fuel', 'Esso', true, $2)`,
    [otherFirm, job],
  )
  // One was sold on the spot; the other says again what an invoice says.
  await backend.sql(
    `insert into sales_receipts (owner, received_on, amount, gst_amount, source_invoice_id) values
       ($1, '2026-02-02', 21, 1, null), ($1, '2026-02-10', 52.5, 2.5, gen_random_uuid())`,
    [otherFirm],
  )
  // Ten at night on the quarter's last day where the business works is the next day in Greenwich.
  await backend.sql(
    `insert into time_entries (employer, worker, job_id, clock_in, clock_out, cost_category, breaks) values
       ($1, $2, $3, '2026-03-31T22:00-06:00', '2026-04-01T01:50-06:00', 'night',
         '[{"start_time": "2026-04-01T00:00-06:00", "end_time": "2026-04-01T00:30-06:00"}]'),
       ($1, $2, $3, '2026-04-01T08:00-06:00', '2026-04-01T09:00-06:00', null, null)`,
    [otherFirm, worker, job],
  )
})
// The backend is still undefined if it failed to start, and then there is nothing to close.
afterAll(() => backend?.close())

/**
 * Today is fixed to the last day of the quarter, since the age of a debt is counted from it: due
 * on 15 March is 16 days late.
 */
const QUARTER = { p_owner: otherFirm, p_from: '2026-01-01', p_to: '2026-03-31', p_today: '2026-03-31' }

test('each report counts by its own date', async () => {
  const { data, error } = await backend.client('other').rpc('business_report', QUARTER)
  expect(error).toBeNull()
  // Income is 52.50 of the half-paid invoice, 10 of the one without a payment day and 21 sold on
  // the spot. The tax adds 2.50, 1 and the 2 of the invoice that deposits had covered. Ann Lee's
  // 210 joins two spellings of her name, and Osei Dental's 112 includes the draft of 7 but not the
  // void one. The job counts its invoice without tax: 105 less 5.
  expect(data).toEqual({
    income: 83.5,
    gst_collected: 5.5,
    pst_collected: 0,
    expenses: 31.5,
    gst_paid: 1.5,
    categories: [
      { name: 'Fuel', amount: 21 },
      { name: 'Uncategorized', amount: 10.5 },
    ],
    vendors: [
      { name: 'Esso', count: 1, amount: 21 },
      { name: '(no vendor)', count: 1, amount: 10.5 },
    ],
    customers: [
      { name: 'Ann Lee', amount: 210 },
      { name: 'Osei Dental', amount: 112 },
    ],
    aged: [52.5, 0, 40, 0, 0],
    jobs: [
      {
        name: 'Surgery',
        invoiced: 100,
        labour: 100.5,
        materials: 21,
        hours: 3.3333,
        budget: 4,
        hours_by_code: { night: 3.3333 },
        budget_by_code: {},
      },
    ],
    stock: 0,
  })
  // Without dates the approved expense of 1 April counts too: 31.50 and 500.
  const open = await backend.client('other').rpc('business_report', { ...QUARTER, p_from: null, p_to: null })
  expect(open.data.expenses).toBe(531.5)
  for (const who of ['crew', 'owner', undefined] as const) {
    expect((await backend.client(who).rpc('business_report', QUARTER)).error).not.toBeNull()
  }
})

test('each payment counts on its own day, with its share of both taxes', async () => {
  const client = backend.client('other')
  const income = async (month: string) => {
    // Each month is read up to its 30th, so a payment dated on a 31st would be missed.
    const [p_from, p_to] = [`2025-${month}-01`, `2025-${month}-30`]
    const { data } = await client.rpc('business_report', { ...QUARTER, p_from, p_to })
    return [data.income, data.gst_collected, data.pst_collected]
  }
  const invoice = async () => {
    const taxes = { sub_total: 1000, gst_amount: 50, tax_2_amount: 99.75, amount: 1149.75 }
    const row = { owner: otherFirm, status: 'unpaid', issued_on: '2025-09-01', ...taxes }
    return (await client.from('invoices').insert(row).select('id').single()).data!.id
  }
  const pay = (p_invoice: string, p_amount: number, p_paid_on: string) =>
    client.rpc('record_invoice_payment', {
      p_invoice,
      p_payment: crypto.randomUUID(),
      p_amount,
      p_method: 'Cash',
      p_paid_on,
    })

  const halved = await invoice()
  await pay(halved, 574.87, '2025-09-20')
  // 574.87 is a hair under half of 1149.75, so its share of the second tax is 49.8746, rounded to
  // 49.87. The payment that settles the invoice must bring the remaining 49.88, or the two would
  // not add up to 99.75.
  expect(await income('09')).toEqual([574.87, 25, 49.87])
  await pay(halved, 574.88, '2025-10-05')
  expect([await income('09'), await income('10')]).toEqual([
    [574.87, 25, 49.87],
    [574.88, 25, 49.88],
  ])

  const marked = await invoice()
  await client.rpc('mark_invoice_paid', { p_invoice: marked, p_method: 'Cash', p_paid_on: '2025-09-30' })
  // Raising a paid invoice by 100 leaves 100 open. October then gets 60 on top of 574.88, and
  // marking it as paid again counts just the last 40 in November, not the whole amount.
  await client.from('invoices').update({ amount: 1249.75, sub_total: 1100 }).eq('id', marked)
  await pay(marked, 60, '2025-10-07')
  await client.rpc('mark_invoice_paid', { p_invoice: marked, p_method: 'Cash', p_paid_on: '2025-11-08' })
  const months = [await income('09'), await income('10'), await income('11')]
  expect(months.map(([received]) => received)).toEqual([1724.62, 634.88, 40])
  // The taxes stayed the same when the amount was raised, so both invoices together still bring
  // twice 99.75.
  expect(months.reduce((sum, [, , second]) => sum + second, 0)).toBeCloseTo(199.5)
  await backend.sql('delete from invoices where id = any ($1)', [[halved, marked]])
})

test('screen and file show the same figures, and none when they cannot be read', async () => {
  // The browser's clock is in Tokyo while the firm works in Edmonton, and the period must still
  // read as the days that were typed.
  const page = await openPage(backend, 'dashboard.html#view-reports', {
    as: 'other',
    expectedErrors: /503/,
    timezoneId: 'Asia/Tokyo',
  })
  await page.fill('#rep-from', '2026-01-01')
  await page.fill('#rep-to', '2026-03-31')
  // The page writes the period after it has drawn the tables and kept the report for the export,
  // so both are ready once this text appears.
  await page.getByText('Jan 1, 2026 – Mar 31, 2026').waitFor()
  const amounts = async (table: string) =>
    (await page.locator(`#rep-${table} td.num`).allTextContents()).map((text) => text.replace(/[$,]/g, ''))
  // The wait for the download starts before the click, or the event could pass unnoticed.
  const [file] = await Promise.all([page.waitForEvent('download'), page.click('#rep-export')])
  expect(file.suggestedFilename()).toBe('wrenfold-reports-2026-01-01_2026-03-31.csv')
  // A line of the file reads as JSON once it stands in brackets, as its cells are quoted. This
  // holds as long as no cell contains a line break or a quotation mark.
  const cells = (await readFile(await file.path(), 'utf8'))
    .split('\n')
    .map((line) => JSON.parse(`[${line}]`) as string[])
  // Collects the cells of a section without the first of each row, from below its heading to the
  // next empty row, or to the end of the file for the last section. Skipped rows are column heads.
  const under = (head: string, skipped = 0) => {
    const start = cells.findIndex(([first]) => first === head) + 1 + skipped
    const end = cells.findIndex(([first], at) => at >= start && first === '')
    return cells.slice(start, end < 0 ? undefined : end).flatMap(([, ...figures]) => figures)
  }
  expect(await amounts('pnl')).toEqual(under('Profit & Loss'))
  expect(await amounts('expcat')).toEqual(under('Expenses by category'))
  // The table on the page ends with two more figures than the file has.
  expect((await amounts('byvendor')).slice(0, -2)).toEqual(under('Spend by vendor', 1))
  expect(await amounts('bycust')).toEqual(under('Sales by customer (invoiced)'))
  expect(await amounts('gst')).toEqual(under('GST/HST summary'))
  // The file also gives the hours and the budget, which the page doesn't show as amounts.
  expect([...(await amounts('jobcosts')), '3.33', '4']).toEqual(under('Job costing', 1))
  expect(await amounts('jobcosts')).toEqual(['100.00', '100.50', '21.00', '-21.50'])
  await page.click('text=Job costs')
  expect(await page.innerText('#rep-jobcosts')).toContain('3.33 / 4.00 h (83%) — nearing budget')
  await expectAccessible(page, '#view-reports')

  // From here on the report can't be read. Changing a day loads it again, and the old figures must
  // go, as they would be taken for those of the new period.
  await page.route('**/rpc/business_report', (route) => route.fulfill({ status: 503, json: {} }))
  await page.fill('#rep-from', '2025-01-01')
  await page
    .locator('#rep-jobcosts')
    .getByText('These figures could not be loaded, so none are shown. Reload to try again.')
    .waitFor()
  expect(await page.locator('.rep-section td.num').count()).toBe(0)
})

test('in the United States the sales tax on a purchase is a cost', async () => {
  await backend.sql(
    `update client_settings set country = 'USA', province = null, currency = 'USD', gst_rate = 7.25, pst_rate = 0 where client_id = $1`,
    [otherFirm],
  )
  await backend.sql(
    `insert into expenses (client_id, spent_on, amount, tax_amount, vendor, billable) values ($1, '2026-02-03', 107.25, 7.25, 'Lumber Bros', true)`,
    [otherFirm],
  )
  const page = await openPage(backend, 'dashboard.html#view-billtime', { as: 'other' })
  // The purchase is listed at its full price, with the 7.25 of tax inside.
  await page.locator('#bt-exp-list [data-id]', { hasText: 'Lumber Bros' }).getByText('$107.25').waitFor()
  await page.evaluate(() => window.__showView!('view-reports'))
  await page.fill('#rep-from', '2026-01-01')
  await page.fill('#rep-to', '2026-03-31')
  await page.getByText('Jan 1, 2026 – Mar 31, 2026').waitFor()
  await page.getByRole('tab', { name: 'Tax' }).click()
  const table = page.locator('#rep-gst')
  // The 8.75 of tax paid on purchases is not taken off: if it were, 5.50 would become -3.25. No
  // row mentions it either.
  expect((await table.innerText()).split(/\s*\n\s*/)).toEqual([
    'State sales tax collected (on invoices)\t$5.50',
    'Net State sales tax owing\t$5.50',
  ])
  expect(await page.getByText('input credits').isVisible()).toBe(false)
  const [file] = await Promise.all([page.waitForEvent('download'), page.click('#rep-export')])
  const text = await readFile(await file.path(), 'utf8')
  // The match runs across lines but stops at the first empty row, so it holds the whole section
  // and would show a row of tax paid.
  expect(/"State sales tax summary"\n(.*?)\n""/s.exec(text)![1]).toBe(
    '"Collected (on invoices)","5.50"\n"Net owing","5.50"',
  )
  await page.evaluate(() => window.__showView!('view-expenses'))
  await page.click('text=+ New expense')
  expect(await page.locator('#c-exp-tax-note').innerText()).toBe(
    'Amount is the full total you paid (tax included). State sales tax paid is just the tax portion inside it. Leave it 0 if unsure.',
  )
})
