import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Client, idOf, startBackend, type TestBackend } from '../../tests/backend'
import { firm } from '../seed/world'

let backend: TestBackend
let office: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('bookkeeper')
  await backend.sql(`update client_settings set gst_rate = 5, pst_rate = 7, province = 'BC' where client_id = $1`, [
    firm,
  ])
})
afterAll(() => backend?.close())

const put = async (table: string, fields: Record<string, unknown>) => {
  const names = Object.keys(fields)
  const places = names.map((_name, at) => `$${at + 1}`)
  const [row] = await backend.sql<{ id: string }>(
    `insert into ${table} (${names}) values (${places}) returning id`,
    Object.values(fields),
  )
  return row!.id
}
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
  if (fields.estimate) {
    await office.rpc('estimate_to_work_order', { p_estimate: fields.estimate as string, p_option: 0, p_order: id })
  } else {
    const lines = [{ id: 'a', description: 'Valve', qty: 1, kind: 'material' }]
    await put('work_orders', { id, employer: firm, line_items: JSON.stringify(lines), ...fields })
  }
  return async (...rates) => {
    const [held] = await backend.sql(
      'select told.line_items(o) as line_items, lines_version, job_id from work_orders o where id = $1',
      [id],
    )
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
  await put('items', { owner: firm, name: 'boiler', rate: 1200 })
  expect(await billVisit(await visit({ source_estimate_id: await signed() }))).toBe(2200)
  expect(await billVisit(await visit({ contract_value: 2000 }))).toBe(2100)
  expect(await billVisit(await visit({ contract_value: null }))).toBe(1260)
})

test('an estimate is asked for once, whoever carries it out and whatever comes first', async () => {
  const first = await signed()
  const billOrder = await order({ estimate: first })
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

  for (const job of [visit, project]) {
    const job_id = await job()
    const named = await signed({ job_id })
    const bill = job === visit ? billVisit : draw
    expect([await deposit(named, 30), await bill(job_id), await convert(named)]).toEqual([
      660,
      1540,
      expect.stringMatching('already been converted'),
    ])
    const other = await job()
    expect([await convert(await signed({ job_id: other })), await bill(other)]).toEqual([
      2200,
      expect.stringMatching(/already|Nothing new/),
    ])
  }
})

test('more than was agreed is billed on purpose alone', async () => {
  const offer = await signed()
  const planned = await visit({ source_estimate_id: offer })
  expect([await convert(offer), await billVisit(planned)]).toEqual([2200, expect.stringMatching('already')])
  expect([await billVisit(planned, { p_beyond: true }), await convert(offer, { p_beyond: true })]).toEqual([2200, 2200])
})

test('an estimate that two visits have done is closed, to the cent', async () => {
  const lines = [{ item: 'Boiler', qty: 1, rate: 100.01, gst: true, pst: true, amount: 100.01 }]
  const sums = { sub_total: 100.01, gst_amount: 5, tax_2_pct: 7, tax_2_amount: 7, amount: 112.01 }
  const offer = await signed({ line_items: JSON.stringify(lines), ...sums })
  const days = [50.01, 50].map((contract_value) => visit({ contract_value, source_estimate_id: offer }))
  const parts = [await billVisit(await days[0]!), await billVisit(await days[1]!)] as number[]
  expect(parts[0]! + parts[1]!).toBeCloseTo(112.01)
  expect(await stateOf(offer)).toEqual({ status: 'invoiced', billed: 0 })
})

test('a visit follows the price of its estimate, and keeps a deposit though the estimate is deleted', async () => {
  const lowered = await signed()
  const planned = await visit({ source_estimate_id: lowered })
  await office.from('estimates').update({ amount: 1000, gst_amount: 0, line_items: [] }).eq('id', lowered)
  expect(await billVisit(planned)).toBe(1000)

  const offer = await signed()
  const kept = await visit({ source_estimate_id: offer, contract_value: 2000 })
  await deposit(offer, 50)
  expect((await office.from('estimates').delete().eq('id', offer)).error).toBeNull()
  expect(await billVisit(kept)).toBe(1000)
})

