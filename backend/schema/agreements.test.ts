/*
 * Checks that agreed work is billed once and at the right price, whichever way it reaches an
 * invoice: as a visit, a draw on a project, a deposit, a whole estimate, a crew's order, hours or
 * an invoice by hand. Helpers such as `put`, `signed`, `visit` and `project` write rows directly,
 * and the steps under test go through the office's client, many of them by `asked`. The tests
 * share one backend and have to run in order: the tax rates are set before them, and the
 * catalogue's boiler at 1,200, which the first test enters, prices work in later ones.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Client, idOf, startBackend, type TestBackend } from '../../tests/backend'
import { firm } from '../seed/world'

let backend: TestBackend
let office: Client

// The sums below rest on these rates. Work without lines of its own is asked for with 5 percent,
// so 2,000 comes to 2,100; the 7 percent appear only where a line has `pst`.
beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('bookkeeper')
  await backend.sql(`update client_settings set gst_rate = 5, pst_rate = 7, province = 'BC' where client_id = $1`, [
    firm,
  ])
})
afterAll(() => backend?.close())

/**
 * The lists join with commas in the text: `{ owner, number }` gives `(owner,number) values
 * ($1,$2)`. Only values are parameters; names of tables and fields go into the statement as they
 * stand.
 */
const put = async (table: string, fields: Record<string, unknown>) => {
  const names = Object.keys(fields)
  const places = names.map((_name, at) => `$${at + 1}`)
  const [row] = await backend.sql<{ id: string }>(
    `insert into ${table} (${names}) values (${places}) returning id`,
    Object.values(fields),
  )
  return row!.id
}
/**
 * Places begin at `$2`, because `$1` is the id. The word `row` is needed when a single field is
 * set: PostgreSQL takes no plain parentheses there.
 */
const set = (table: string, id: string, fields: Record<string, unknown>) =>
  backend.sql(
    `update ${table} set (${Object.keys(fields)}) = row (${Object.keys(fields).map((_name, at) => `$${at + 2}`)}) where id = $1`,
    [id, ...Object.values(fields)],
  )

/** An estimate that its customer has accepted: 2,000 with the first tax and 100 with none. */
const signed = (fields = {}) =>
  put('estimates', {
    owner: firm,
    number: 'EST-A',
    status: 'accepted',
    responded_at: new Date(),
    line_items: JSON.stringify([
      { item: 'Boiler', qty: 1, rate: 2000, gst: true, pst: false, amount: 2000 },
      { item: 'Permit', qty: 1, rate: 100, gst: false, pst: false, amount: 100 },
    ]),
    sub_total: 2100,
    gst_pct: 5,
    gst_amount: 100,
    amount: 2200,
    ...fields,
  })
const visit = (fields = {}) =>
  put('private.jobs', { employer: firm, name: 'Boiler', scheduled_date: '2026-03-02', contract_value: 2100, ...fields })
/**
 * Differs from a visit in having no date, but a status and a progress. At 100 percent a draw may
 * ask for the whole contract.
 */
const project = (fields = {}) =>
  put('private.jobs', {
    employer: firm,
    name: 'Barn',
    status: 'Active',
    contract_value: 2100,
    progress: 100,
    ...fields,
  })

type Answer = PromiseLike<{ data: any; error: { message: string } | null }>
/** What the invoice of a step asks for, or why there is none. */
async function asked(
  step: (invoice: string) => Answer,
  invoice: string = crypto.randomUUID(),
): Promise<number | string> {
  // The id is chosen before the step, so the invoice can be looked up whatever the step answers. A
  // refusal gives its message. A step that neither fails nor makes an invoice breaks the test at
  // `made!`.
  const { error } = await step(invoice)
  const [made] = await backend.sql('select amount::float from invoices where id = $1', [invoice])
  return error?.message ?? made!.amount
}
const billVisit = (p_job: string, more = {}) =>
  asked((p_invoice) => office.rpc('bill_job', { p_job, p_invoice, ...more }))
const convert = (p_estimate: string, more = {}) =>
  asked((p_invoice) => office.rpc('convert_estimate', { p_estimate, p_option: 0, p_invoice, ...more }))
