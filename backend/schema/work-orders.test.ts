/*
 * Checks which rates a work order shows, what it bills and what remains of its estimate after that
 * estimate has changed. Short strings become options, Order.of stores them as an estimate and has
 * the backend make the order, and each test then edits either side before reading the lines again.
 * Billing sends the lines as read through the app's own convert and on to the invoice rpc, so it
 * has to come before left is asked. Amounts include 5% GST and no PST.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { optionOf } from '../../src/sales/estimates/builder/row'
import { convert } from '../../src/warehouse/work-orders/billing'
import type { Line } from '../../src/warehouse/work-orders/line'
import { type Client, startBackend, type TestBackend } from '../../tests/backend'
import { firm, idOf } from '../seed/world'

let backend: TestBackend
let office: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('owner')
})
afterAll(() => backend?.close())

/** An option as the builder stores it, from "Pipe 10×5, Labour 2×100". */
function option(label: string, lines: string) {
  const items = lines.split(', ').map((line) => {
    const [, desc, qty, rate] = /^(.+) ([\d.]+)×([\d.]+)$/.exec(line)!
    return { desc: desc!, description: '', qty: qty!, rate: rate!, gst: true, pst: false }
  })
  const typed = { label, disc: '', gstRate: '5', pstRate: '', ship: '', adj: '', items }
  return optionOf(typed, 0, { province: 'Alberta', country: 'Canada', rates: { gst: 5, pst: 0 } })
}
/**
 * An estimate row holds all its options and, beside them, the fields of the first one without its
 * label.
 */
const sumsOf = (options: ReturnType<typeof option>[]) => {
  const { label, ...first } = options[0]!
  return { options, ...first }
}

class Order {
  /**
   * The ids are made here rather than by the database, so the estimate and its order can be
   * addressed before either is stored.
   */
  readonly offer = crypto.randomUUID()
  readonly id = crypto.randomUUID()
  readonly token = crypto.randomUUID()

  /** Made from the first of some options. */
  static async of(...options: string[]): Promise<Order> {
    const order = new Order()
    const offered = sumsOf(options.map((lines, at) => option(['Good', 'Best'][at]!, lines)))
    const row = { id: order.offer, owner: firm, status: 'sent', share_token: order.token, ...offered }
    await office
      .from('estimates')
      .insert(row as never)
      .throwOnError()
    const asked = { p_estimate: order.offer, p_option: 0, p_order: order.id }
    await office.rpc('estimate_to_work_order', asked).throwOnError()
    return order
  }
  async read() {
    const { data } = await office.from('work_orders').select('*').eq('id', this.id).single().throwOnError()
    return { ...data!, line_items: data!.line_items as unknown as Line[] }
  }
  /** The office writes the estimate anew. */
  async offers(lines: string, label = 'Good'): Promise<void> {
    // This replaces the whole list of options with one, so a second option is lost. The default
    // label is the one that Order.of gives the first option; another label stands for a different
    // option.
    const row = sumsOf([option(label, lines)])
    await office
      .from('estimates')
      .update(row as never)
      .eq('id', this.offer)
      .throwOnError()
  }
  choose = async (opt: number) =>
    expect((await backend.client().rpc('estimate_choose', { tok: this.token, opt, p_name: 'Ann' })).data).toBe(true)
  /** The office saves the order with other names, and whatever else it finds there. */
  async rename(...names: (string | undefined)[]): Promise<void> {
    const { line_items } = await this.read()
    // Names go by position and undefined keeps the old one. Without any names the lines are
    // written back just as they were read, rates included.
    const renamed = line_items.map((line, at) => ({ ...line, description: names[at] ?? line.description }))
    await office
      .from('work_orders')
      .update({ line_items: renamed as never })
      .eq('id', this.id)
      .throwOnError()
  }
  /** Bills all that has a rate. What has none costs what the office types. */
  async bill(typed = 0): Promise<number> {
    const { line_items, lines_version } = await this.read()
    // Only a null rate takes the typed amount. With the default of 0 such a line ends up in the
    // third argument of convert, among those without a rate, and adds nothing to the sums expected
    // below.
    const priced = line_items.map((line) => ({ ...line, rate: line.rate ?? typed }))
    const made = convert(
      [],
      priced.filter(({ rate }) => rate),
      priced.filter(({ rate }) => !rate),
    )
    if (typeof made === 'string') throw new Error(made)
    const { data } = await office
      .rpc('convert_workorder_to_invoice', {
        p_wo_id: this.id,
        p_owner: firm,
        p_customer: 'Ann',
        p_customer_id: null as never,
        p_subject: 'Order',
        p_job_id: null as never,
        p_inv_items: made.items as never,
        p_subtotal: made.subtotal,
        p_wo_lines: made.lines as never,
        p_status: made.status,
        p_decided_by: 'Maren',
        p_version: lines_version,
        p_invoice: crypto.randomUUID(),
      })
      .throwOnError()
    return data.amount
  }
  /** What of the estimate is left to ask for, with taxes. */
  async left(): Promise<number> {
    const { data } = await office.from('estimates').select('*').eq('id', this.offer).single().throwOnError()
    const { status, amount, options, chosen_option, deposit_billed } = data!
    // The price is that of the chosen option, or of the first while none is chosen. For a price of
    // 1048.95 with 586.95 billed, 462 is left.
    const price = (options as { amount: number }[])[chosen_option ?? 0]?.amount ?? amount!
    return status === 'invoiced' ? 0 : Math.round((price - deposit_billed!) * 100) / 100
  }
}

