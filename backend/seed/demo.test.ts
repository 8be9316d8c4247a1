/*
 * Checks the planted demo as a whole against one backend that all the tests share. The setup reads
 * the list of tables from the database's own catalogue, and the first two tests walk that list, so
 * a new table is covered without being named here. The others recompute sums, numbers, stock and
 * hours in SQL and expect no row that disagrees. The last looks up the records that `known`
 * promises to other code.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { type Demo, firm, idOf, known } from './world'

/** Tables that pages read and the firm has nothing in. */
const EMPTY: Record<string, string> = {
  owner_accounts: 'it belongs to the owner, not to the firm',
  pay_records: 'no page works with them',
  payroll_runs: 'no page works with them',
  vertical_change_requests: 'the lawn-care firm asks for one',
}

/** Some that pages reach through procedures only. */
const BEHIND_PROCEDURES = ['affiliate_commissions', 'chat_channels', 'deliveries', 'marketplace_jobs', 'stock_levels']

let backend: TestBackend
/**
 * `business` holds the name of the column that ties a row to a firm, not an id; it is null where a
 * table has none.
 */
let tables: { table: string; business: string | null; read: boolean }[]

beforeAll(async () => {
  backend = await startBackend()
  // A table in the private schema counts only if something of the same name exists in public. The
  // inner select may find one column at most, so a table with two of the listed names would make
  // the query fail. The order matters, since the first test compares lists.
  tables = await backend.sql(`
    select c.oid::regclass::text as table, (select attname from pg_attribute
      where attrelid = c.oid and attname in ('owner', 'employer', 'employer_id', 'client_id', 'tenant_id')) as business,
      has_any_column_privilege('authenticated', 'public.' || relname, 'select') as read
    from pg_class c where relkind = 'r' and relnamespace in ('public'::regnamespace, to_regnamespace('private'))
      and relname <> 'profiles' and to_regclass('public.' || relname) is not null order by 1`)
})
// The question mark covers a start that failed, when there is no backend to close.
afterAll(() => backend?.close())

test('no view of the firm is empty', async () => {
  const empty: string[] = []
  for (const { table, business, read } of tables) {
    if (!read && !BEHIND_PROCEDURES.includes(table)) continue
    // Selects no columns, as only the existence of a row counts. Tables without a business column
    // pass with anybody's row.
    const rows = await backend.sql(`select from ${table} ${business ? `where ${business} = '${firm}'` : ''} limit 1`)
    if (!rows.length) empty.push(table)
  }
  // Works both ways: an unexpected empty table fails, and so does a listed one that has since been
  // filled. The keys of EMPTY must stay in alphabetical order.
  expect(empty).toEqual(Object.keys(EMPTY))
})

test('the firm is open to its owner and closed to its neighbour', async () => {
  // Queries each table as the given person and returns those that show rows of the firm. Refused
  // permission (42501) counts as zero rows, while another error becomes NaN.
  const seen = async (who: Demo) => {
    const views: string[] = []
    for (const { table, business } of tables.filter(({ business }) => business)) {
      const view = table.replace('private.', '')
      const { count } = await backend.context.database
        .as({ role: 'authenticated', claims: { sub: idOf(who) } }, (connection) =>
          connection.query(`select from ${view} where ${business} = '${firm}'`),
        )
        .catch(({ code }) => ({ count: code === '42501' ? 0 : Number.NaN }))
      // NaN differs from 0, so a broken query lands in the list and fails the neighbour's check
      // instead of passing as closed.
      if (count !== 0) views.push(view)
    }
    return views
  }
  expect(await seen('owner')).toEqual(expect.arrayContaining(['invoices', 'jobs', 'time_entries', 'materials']))
  expect(await seen('other')).toEqual([])
})