const deposit = (p_estimate: string, p_pct: number) =>
  asked((p_invoice) => office.rpc('bill_estimate_deposit', { p_estimate, p_pct, p_invoice }))
const draw = (p_job: string, invoice?: string) =>
  asked(
    (p_invoice) =>
      office.rpc('draw_progress', {
        p_job,
        p_invoice,
        p_issued_on: '2026-03-09',
        p_customer_name: 'Ann',
        p_customer: null,
      }),
    invoice,
  )
const byHand = (job_id: string, rate: number) => {
  const line_items = [{ desc: 'Work', rate, amount: rate, gst: false, pst: false }]
  return asked((id) => office.rpc('make_invoice', { p_invoice: { id, owner: firm, job_id, line_items } }))
}

/** The crew's order of an estimate, or one that it raised on a job, priced and billed line by line. */
async function order({
  id = crypto.randomUUID(),
  ...fields
}: Record<string, unknown> & { id?: string }): Promise<(...rates: number[]) => Promise<number | string>> {
  // An order from an estimate gets its lines from the database; any other gets one line for a
  // valve, unless the caller brings `line_items`.
  if (fields.estimate) {
    await office.rpc('estimate_to_work_order', { p_estimate: fields.estimate as string, p_option: 0, p_order: id })
  } else {
    const lines = [{ id: 'a', description: 'Valve', qty: 1, kind: 'material' }]
    await put('work_orders', { id, employer: firm, line_items: JSON.stringify(lines), ...fields })
  }
  return async (...rates) => {
    // Read when the order is billed, not when it is made, so that lines and version are current
    // even if other steps came between.
    const [held] = await backend.sql(
      'select told.line_items(o) as line_items, lines_version, job_id from work_orders o where id = $1',
      [id],
    )
    // The rates price the first lines, in order. With lines for a boiler and a permit, `(2000)`
    // bills the boiler and hands the permit back as it was held. The tax is sent as 0, yet 500 is
    // expected to come to 525: the database works it out.
    const lines = held!.line_items
      .slice(0, rates.length)
      .map((line: object, at: number) => ({ ...line, rate: rates[at] }))
    return asked((p_invoice) =>
      office.rpc('convert_workorder_to_invoice', {
        p_wo_id: id,
        p_owner: firm,
        p_customer: 'Ann',
        p_customer_id: null,
        p_subject: 'Order',
        p_job_id: held!.job_id,
        p_inv_items: lines.map(({ description, rate }: any) => ({
          desc: description,
          qty: 1,
          rate,
          tax: 0,
          amount: rate,
        })),
        p_subtotal: rates.reduce((sum, rate) => sum + rate, 0),
        p_wo_lines: [
          ...lines.map((line: object) => ({ ...line, billed: true })),
          ...held!.line_items.slice(rates.length),
        ],
        p_status: 'fully_invoiced',
        p_decided_by: 'Maren',
        p_version: held!.lines_version,
        p_invoice,
      }),
    )
  }
}
/** What the office reads of them once they are approved. */
async function fourHours(job_id: string): Promise<object[]> {
  // One approved shift from 8 to 12. The answer covers the whole firm, so it is narrowed to this
  // job, as other tests leave hours behind.
  const worked = { employer: firm, worker: idOf('crew'), job_id, clock_in: '2026-03-02T08:00Z' }
  await put('time_entries', { ...worked, clock_out: '2026-03-02T12:00Z', approved: true })
  const { data } = await office.rpc('unbilled_time', { p_employer: firm })
  return data.filter((own: any) => own.job_id === job_id)
}
const billHours = (p_time: object[]) => {
  const hours = { owner: firm, line_items: [{ desc: 'Labor', qty: 4, rate: 100, amount: 400 }] }
  return asked((id) => office.rpc('bill_work', { p_invoice: { id, ...hours }, p_time, p_expenses: [] }))
}
const stateOf = async (estimate: string) =>
  (
    await backend.sql('select status, told.deposit_billed(e)::float as billed from estimates e where id = $1', [
      estimate,
    ])
  )[0]