test('a day of a project asks for what is done of it, and its draws for what nothing else has billed', async () => {
  const barn = await project({ contract_value: 10_000, progress: 0, work_done_at: new Date() })
  await set('private.jobs', barn, { scheduled_date: '2026-03-02' })
  expect(await billVisit(barn)).toMatch('Raise its progress')
  await set('private.jobs', barn, { progress: 20 })
  expect(await billVisit(barn)).toBe(2100)
  expect(await draw(barn)).toMatch('Nothing new to bill')

  await set('private.jobs', barn, { progress: 100 })
  expect(await byHand(barn, 1000)).toBe(1000)
  expect(await (await order({ job_id: barn }))(500)).toBe(525)
  // What its customer has signed for on site is extra work, and so is whatever goes beyond the contract.
  expect(await (await order({ job_id: barn, client_signed_at: new Date() }))(700)).toBe(735)
  const worked = await fourHours(barn)
  expect(worked).toMatchObject([{ shifts: 1, held: 'price' }])
  await billHours(worked)
  const left = async () => {
    const { data: board } = await office.rpc('list_projects', { p_employer: firm })
    return board.billed.find(({ job_id }: any) => job_id === barn)
  }
  const rest = 10_000 - 2000 - 1000 - 500 - 400
  expect(await left()).toMatchObject({ to_draw: rest, unbilled: rest })
  expect(await draw(barn)).toBe(rest * 1.05)
  expect(await byHand(barn, 300)).toBe(300)
  expect(await left()).toMatchObject({ to_draw: 0, unbilled: 0 })
})

test('an order on a project asks for no more than is left of the contract, unless its customer has signed for it', async () => {
  const barn = await project({ contract_value: 1000, progress: 50 })
  const [over, late, extra] = [crypto.randomUUID(), crypto.randomUUID(), crypto.randomUUID()]
  const leftFor = async (p_record: string) =>
    ((await office.rpc('billing_of', { p_kind: 'work_order', p_record })).data as any).left?.net
  const bill = await order({ id: over, job_id: barn })
  const billExtra = await order({ id: extra, job_id: barn, client_signed_at: new Date() })
  expect([await draw(barn), await leftFor(over), await leftFor(extra)]).toEqual([525, 500, undefined])
  expect([await bill(700), await billExtra(700)]).toEqual([525, 735])
  const billLate = await order({ id: late, job_id: barn })
  expect([await leftFor(late), await billLate(10)]).toEqual([
    0,
    expect.stringMatching(/^This project is billed in full/),
  ])

  // What was paid ahead for its estimate comes off, and its taxes are charged once.
  const offer = await signed()
  const shed = await project({ source_estimate_id: offer })
  expect([await deposit(offer, 30), await (await order({ job_id: shed }))(1000), await draw(shed)]).toEqual([
    660, 390, 1150,
  ])
})

test('what was billed before a customer accepts the estimate for it counts to that, whatever has billed it', async () => {
  await put('items', { owner: firm, name: 'Tune-up', rate: 1200 })
  const ways: [what: string, job: typeof visit, bill: (job: string) => Promise<number | string>][] = [
    ['an order', project, async (job_id) => (await order({ job_id }))(1200)],
    ['hours', project, async (job) => billHours(await fourHours(job))],
    ['a visit at the price of the catalogue', (fields) => visit({ ...fields, name: 'Tune-up' }), billVisit],
    ['an invoice by hand', project, (job) => byHand(job, 1000)],
  ]
  for (const [what, make, bill] of ways) {
    const job_id = await make({ contract_value: null })
    const offer = await signed({ job_id, status: 'sent', responded_at: null })
    const before = await bill(job_id)
    expect(before, what).toBeGreaterThan(399)
    await set('estimates', offer, { status: 'accepted' })
    expect(Number(before) + Number(await convert(offer)), what).toBe(2200)
  }
})