test('invoices and estimates add up, and payments with them', async () => {
  // Each option of an estimate is tested as a document of its own, with nothing paid. The tax
  // tolerance leaves room for rounding to cents: 10.10 taxed gives 0.505, half a cent from either
  // neighbour. Paid status must go with a fully covered amount, in both directions.
  const wrong = await backend.sql(`
    with documents as (
      select number, line_items, sub_total, gst_amount, tax_total, discount_amount, amount, status, amount_paid,
        (select coalesce(sum(p.amount), 0) from invoice_payments p where invoice_id = invoices.id) as received from invoices
      union all
      select number, o -> 'line_items', (o ->> 'sub_total')::numeric, (o ->> 'gst_amount')::numeric, (o ->> 'tax_total')::numeric,
        (o ->> 'discount_amount')::numeric, (o ->> 'amount')::numeric, 'draft', 0, 0
      from estimates, jsonb_array_elements(options) o
    )
    select number from documents, lateral (
      select sum((line ->> 'amount')::numeric) as sold,
        sum((line ->> 'amount')::numeric) filter (where (line ->> 'gst')::boolean) as taxed
      from jsonb_array_elements(line_items) line
    ) lines
    where abs(sold - sub_total) > 0.005 or abs(coalesce(taxed, 0) * 0.05 - gst_amount) > 0.0051 or tax_total <> gst_amount
      or amount <> sub_total + tax_total - discount_amount
      or amount_paid <> received or (status = 'paid') <> (amount_paid >= amount)`)
  expect(wrong).toEqual([])
})

test('the next documents continue the numbers', async () => {
  const owner = backend.client('owner')
  for (const kind of ['invoice', 'estimate'] as const) {
    // The maximum is taken over text, so it finds the latest number only while they are equally
    // long. If it ends in 208, the next must be 209.
    const [last] = await backend.sql(`select max(number) as number from ${kind}s where owner = $1`, [firm])
    const { data } = await owner.rpc(`allocate_${kind}_no`, { p_owner: firm })
    expect(data).toMatchObject({ n: Number(last!.number.slice(4)) + 1 })
  }
})

test('shelves hold what was moved there', async () => {
  // A movement adds delta at its own location and subtracts it at the target: -5 with a target
  // means 5 arrive there.
  const wrong = await backend.sql(`
    select l.material_id from stock_levels l where on_hand <> (
      select sum(case when location_id = l.location_id then delta else -delta end) from stock_movements m
      where m.material_id = l.material_id and l.location_id in (m.location_id, m.to_location_id))
    union all
    select id from materials where qty_on_hand <> (select sum(on_hand) from stock_levels where material_id = materials.id)`)
  expect(wrong).toEqual([])
})

test('nobody works tomorrow already, or was paid too much', async () => {
  // greatest() skips nulls, so a shift still open is judged by its start.
  expect(await backend.sql('select from time_entries where greatest(clock_in, clock_out) > now()')).toEqual([])
  const open = await backend.sql('select id, worker, job_id from time_entries where clock_out is null')
  expect(open).toEqual([known.openShift])
  // Half an hour is taken off each shift: two of 8.5 hours at a rate of 30 allow 16 × 30 = 480.
  const overpaid = await backend.sql(`
    select full_name from private.profiles p where pay_rate > 0
      and (select sum(amount) from worker_payments where worker = p.id and not voided) > pay_rate * (
        select sum(extract(epoch from clock_out - clock_in) / 3600 - 0.5) from time_entries where worker = p.id)`)
  expect(overpaid).toEqual([])
})

test.each([
  ['invoices', known.unpaidInvoice, { status: 'unpaid', amount_paid: 0, customer_id: known.customer.id }],
  ['invoices', known.partPaidInvoice, { status: 'unpaid' }],
  ['invoices', known.overdueInvoice, { status: 'unpaid', amount_paid: 0 }],
  ['invoices', known.draftInvoice, { status: 'draft', sent_at: null }],
  ['estimates', known.openEstimate, { status: 'viewed', chosen_option: null }],
  ['estimates', known.acceptedEstimate, { status: 'accepted', converted_invoice: null }],
  ['customers', known.customer, { sms_consent: true }],
  ['jobs', known.project, { lead_worker: idOf('lead'), active: true }],
  ['jobs', known.visit, { lead_worker: idOf('crew'), scheduled_start_time: '13:00', work_done_at: null }],
  ['time_entries', known.offSiteShift, { geo_flag: true, geo_distance: 1460, approved: false }],
  ['time_entries', known.longShift, { flagged_review: true, approved: false }],
] as const)('%s: %o', async (table, { id, ...facts }, state) => {
  // The fields of a `known` entry must bear the names of columns, as they are compared with the
  // row directly.
  const { data } = await backend.client('owner').from(table).select('*').eq('id', id).single()
  expect(data).toMatchObject({ ...facts, ...state })
})