test('a visit costs what was agreed, with the taxes of each line, whatever the catalogue says', async () => {
  // The small letter is deliberate test data: this item has to price a job called `Boiler`. With
  // an estimate the price is 2,000 × 1.05 + 100 = 2,200, with a contract 2,000 × 1.05 = 2,100, and
  // with neither 1,200 × 1.05 = 1,260.
  await put('items', { owner: firm, name: 'boiler', rate: 1200 })
  expect(await billVisit(await visit({ source_estimate_id: await signed() }))).toBe(2200)
  expect(await billVisit(await visit({ contract_value: 2000 }))).toBe(2100)
  expect(await billVisit(await visit({ contract_value: null }))).toBe(1260)
})

test('an estimate is asked for once, whatever comes first', async () => {
  const first = await signed()
  const billOrder = await order({ estimate: first })
  // The deposit is 30 percent of 2,200, so 660, and the order gets the other 1,540. Nothing is
  // left to convert. The steps run in this order, since each `await` ends before the next begins.
  expect([await deposit(first, 30), await billOrder(2000, 100), await convert(first)]).toEqual([
    660,
    1540,
    expect.stringMatching('already been converted'),
  ])

  const second = await signed()
  const late = await order({ estimate: second })
  expect([await convert(second), await late(2000)]).toEqual([
    2200,
    expect.stringMatching(/EST-A is billed in full, on invoice/),
  ])

  // Its permit is left, which nobody taxes.
  const third = await signed()
  expect([await (await order({ estimate: third }))(2000), await convert(third)]).toEqual([2100, 100])
})

test('an estimate that two visits have done is closed, to the cent', async () => {
  const lines = [{ item: 'Boiler', qty: 1, rate: 100.01, gst: true, pst: true, amount: 100.01 }]
  const sums = { sub_total: 100.01, gst_amount: 5, tax_2_pct: 7, tax_2_amount: 7, amount: 112.01 }
  const offer = await signed({ line_items: JSON.stringify(lines), ...sums })
  // Each part is rounded by itself: 50.01 + 2.50 + 3.50 = 56.01 and 50 + 2.50 + 3.50 = 56,
  // together the 112.01 of the estimate. The visits may be made in either order, but they are
  // billed one after the other, so that the second can close the estimate.
  const days = [50.01, 50].map((contract_value) => visit({ contract_value, source_estimate_id: offer }))
  const parts = [await billVisit(await days[0]!), await billVisit(await days[1]!)] as number[]
  expect(parts[0]! + parts[1]!).toBeCloseTo(112.01)
  expect(await stateOf(offer)).toEqual({ status: 'invoiced', billed: 0 })
})

test('a visit follows the price of its estimate, and keeps a deposit though the estimate is deleted', async () => {
  const lowered = await signed()
  const planned = await visit({ source_estimate_id: lowered })
  // The visit still has a contract value of 2,100 of its own; the 1,000 below shows that the
  // estimate's new price goes first.
  await office.from('estimates').update({ amount: 1000, gst_amount: 0, line_items: [] }).eq('id', lowered)
  expect(await billVisit(planned)).toBe(1000)

  const offer = await signed()
  // This visit is 2,000 of the 2,100 before tax, so its share of 2,200 is 2,095.24. The deposit of
  // 1,100 comes off, which leaves 995.24, also when the estimate itself is gone.
  const kept = await visit({ source_estimate_id: offer, contract_value: 2000 })
  await deposit(offer, 50)
  expect((await office.from('estimates').delete().eq('id', offer)).error).toBeNull()
  // So do the taxes of its lines, of which one has none.
  expect(await billVisit(kept)).toBe(995.24)
})