test('hours are offered once they are approved and nothing else asks for them', async () => {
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
  await shift(2, true)
  const logged = { job_id: shop, created_by: idOf('crew'), created_at: '2026-03-03' }
  const sent = await put('work_orders', {
    employer: firm,
    line_items: JSON.stringify([{ id: 'a', description: 'On-site labor', qty: 2, unit: 'hr' }]),
    ...logged,
  })
  await shift(4, true)
  await shift(5, false)
  const held = async () => {
    const { data } = await office.rpc('unbilled_time', { p_employer: firm })
    return data.filter(({ job_id }: any) => job_id === shop).map(({ held, shifts }: any) => [held, shifts])
  }
  expect((await held()).sort()).toEqual(
    [
      ['approval', 1],
      ['order', 1],
      [null, 1],
    ].sort(),
  )
  // Somebody types the hours of the day before they clock out.
  const typed = JSON.stringify([{ id: 'a', description: 'Labour', qty: 2, unit: 'Hrs.' }])
  const early = await put('work_orders', {
    employer: firm,
    line_items: typed,
    ...logged,
    created_at: '2026-03-04T09:00Z',
  })
  expect((await held()).sort()).toEqual([
    ['approval', 1],
    ['order', 2],
  ])
  await set('work_orders', early, { status: 'rejected' })
  await set('work_orders', sent, { status: 'rejected' })
  expect((await held()).sort()).toEqual(
    [
      ['approval', 1],
      [null, 2],
    ].sort(),
  )
})

test('a draw counts to the project that it names now, and stays void once its share is drawn again', async () => {
  const [barn, shed] = [await project(), await project()]
  const invoice = crypto.randomUUID()
  await draw(barn, invoice)
  await office.from('invoices').update({ job_id: shed }).eq('id', invoice)
  expect([await draw(shed), await draw(barn)]).toEqual([expect.stringMatching('Nothing new'), 2205])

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
  const went: [what: string, on: (offer: string) => unknown, back: RegExp | undefined][] = [
    ['to a deposit', (offer) => deposit(offer, 30), /on invoice INV-\d+ by now/],
    [
      'to another price',
      (id) => office.from('estimates').update({ amount: 1000 }).eq('id', id),
      /more than is left to bill/,
    ],
    [
      'to a dearer option',
      (id) => set('estimates', id, { options: JSON.stringify(dearer), chosen_option: 1 }),
      undefined,
    ],
    ['nowhere', () => {}, undefined],
  ]
  for (const [what, on, refused] of went) {
    const [offer, invoice] = [await signed(), crypto.randomUUID()]
    await asked((p_invoice) => office.rpc('convert_estimate', { p_estimate: offer, p_option: 0, p_invoice }), invoice)
    const become = (status: string) => office.from('invoices').update({ status }).eq('id', invoice)
    await become('void')
    await on(offer)
    const { error } = await become('unpaid')
    if (refused) expect(error?.message, what).toMatch(refused)
    else
      expect([what, error, (await stateOf(offer))!.status]).toEqual([
        what,
        null,
        what === 'nowhere' ? 'invoiced' : 'sent',
      ])
  }
})

test('extra work is asked for apart from the estimate of its visit', async () => {
  const unpriced = await visit({ contract_value: null })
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
  expect([await billVisit(unpriced), await draw(unpriced)]).toEqual([2200, 315])
})

test('an estimate that an open order shares can’t be deleted, and its invoice counts to the project that was planned from it', async () => {
  const offer = await signed()
  const late = await order({ estimate: offer })
  await convert(offer)
  expect((await office.from('estimates').delete().eq('id', offer)).error?.message).toMatch('The crew has work to do')
  expect(await late(2000)).toMatch('billed in full')

  const planned = await signed()
  const barn = await project({ source_estimate_id: planned })
  await convert(planned)
  const { data: board } = await office.rpc('list_projects', { p_employer: firm })
  expect(board.billed.find(({ job_id }: any) => job_id === barn)).toMatchObject({
    amount: 2100,
    to_draw: 0,
    unbilled: 0,
  })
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
  expect((await office.from('service_visits').delete().eq('id', billed).select('id')).data).toHaveLength(1)
  await office
    .from('service_visits')
    .upsert({ ...done, visit_date: '2026-03-16' }, { onConflict: 'schedule_id,visit_date' })
  expect((await bill()).data).toBeNull()

  const moved = await put('service_visits', { ...done, visit_date: '2026-03-02', moved_to: '2026-03-12' })
  await office.from('service_visits').delete().eq('id', moved)
  const { data: known } = await office.rpc('visits_in_view', { p_business: firm, p_today: '2026-03-13' })
  expect(known!.find(({ id }) => id === moved)).toMatchObject({ status: 'planned', moved_to: '2026-03-12' })
})

