/*
 * Runs tables of cases against a real database, so that a rule worked out twice can't drift apart
 * unnoticed. One backend serves the whole run and keeps its rows from test to test. Each test
 * therefore first writes the settings or rows that its cases depend on, for the same firm, then
 * asks the database and compares its answer with the table's value. Only the hours are worked out
 * here on both sides, by the database and by the pages' own functions.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { DUE_DATES, OWN_TERMS } from '../../src/business/due-date.cases'
import { AGREED } from '../../src/business/estimate-options.cases'
import { fmtHrs, netHoursOf } from '../../src/business/hours'
import { PAID_HOURS } from '../../src/business/hours.cases'
import { OWN_NAMES, TAX_CASES } from '../../src/business/sales-tax.cases'
import { SUMS } from '../../src/sales/tax.cases'
import { type PaidTime, paidShiftsOf } from '../../src/team/team'
import { startBackend, type TestBackend } from '../../tests/backend'
import { firm, idOf } from '../seed/world'

// What a page shows while somebody types and the database stores afterwards is worked out by both. Each rule has a table of cases, which
// the page's own tests run as well.
let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
})
// If the start fails, this is still undefined here, and the question mark keeps a second error
// from covering the first.
afterAll(() => backend?.close())

test('pages and database charge the same taxes, and none to who is exempt', async () => {
  const [exempt] = await backend.sql(
    `insert into private.customers (owner, name, tax_exempt) values ($1, 'School board', true) returning id`,
    [firm],
  )
  const asked = 'select gst::float, pst::float, charged, doubled from wf.taxes($1, $2)'
  for (const [settings, gst, pst, charged, doubled = false] of TAX_CASES) {
    // A field that a case leaves out becomes null and is written as such, so nothing of the
    // previous case's settings lives on in the shared row.
    const { province = null, country = null, gst_rate = null, pst_rate = null, gst_number = null } = settings
    await backend.sql(
      'update client_settings set province = $2, country = $3, gst_rate = $4, pst_rate = $5, gst_number = $6 where client_id = $1',
      [firm, province, country, gst_rate, pst_rate, gst_number],
    )
    // The settings stand on both sides only so that a failure prints which case broke.
    expect([settings, await backend.sql(asked, [firm, null])]).toEqual([settings, [{ gst, pst, charged, doubled }]])
  }
  // This runs under the settings of the last case; only the customer passed as second argument
  // differs.
  expect(await backend.sql(asked, [firm, exempt!.id])).toEqual([{ gst: 0, pst: 0, charged: false, doubled: false }])
})

test('pages and database call taxes alike that a business has set up itself', async () => {
  for (const [settings, gst, pst, ...names] of OWN_NAMES) {
    const { province = null, country = null, gst_rate = null, custom_taxes } = settings
    await backend.sql(
      `update client_settings set province = $2, country = $3, gst_rate = $4, custom_taxes = $5, pst_rate = null where client_id = $1`,
      [firm, province, country, gst_rate, JSON.stringify(custom_taxes)],
    )
    // The values come back in the order of the select, the first tax's name and then the second's,
    // which lets both lists be cut to the same length below.
    const [called] = await backend.sql('select wf.tax_name($1, $2), wf.tax_name($1, $3, true) as second', [
      firm,
      gst,
      pst,
    ])
    // A country with one tax has no second to name.
    expect(Object.values(called!).slice(0, country ? 1 : 2)).toEqual(names.slice(0, country ? 1 : 2))
  }
  // The settings row is shared, and these names would otherwise stay for the tests that follow.
  await backend.sql('update client_settings set custom_taxes = null where client_id = $1', [firm])
})

test.each(SUMS)('an invoice comes to what its form showed: %s', async (_what, line_items, gst_pct, tax_2_pct, sums) => {
  const p_invoice = { owner: firm, line_items, gst_pct, tax_2_pct }
  const { data } = await backend.client('bookkeeper').rpc('make_invoice', { p_invoice }).throwOnError()
  // The aliases are the keys of the case's sums, so the stored row can be compared as a whole.
  const stored =
    'select sub_total::float sub, gst_amount::float gst, tax_2_amount::float pst, amount::float total from invoices'
  expect(await backend.sql(`${stored} where id = $1`, [(data as { id: string }).id])).toEqual([sums])
})

test('an invoice is due on the day that its form showed', async () => {
  // Stored once, before the loop, because the cases may name these terms.
  await backend.sql('update client_settings set payment_terms = $2 where client_id = $1', [
    firm,
    JSON.stringify(OWN_TERMS),
  ])
  for (const [terms, issued, due] of DUE_DATES) {
    const answer = await backend.sql('select wf.due_on($1, $2, $3)::text as due', [firm, terms, issued])
    expect([terms, answer]).toEqual([terms, [{ due }]])
  }
})

test('pages and database know of the same agreed price', async () => {
  for (const [what, estimate, price, net] of AGREED) {
    // The estimate is only built as a row in the query and never stored; columns that the case
    // doesn't name are null in it.
    const answer = await backend.sql(
      `select wf.agreed_price(e)::float as price, wf.agreed_net(e)::float as net from jsonb_populate_record(null::estimates, $1) e`,
      [JSON.stringify(estimate)],
    )
    // A case without a net price expects the database to say 0.
    expect([what, answer]).toEqual([what, [{ price, net: net ?? 0 }]])
  }
})

test('pages and database pay the same hours of a shift, also where pages work out what all of them were worth', async () => {
  const owner = backend.client('owner')
  for (const [what, { clock_in, clock_out, breaks, active_break_start }, rule, hours] of PAID_HOURS) {
    const { auto_lunch, auto_lunch_threshold_min = null, auto_lunch_deduct_min = null } = rule
    const settings = 'auto_lunch = $2, auto_lunch_threshold_min = $3, auto_lunch_deduct_min = $4'
    await backend.sql(`update client_settings set ${settings}, earlier_rules = '[]' where client_id = $1`, [
      firm,
      auto_lunch,
      auto_lunch_threshold_min,
      auto_lunch_deduct_min,
    ])
    // Exactly one shift may exist, because the first row of each answer is taken as the one of
    // this case.
    await backend.sql('delete from time_entries where employer = $1', [firm])
    await backend.sql(
      `insert into time_entries (employer, worker, clock_in, clock_out, breaks, active_break_start) values ($1, $2, $3, $4, $5, $6)`,
      [firm, idOf('crew'), clock_in, clock_out, JSON.stringify(breaks), active_break_start],
    )
    const [worked] = await backend.sql('select coalesce(hours, 0) as hours from wf.worked($1)', [firm])
    const { data } = await owner.rpc('list_paid_time', { p_employer: firm }).throwOnError()
    const [known] = (data as unknown as PaidTime[]).flatMap(paidShiftsOf)
    // Both sums go through the pages' formatting and back to a number, so they must agree in what
    // is displayed and not in every further decimal.
    const told = [worked!.hours, netHoursOf(known!, rule)].map((sum) => Number(fmtHrs(sum)))
    expect([what, ...told]).toEqual([what, hours, hours])
  }
})