// Without taxes the gas line comes to 660, labour to 207 and the permit to 145.
const GAS = 'Gas line 24×27.5, Labour 1.5×138, Permit 1×145'
/**
 * Each case has the rates expected by line, the amount billed and what is left. This table is
 * built before beforeAll has run, so the orders are made by functions that the test calls later.
 */
const CASES: [what: string, rates: (number | null)[], asked: number, left: number, order: () => Promise<Order>][] = [
  ['as it was made', [27.5, 138, 145], 1062.6, 0, () => Order.of(GAS)],
  [
    'the estimate has lost its first line',
    [null, 27.5, 138],
    910.35,
    0,
    async () => {
      // The slice cuts off ", Permit 1×145", which leaves 660 + 207 = 867, or 910.35 with tax.
      const order = await Order.of(`Tank 1×900, ${GAS.slice(0, -14)}`)
      await order.offers(GAS.slice(0, -14))
      return order
    },
  ],
  [
    'the estimate has got a line before them',
    [27.5, 138, 145],
    1062.6,
    945,
    async () => {
      const order = await Order.of(GAS)
      await order.offers(`Tank 1×900, ${GAS}`)
      return order
    },
  ],
  [
    'the customer chose another option',
    [null, 138, 145],
    586.95,
    462,
    async () => {
      // Lines are found by name, not by place: Labour is second in one option and third in the
      // other. The Tank has no match, so 414 + 145 = 559 is billed as 586.95, and the Boiler's 440
      // remains as 462.
      const order = await Order.of('Tank 1×900, Labour 3×138, Permit 1×145', 'Boiler 1×440, Permit 1×145, Labour 3×138')
      await order.choose(1)
      return order
    },
  ],
  [
    'two lines have one name, and their rates were corrected',
    [110, 160],
    1260,
    0,
    async () => {
      const order = await Order.of('Labour 8×100, Labour 2×150')
      await order.offers('Labour 8×110, Labour 2×160')
      return order
    },
  ],
  [
    'the first of two with one name is gone',
    [null, 160, 5],
    388.5,
    0,
    async () => {
      // The one Labour left goes with the order's second, whose quantity of 2 it shares, and not
      // with the first of that name.
      const order = await Order.of('Labour 8×100, Labour 2×150, Pipe 10×5')
      await order.offers('Labour 2×160, Pipe 10×5')
      return order
    },
  ],
  [
    'the office renamed one in the order, and the estimate has got a line before it',
    [27.5, 138, 145],
    1062.6,
    945,
    async () => {
      const order = await Order.of(GAS)
      await order.rename(undefined, 'Two men')
      await order.offers(`Tank 1×900, ${GAS}`)
      return order
    },
  ],
  [
    'the estimate calls one otherwise by now, at another rate, and has got a line after it',
    [27.5, 140, 145],
    1065.75,
    945,
    async () => {
      // Fitter stands where Labour stood, between two lines that still match, so the order takes
      // its new rate: 660 + 210 + 145 = 1015, or 1065.75 with tax.
      const order = await Order.of(GAS)
      await order.offers('Gas line 24×27.5, Fitter 1.5×140, Permit 1×145, Tank 1×900')
      return order
    },
  ],
  [
    'the estimate calls one otherwise by now, and has fewer lines',
    [27.5, null, null],
    693,
    217.35,
    async () => {
      // Here Fitter is not taken for Labour, even at the same quantity and rate. Its 207 stays
      // open on the estimate as 217.35.
      const order = await Order.of(GAS)
      await order.offers('Gas line 24×27.5, Fitter 1.5×138')
      return order
    },
  ],
  [
    'its option is gone, and another one has taken the place',
    [null, 138, 145],
    369.6,
    462,
    async () => {
      const order = await Order.of(GAS, 'Boiler 1×440, Labour 1.5×138, Permit 1×145')
      await order.offers('Boiler 1×440, Labour 1.5×138, Permit 1×145', 'Best')
      return order
    },
  ],
]