test('before visits of a plan are billed, whoever does it reads what comes off: what its estimate asked for ahead of them', async () => {
  const offer = await signed()
  const plan = { employer: firm, customer_name: 'Ann', frequency: 'weekly', price: 100, source_estimate_id: offer }
  const schedule_id = await put('private.service_schedules', plan)
  await deposit(offer, 5)
  const visits: string[] = []
  for (const visit_date of ['2026-03-02', '2026-03-09', '2026-03-16']) {
    visits.push(await put('service_visits', { employer: firm, schedule_id, status: 'done', visit_date }))
  }
  const ask = (p_visits: string[], id: string = crypto.randomUUID()) => {
    const line_items = p_visits.map(() => ({ desc: 'Visit', rate: 100, amount: 100 }))
    return { p_invoice: { id, owner: firm, line_items }, p_visits }
  }
  const told = async (p_visits: string[], who: 'bookkeeper' | 'crew' = 'bookkeeper') =>
    (await backend.client(who).rpc('billing_of_visits', ask(p_visits))).data
  expect(await told(visits.slice(0, 2))).toMatchObject({
    agreed: { net: 200 },
    billed: { total: 110 },
    invoices: [{ amount: 110 }],
  })
  expect(await told(visits, 'crew')).toBeNull()
  const { left } = (await told(visits.slice(0, 2))) as any
  expect(await asked((id) => office.rpc('bill_visits', ask(visits.slice(0, 2), id)))).toBe(left.total)
  expect(await told(visits.slice(2))).toMatchObject({ billed: { total: 0 }, invoices: [] })
})

test('whoever sees money reads what was agreed, what is billed and what is left before they bill it', async () => {
  const offer = await signed()
  const planned = await visit({ source_estimate_id: offer })
  await deposit(offer, 30)
  const told = async (p_kind: string, p_record: string, who: 'bookkeeper' | 'crew' = 'bookkeeper') =>
    (await backend.client(who).rpc('billing_of', { p_kind, p_record })).data
  const expected = {
    agreement: { kind: 'estimate', id: offer, number: 'EST-A' },
    agreed: { net: 2100, total: 2200 },
    billed: { net: 630, total: 660 },
    left: { net: 1470, total: 1540 },
    offered: { net: 1470, total: 1540 },
    invoices: [{ amount: 660, status: 'draft' }],
  }
  expect(await told('job', planned)).toMatchObject(expected)
  expect(await told('estimate', offer)).toMatchObject(expected)
  expect(await told('job', planned, 'crew')).toBeNull()

  const barn = await project({ progress: 50 })
  await draw(barn)
  await set('private.jobs', barn, { progress: 80 })
  expect(await told('job', barn)).toMatchObject({
    agreement: { kind: 'contract' },
    billed: { net: 1050 },
    left: { net: 1050 },
    offered: { net: 630, total: 661.5 },
  })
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
  const correct = (id: string, net: number) =>
    office
      .from('invoices')
      .update({
        line_items: [{ desc: 'Work', qty: 1, rate: net, gst: true, amount: net }],
        sub_total: net,
        gst_amount: net * 0.05,
        amount: net * 1.05,
      })
      .eq('id', id)
      .throwOnError()
  const left = async (p_kind: string, p_record: string) =>
    ((await office.rpc('billing_of', { p_kind, p_record })).data as any).left.net

  await write(job_id, 500)
  const second = await write(job_id, 600)
  expect([await left('job', job_id), await left('estimate', e)]).toEqual([1000, 1000])
  await correct(second, 1600)
  expect([await left('job', job_id), await convert(e)]).toEqual([0, expect.stringContaining('already been converted')])
  await set('invoices', second, { status: 'void' })
  expect(await left('estimate', e)).toBe(1600)
  expect((await office.from('invoices').update({ status: 'unpaid' }).eq('id', second)).error).toBe(null)
  // What comes on top isn't taken off the price of other work.
  const half = { source_estimate_id: other, contract_value: 1050 }
  const [first, last] = [await visit(half), await visit(half)]
  await billVisit(first)
  await write(first, 300)
  expect(await left('estimate', other)).toBe(1050)
  expect(await billVisit(last)).toBe(1100)

  // More than the contract was asked for, and that is taken back.
  const barn = await project({ contract_value: 10_000 })
  const typed = await write(barn, 12_000)
  const seen: number[] = []
  for (const net of [11_000, 9000, 10_000, 12_000, 10_000]) {
    await correct(typed, net)
    seen.push(await left('job', barn))
  }
  expect(seen).toEqual([0, 1000, 0, 0, 0])
})