test('a day of a project asks for what is done of it, and whatever else is billed there comes on top', async () => {
  const barn = await project({ contract_value: 10_000, progress: 0, work_done_at: new Date() })
  await set('private.jobs', barn, { scheduled_date: '2026-03-02' })
  // The pattern ends right after `first.` because there is no invoice to name yet. Once 20
  // percent, 2,000 and its tax, are billed, the same refusal names the latest one.
  expect(await billVisit(barn)).toMatch(/^Nothing new to bill — raise the progress % or contract value first\.$/)
  await set('private.jobs', barn, { progress: 20 })
  expect(await billVisit(barn)).toBe(2100)
  expect(await billVisit(barn)).toMatch(/first\. Its latest invoice is INV-\d+\.$/)
  expect(await draw(barn)).toMatch('Nothing new to bill')

  // From here 1,000 by hand, two orders of 500 and 400 for hours are billed on the same job. None
  // of it may lower what is left of the contract: 10,000 less the 2,000 drawn, so 8,000, or 8,400
  // with tax.
  await set('private.jobs', barn, { progress: 100 })
  expect(await byHand(barn, 1000)).toBe(1000)
  for (const client_signed_at of [null, new Date()]) {
    expect(await (await order({ job_id: barn, client_signed_at }))(500)).toBe(525)
  }
  const worked = await fourHours(barn)
  expect(worked).toMatchObject([{ shifts: 1, held: 'price' }])
  await billHours(worked)
  const left = async () => {
    const { data: board } = await office.rpc('list_projects', { p_employer: firm })
    return board.billed.find(({ job_id }: any) => job_id === barn)
  }
  expect(await left()).toMatchObject({ to_draw: 8000, unbilled: 8000 })
  expect(await draw(barn)).toBe(8400)
  expect(await left()).toMatchObject({ to_draw: 0, unbilled: 0 })
  // The contract falls below the 10,000 already drawn. What is left stops at 0 and doesn't turn
  // negative.
  await set('private.jobs', barn, { contract_value: 5000 })
  expect(await left()).toMatchObject({ to_draw: 0, unbilled: 0, drawn: 10_000 })
})

test('a job that was opened without a date is billed as a visit, unless somebody has made a project of it', async () => {
  // No status and no price: all four begin without a date and get one below. Only the one that was
  // saved as `Active` counts as a project.
  const opened = { name: 'Boiler', contract_value: null, status: null }
  const [visit, paid, worked, saved] = [
    await project(opened),
    await project(opened),
    await project(opened),
    await project({ ...opened, status: 'Active' }),
  ]
  await byHand(paid, 500)
  const tap = { employer: firm, job_id: worked, title: 'Tap', amount: 300, status: 'approved' }
  await put('private.change_orders', tap)
  for (const job of [visit, paid, worked, saved]) await set('private.jobs', job, { scheduled_date: '2026-03-02' })
  // At the price of the catalogue.
  const jobs = [visit, paid, worked, saved].map((job) => billVisit(job))
  // The visit costs 1,200 × 1.05 = 1,260. After 500 by hand 700 are left, so 735, and with 300 of
  // extra work it is 1,500, so 1,575. The project has no contract to draw on, and its draft comes
  // to 0.
  expect(await Promise.all(jobs)).toEqual([1260, 735, 1575, 0])
})

test('a day of a project without a contract is priced on its draft, which a later contract is asked for less', async () => {
  await backend.sql('update client_settings set worker_can_invoice = true where client_id = $1', [firm])
  const there = { scheduled_date: '2026-03-02', lead_worker: idOf('crew'), work_done_at: new Date() }
  const shop = await project({ contract_value: null, ...there })
  const byCrew = async () =>
    (await backend.client('crew').rpc('worker_invoice_visit', { p_job: shop }).throwOnError()).data
  const { number } = await byCrew()
  // Finds the draft by its amount of 0, and `single` fails unless there is exactly one, so each
  // draft has to be priced before the next is made. A rate of 500 gives 25 of tax and an amount of
  // 525.
  const price = async (rate: number) => {
    const drafts = office.from('invoices').select('id, amount, line_items').match({ job_id: shop, amount: 0 })
    const { data: draft } = await drafts.single().throwOnError()
    const line_items = (draft.line_items as object[]).map((line) => ({ ...line, rate, amount: rate }))
    const sums = { sub_total: rate, gst_amount: rate / 20, tax_total: rate / 20, amount: rate * 1.05 }
    const write = office.from('invoices').update({ line_items, ...sums })
    await write.eq('id', draft.id).throwOnError()
    return draft.id
  }
  const first = await price(500)
  expect(await byCrew(), 'pressed once more').toEqual({ already: true, number })
  expect(await billVisit(shop)).toBe(0)
  await price(300)
  // Nothing of it was billed again meanwhile.
  for (const status of ['void', 'unpaid'])
    await office.from('invoices').update({ status }).eq('id', first).throwOnError()
  // The drafts priced at 500 and 300 count towards the contract: 10,000 - 800 = 9,200, and 9,660
  // with tax.
  await set('private.jobs', shop, { contract_value: 10_000 })
  expect(await draw(shop)).toBe(9660)

  // Extra work is no contract.
  const shed = await project({ contract_value: null, progress: 0, ...there })
  await put('private.change_orders', { employer: firm, job_id: shed, title: 'Tap', amount: 300, status: 'approved' })
  expect(await billVisit(shed)).toBe(0)
})