test.each(CASES)('a work order has the rates of its own lines: %s', async (_what, rates, asked, left, make) => {
  const order = await make()
  expect((await order.read()).line_items.map(({ rate }) => rate)).toEqual(rates)
  // What the office saves again is not typed.
  await order.rename()
  expect((await order.read()).line_items.map(({ rate }) => rate)).toEqual(rates)
  expect(await order.bill()).toBe(asked)
  expect(await order.left()).toBe(left)
})

test('a line that its estimate lacks by now costs what the office types, on top', async () => {
  const order = await Order.of('Tank 1×900, Labour 1×100')
  await order.offers('Labour 1×100, Boiler 1×440')
  // The typed 800 and the 100 for Labour make 945 with tax. Only Labour's 105 comes off the
  // estimate's 567, which leaves 462 for the Boiler.
  expect(await order.bill(800)).toBe(945)
  expect(await order.left()).toBe(462)
})

test('once its estimate is deleted, a work order keeps the rates that it had', async () => {
  const order = await Order.of(GAS)
  await order.offers('Gas line 24×27.5, Fitter 1.5×140, Permit 1×145')
  await office.from('estimates').delete().eq('id', order.offer).throwOnError()
  // The 140 shows that the last rates before the deletion stay, not the 138 from when the order
  // was made.
  expect((await order.read()).line_items.map(({ rate }) => rate)).toEqual([27.5, 140, 145])
  expect(await order.bill()).toBe(1065.75)
})

test('one that was made before it kept what it was made from goes by what it says now', async () => {
  const [lost, chosen, renamed] = [
    await Order.of(`Tank 1×900, ${GAS}`),
    await Order.of(GAS, 'Boiler 1×440, Permit 1×145, Pipe 3×5'),
    await Order.of(GAS),
  ]
  await renamed.rename(undefined, 'Two men')
  // What the office has added is none of its lines.
  const added = `update work_orders set line_items = line_items || '[{"id": "li_abcdefg", "rate": 50}]' where id = $1`
  await backend.sql(added, [renamed.id])
  // This has no condition, so it also reaches the demonstration's order that the last test bills.
  // The renaming above comes first, so Two men has to find its 138 without made_from.
  await backend.sql('update work_orders set made_from = null')
  await lost.offers(GAS)
  await chosen.choose(1)
  const rates = async (order: Order) => (await order.read()).line_items.map(({ rate }) => rate)
  expect(await rates(lost)).toEqual([null, 27.5, 138, 145])
  expect(await rates(chosen)).toEqual([null, null, 145])
  expect(await rates(renamed)).toEqual([27.5, 138, 145, 50])
})

test('a line that it was made from and whose id says no place leaves the office its list of orders', async () => {
  const order = await Order.of(GAS)
  // Index 1 is the second line, Labour. It alone loses its rate; the read must not fail, and the
  // lines around it keep theirs.
  const odd = `update work_orders set made_from = jsonb_set(made_from, '{lines,1,id}', '"li_of-somebody"') where id = $1`
  await backend.sql(odd, [order.id])
  expect((await order.read()).line_items.map(({ rate }) => rate)).toEqual([27.5, null, 145])
})

test('whoever of the crew names an estimate in an order of their own reads no rates there', async () => {
  const { offer, id } = await Order.of(GAS)
  const crew = backend.client('crew')
  const line = { id: `li_${id.slice(0, 8)}1`, description: 'Gas line', qty: 24, rate: null }
  const row = {
    id: crypto.randomUUID(),
    employer: firm,
    created_by: idOf('crew'),
    line_items: [line],
    source_estimate_id: offer,
  }
  // The insert itself has to succeed, or the empty result below would prove nothing. What protects
  // the rates is that the crew can't read the row back.
  await crew.from('work_orders').insert(row).throwOnError()
  expect((await crew.from('work_orders').select('line_items').eq('id', row.id)).data).toEqual([])
})

test('the work order of the demonstration uses its estimate up', async () => {
  // The stored ids replace the random ones. The token stays random, which does no harm as neither
  // bill nor left uses it.
  const order = Object.assign(new Order(), { id: idOf('work order Mixing valves'), offer: idOf('estimate 201') })
  await order.bill()
  expect(await order.left()).toBe(0)
})