test('what is left of a visit that was drawn in part since it was done is on the draft of its crew', async () => {
  await backend.sql('update client_settings set worker_can_invoice = true where client_id = $1', [firm])
  const p_job = await visit({ lead_worker: idOf('crew'), work_done_at: new Date() })
  // As extra work does.
  await set('private.jobs', p_job, { status: 'Active', progress: 60 })
  // 60 percent of 2,100 is 1,260, or 1,323 with tax. The crew's invoice then takes the other 840,
  // which makes 882, and pressing again only answers its number.
  expect(await draw(p_job)).toBe(1323)
  const byCrew = async () => (await backend.client('crew').rpc('worker_invoice_visit', { p_job }).throwOnError()).data
  const { already, number } = await byCrew()
  const [made] = await backend.sql('select amount::float from invoices where owner = $1 and number = $2', [
    firm,
    number,
  ])
  expect([already, made]).toEqual([false, { amount: 882 }])
  expect(await byCrew()).toEqual({ already: true, number })
})

test('a draw stays one of its project, wherever it is costed, and stays void once its share is drawn again', async () => {
  const [barn, shed] = [await project(), await project()]
  const invoice = crypto.randomUUID()
  await draw(barn, invoice)
  await office.from('invoices').update({ job_id: shed }).eq('id', invoice)
  // The invoice now names the shed as its job, but it still uses up the barn's contract. The shed
  // can be drawn in full, 2,100 × 1.05 = 2,205.
  expect([await draw(barn), await draw(shed)]).toEqual([expect.stringMatching('Nothing new'), 2205])

  const half = await project({ progress: 50 })
  const first = crypto.randomUUID()
  await draw(half, first)
  const become = (status: string) => office.from('invoices').update({ status }).eq('id', first)
  await become('void')
  await draw(half)
  expect((await become('unpaid')).error?.message).toMatch(/is on invoice INV-\d+ by now/)
})

test('an invoice of an estimate stays void once the estimate went on without it', async () => {
  const dearer = [2200, 3000].map((amount) => ({ label: String(amount), amount, sub_total: amount, line_items: [] }))
  // Each case says what happens to the estimate while its invoice is void. A pattern in `back`
  // means that the invoice is refused when it returns; a word is the status the estimate then has.
  // At 1,000 the 2,200 of the invoice cover it, while the option of 3,000 leaves a part open, so
  // it is `sent`.
  const went: [what: string, on: (offer: string) => unknown, back: RegExp | string][] = [
    ['to a deposit', (offer) => deposit(offer, 30), /on invoice INV-\d+ by now/],
    ['to a lower price', (id) => office.from('estimates').update({ amount: 1000 }).eq('id', id), 'invoiced'],
    ['to a dearer option', (id) => set('estimates', id, { options: JSON.stringify(dearer), chosen_option: 1 }), 'sent'],
    ['nowhere', () => {}, 'invoiced'],
  ]
  for (const [what, on, back] of went) {
    const [offer, invoice] = [await signed(), crypto.randomUUID()]
    await asked((p_invoice) => office.rpc('convert_estimate', { p_estimate: offer, p_option: 0, p_invoice }), invoice)
    const become = (status: string) => office.from('invoices').update({ status }).eq('id', invoice)
    await become('void')
    // `on` may answer a query of the client that hasn't run yet; awaiting it is what sends it.
    await on(offer)
    const { error } = await become('unpaid')
    if (back instanceof RegExp) expect(error?.message, what).toMatch(back)
    else expect([what, error, (await stateOf(offer))!.status]).toEqual([what, null, back])
  }
})

test('the invoice of a visit takes its extra work along, and leaves an estimate alone that names it', async () => {
  const unpriced = await visit({ contract_value: null })
  // The estimate names the visit, but the visit has no `source_estimate_id`. Its 2,200 must not
  // become the price, which stays 1,200 from the catalogue plus 300 for the tap.
  await signed({ job_id: unpriced })
  const extra = await put('private.change_orders', {
    employer: firm,
    job_id: unpriced,
    title: 'Tap',
    amount: 300,
    status: 'pending_client',
  })
  await set('private.change_orders', extra, { status: 'approved' })
  await set('private.jobs', unpriced, { progress: 100 })
  // At the price of the catalogue.
  const { data: shown } = await office.from('jobs').select('contract_value').eq('id', unpriced).single()
  expect(shown?.contract_value).toBe(1500)
  expect([await billVisit(unpriced), await draw(unpriced)]).toEqual([1575, expect.stringMatching('Nothing new')])
})

test('a visit of a plan that is taken back and done again is billed once, and one that was moved stays on the lists', async () => {
  const plan = { employer: firm, customer_name: 'Ann', frequency: 'weekly', price: 100, open_since: '2026-03-10' }
  const schedule_id = await put('private.service_schedules', plan)
  const done = { employer: firm, schedule_id, status: 'done' }
  const billed = await put('service_visits', { ...done, visit_date: '2026-03-16' })
  const line_items = [{ desc: 'Visit', rate: 100, amount: 100 }]
  const bill = () =>
    office.rpc('bill_visits', { p_invoice: { id: crypto.randomUUID(), owner: firm, line_items }, p_visits: [billed] })
  expect((await bill()).data).not.toBeNull()
  // `select` makes the deletion answer the rows it took, here one. The same day is then entered as
  // done again, and a second bill for the same visit has to come back empty.
  expect((await office.from('service_visits').delete().eq('id', billed).select('id')).data).toHaveLength(1)
  await office
    .from('service_visits')
    .upsert({ ...done, visit_date: '2026-03-16' }, { onConflict: 'schedule_id,visit_date' })
  expect((await bill()).data).toBeNull()

  const moved = await put('service_visits', { ...done, visit_date: '2026-03-02', moved_to: '2026-03-12' })
  // Taking back a visit that was moved must not lose it: it is expected under the same id, planned
  // for the day it was moved to.
  await office.from('service_visits').delete().eq('id', moved)
  const { data: known } = await office.rpc('visits_in_view', { p_business: firm, p_today: '2026-03-13' })
  expect(known!.find(({ id }) => id === moved)).toMatchObject({ status: 'planned', moved_to: '2026-03-12' })
})

test('hours stand ready until they are billed, unless an order took them over from the clock', async () => {
  const shop = await project({ contract_value: null })
  const shift = (day: number, approved: boolean) =>
    put('time_entries', {
      employer: firm,
      worker: idOf('crew'),
      job_id: shop,
      clock_in: `2026-03-0${day}T08:00Z`,
      clock_out: `2026-03-0${day}T10:00Z`,
      approved,
    })
  // Only the approved shift is kept by name, for the order below. Both count as ready, under the
  // key `null`, which is how an object writes an empty `held`.
  const [first] = [await shift(2, true), await shift(3, false)]
  const held = async () => {
    const { data } = await office.rpc('unbilled_time', { p_employer: firm })
    const own = data.filter(({ job_id }: any) => job_id === shop)
    return Object.fromEntries(own.map(({ held, shifts }: any) => [held, shifts]))
  }
  // Whoever types hours asks for what they typed.
  const typed = { id: 'a', description: 'Labour', qty: 2, unit: 'hr' }
  await put('work_orders', { employer: firm, job_id: shop, line_items: JSON.stringify([typed]) })
  expect(await held()).toEqual({ null: 2 })
  const taken = crypto.randomUUID()
  // Unlike the typed line before it, this one names a shift of the clock. That shift is held by
  // the order, then gone once the order is billed, and free again after the order is rejected and
  // its invoice deleted.
  const line_items = JSON.stringify([{ ...typed, shifts: [first] }])
  const bill = await order({ id: taken, job_id: shop, line_items })
  expect(await held()).toEqual({ null: 1, order: 1 })
  await bill(160)
  expect(await held()).toEqual({ null: 1 })
  await set('work_orders', taken, { status: 'rejected' })
  await backend.sql('delete from invoices where id in (select invoice_id from billed_items where record = $1)', [taken])
  expect(await held()).toEqual({ null: 2 })
})

test('hours of a visit without a price are settled once its own line on its invoice has one', async () => {
  const job_id = await visit({ name: 'Leak', contract_value: null })
  // The tap gives the invoice an amount although the leak has no price. So the total can't tell
  // whether the hours are paid; only the line whose `bills` is the visit can, and it gets its 500
  // below.
  await put('private.change_orders', { employer: firm, job_id, title: 'Tap', amount: 300, status: 'approved' })
  const worked = await fourHours(job_id)
  expect(worked).toMatchObject([{ shifts: 1, held: null }])
  const invoice = crypto.randomUUID()
  await asked((p_invoice) => office.rpc('bill_job', { p_job: job_id, p_invoice }), invoice)
  const listed = async () => {
    const { data } = await office.rpc('unbilled_time', { p_employer: firm })
    return data.filter((own: any) => own.job_id === job_id)
  }
  expect(await listed()).toEqual(worked)
  const { data } = await office.from('invoices').select('line_items').eq('id', invoice).single().throwOnError()
  const line_items = (data.line_items as any[]).map((line) => (line.bills === job_id ? { ...line, amount: 500 } : line))
  await office.from('invoices').update({ line_items }).eq('id', invoice).throwOnError()
  expect(await listed()).toEqual([])
  await office.from('invoices').update({ status: 'void' }).eq('id', invoice).throwOnError()
  expect(await listed()).toEqual(worked)
})

test('an estimate that several share can’t be deleted', async () => {
  const offer = await signed()
  const late = await order({ estimate: offer })
  await visit({ source_estimate_id: offer })
  // Here an order and a visit both rest on the estimate. With a single visit, as in an earlier
  // test, it could be deleted.
  expect((await office.from('estimates').delete().eq('id', offer)).error?.message).toMatch('so it stays')
  expect(await late(2000, 100)).toBe(2200)
})

test('invoices by hand for one visit count to its price, also once they are corrected', async () => {
  const [e, other] = [await signed(), await signed()]
  const job_id = await visit({ source_estimate_id: e })
  const write = async (job_id: string, rate: number) => {
    const id = crypto.randomUUID()
    const p_invoice = { id, owner: firm, job_id, line_items: [{ desc: 'Work', rate, gst: true }] }
    await office.rpc('make_invoice', { p_invoice }).throwOnError()
    return id
  }
  // A closed estimate has 0 as `billed`, which would read as if all of it were left, so the status
  // is asked first.
  const left = async (estimate: string) => {
    const { status, billed } = (await stateOf(estimate))!
    return status === 'invoiced' ? 0 : 2200 - billed
  }
  await write(job_id, 500)
  const second = await write(job_id, 600)
  // Of 2,100 before tax, 500 + 600 are billed and 1,000 are left, in proportion 1,047.62 of the
  // 2,200. Correcting the 600 to 1,600 uses up the rest, and voiding that invoice frees its 1,600
  // again.
  expect(await left(e)).toBeCloseTo((2200 * 1000) / 2100)
  const line_items = [{ desc: 'Work', qty: 1, rate: 1600, gst: true, amount: 1600 }]
  const corrected = { line_items, sub_total: 1600, gst_amount: 80, amount: 1680 }
  await office.from('invoices').update(corrected).eq('id', second).throwOnError()
  expect([await left(e), await convert(e)]).toEqual([0, expect.stringContaining('already been converted')])
  await set('invoices', second, { status: 'void' })
  expect(await left(e)).toBeCloseTo((2200 * 1600) / 2100)
  expect((await office.from('invoices').update({ status: 'unpaid' }).eq('id', second)).error).toBe(null)

  // What comes on top isn't taken off the price of other work.
  const half = { source_estimate_id: other, contract_value: 1050 }
  // Each visit is half of the estimate, so 1,100 with tax. The 300 by hand come after the first is
  // billed in full, and the other half must still be 1,100.
  const [first, last] = [await visit(half), await visit(half)]
  await billVisit(first)
  await write(first, 300)
  expect([await left(other), await billVisit(last)]).toEqual([1100, 1100])
})
