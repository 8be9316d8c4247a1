/*
 * Follows estimates through a started backend: deposits, conversion into invoices, numbering, work
 * orders, and the customer's answer. The office side works with a bookkeeper's client and the
 * estimate's id, the customer's side with a client that has no user and only the share token.
 * Billing, deleting an invoice or editing an offer changes the estimate's status, chosen option
 * and billed deposits, so the tests act on one side and read the row back with `now`. They share
 * one backend and one firm, and stay apart by making estimates of their own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Client, idOf, startBackend, type TestBackend } from '../../tests/backend'
import { firm } from '../seed/world'

let backend: TestBackend
let office: Client

beforeAll(async () => {
  backend = await startBackend()
  office = backend.client('bookkeeper')
})
afterAll(() => backend?.close())

/**
 * The single line is 2 units at half the amount, so line and total agree. `cost` is the business's
 * own figure, there so that tests can see whether it leaks to customers or crew.
 */
const option = (label: string, amount: number) => ({
  label,
  amount,
  sub_total: amount,
  adjustment: 0,
  line_items: [{ item: 'Roof', desc: 'Shingles', qty: 2, rate: amount / 2, gst: false, pst: false, amount, cost: 3 }],
})

/** An estimate that offers "Good" for 1000 and "Better" for 2000. */
async function estimate(fields: Record<string, unknown> = {}): Promise<{ id: string; tok: string }> {
  // The customer's functions find an estimate by this token, the office's by its id, so both are
  // returned.
  const tok = crypto.randomUUID()
  const options = [option('Good', 1000), option('Better', 2000)]
  // `fields` wins over the defaults, but nothing is worked out from it: other options leave the
  // amount at 1000 unless it is given too. Each estimate asks for the number EST-9 by default, and
  // as no two can share one, tests read the number back.
  const row = { owner: firm, number: 'EST-9', status: 'sent', amount: 1000, options, share_token: tok, ...fields }
  const { data, error } = await office.from('estimates').insert(row).select('id').single()
  if (error) throw error
  return { id: data.id, tok }
}

const now = async (id: string) => (await office.from('estimates').select('*').eq('id', id).single().throwOnError()).data
/**
 * The invoice id comes from the caller. Left out, it is random and the call is a new attempt;
 * given twice, the second call repeats the first.
 */
const convert = (p_estimate: string, p_option = 0, p_invoice: string = crypto.randomUUID(), client = office) =>
  client.rpc('convert_estimate', { p_estimate, p_option, p_invoice })
/**
 * The percentage is of the option's total and not of what is left: 30 on an option of 1000 bills
 * 300.
 */
const bill = (p_estimate: string, p_pct: number, p_invoice: string = crypto.randomUUID()) =>
  office.rpc('bill_estimate_deposit', { p_estimate, p_pct, p_invoice })

test('deposits count once, and the invoice asks for the rest, also when two pages make it', async () => {
  const { id } = await estimate({ customer_name: 'Ann', customer_notes: 'Gate code 12' })
  const deposit = crypto.randomUUID()
  // Both calls carry the same invoice id, so they are one deposit. Counted twice, only 400 would
  // remain.
  const answers = await Promise.all([bill(id, 30, deposit), bill(id, 30, deposit)])
  expect(answers.map(({ data }) => data)).toMatchObject([
    { amount: 300, remaining: 700 },
    { amount: 300, remaining: 700 },
  ])
  // 71 percent of 1000 is 710, which is more than the 700 left.
  expect((await bill(id, 71)).error?.message).toBe("That's more than the $700.00 left on this estimate.")
  // Here each page brings its own random invoice id, so these are two attempts and one must lose.
  // Sorting puts the refusal first, as capitals come before small letters.
  const pages = await Promise.all([convert(id, 1), convert(id, 1)])
  expect(pages.map(({ error }) => error?.message ?? 'made').sort()).toEqual([
    expect.stringMatching(/^This estimate has already been converted to invoice INV-\d+\./),
    'made',
  ])
  const made = await backend.sql(
    `select amount::float, adjustment::float, sub_total::float, status, customer_notes from invoices where id = $1`,
    [(await now(id)).converted_invoice],
  )
  // "Better" costs 2000, and the deposit of 300 comes off as a negative adjustment, which leaves
  // 1700. The note tells the customer why.
  expect(made).toEqual([
    {
      amount: 1700,
      adjustment: -300,
      sub_total: 2000,
      status: 'draft',
      customer_notes: 'Gate code 12\nLess deposit/progress already billed: -$300.00',
    },
  ])
  // The invoice has taken the deposit off, so none is left waiting on the estimate.
  expect(await now(id)).toMatchObject({ status: 'invoiced', chosen_option: 1, deposit_billed: 0 })
  expect((await bill(id, 10)).error?.message).toMatch('already been converted')
})

test('no two estimates have one number, also where somebody types the one that is next', async () => {
  // This hands out the next number without making an estimate, as a page does that shows it in a
  // form.
  const { data: next } = await office.rpc('allocate_estimate_no', { p_owner: firm })
  const typed = await estimate({ number: 'EST-TYPED' })
  // `change` is declared further down. That works because test bodies run only after the whole
  // module has been evaluated.
  const take = (number: string) => change(typed.id, { number })
  expect(await take(next.number)).toBeUndefined()
  // Both new estimates ask for a number that was just typed elsewhere. They are not refused but
  // get other numbers, and the typed one keeps its own.
  const made = await Promise.all([1, 2].map(() => estimate({ number: next.number })))
  const numbers = await Promise.all([typed, ...made].map(async ({ id }) => (await now(id)).number))
  expect([new Set(numbers).size, numbers[0]]).toEqual([3, next.number])
  // Changing an existing estimate to a number in use is refused instead, since somebody typed it
  // on purpose and has to choose another.
  expect(await take(numbers[1]!)).toBe(`There is an estimate ${numbers[1]} already. Enter another number.`)
})

test('asked again after a lost answer it is the same invoice', async () => {
  const { id } = await estimate()
  const invoice = crypto.randomUUID()
  // The repeat has the same invoice id, so it gets the first answer again and not the refusal for
  // a converted estimate.
  expect((await convert(id, 0, invoice)).data).toEqual((await convert(id, 0, invoice)).data)
})

test('a deposit counts as its line stands, and what leaves nothing is the invoice of the estimate, to the cent', async () => {
  // The odd cent makes rounding visible: 50 percent is billed as 50.01 and 40 percent as 40.00,
  // which leaves exactly 10.
  const { id } = await estimate({ options: [option('Good', 100.01)] })
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
  await bill(id, 50, first)
  expect((await bill(id, 40, second)).data).toEqual({ number: expect.any(String), amount: 40, remaining: 10 })
  const { data } = await office.from('invoices').select('line_items').eq('id', first).single()
  const [line] = data!.line_items as any[]
  // The office lowers the first deposit to 40. Spreading the old line keeps its other fields,
  // among them what ties it to the estimate.
  const line_items = [{ ...line, rate: 40, amount: 40 }]
  await office.from('invoices').update({ line_items, sub_total: 40, amount: 40 }).eq('id', first)
  await office.from('invoices').delete().eq('id', second)
  // Only the lowered deposit counts now, as the second one was deleted.
  expect((await now(id)).deposit_billed).toBe(40)
  // 60 percent of 100.01 rounds to 60.01, just what is left after 40. Nothing remains, so this
  // bill is the estimate's invoice, and its status says so.
  expect((await bill(id, 60)).data).toMatchObject({ amount: 60.01, remaining: null })
  expect(await now(id)).toMatchObject({ status: 'invoiced', deposit_billed: 0 })
})

test('a deposit stays as long as the invoice of the rest counts on it', async () => {
  const { id } = await estimate()
  const [deposit, rest] = [crypto.randomUUID(), crypto.randomUUID()]
  await bill(id, 30, deposit)
  await convert(id, 0, rest)
  const remove = (invoice: string) => office.from('invoices').delete().eq('id', invoice).select('id')
  // The line still names the estimate in `bills`, but stands at 200 instead of 300.
  const lower = (invoice: string) => {
    const line_items = [{ desc: 'Roof', qty: 1, rate: 200, amount: 200, bills: id }]
    return office.from('invoices').update({ line_items, sub_total: 200, amount: 200 }).eq('id', invoice)
  }
  // The sum is the same, but without `bills` the line no longer counts as a deposit of this
  // estimate.
  const replace = (invoice: string) => {
    const line_items = [{ desc: 'Roof', qty: 1, rate: 300, amount: 300 }]
    return office.from('invoices').update({ line_items }).eq('id', invoice)
  }
  const cancel = (invoice: string) => office.from('invoices').update({ status: 'void' }).eq('id', invoice)
  // The invoice of the rest was made out as 1000 less 300. If any of these changes went through,
  // the two invoices would no longer add up to the estimate.
  for (const change of [remove, lower, replace, cancel]) {
    expect((await change(deposit)).error?.message).toMatch(
      /^This deposit was taken off invoice \S+\. Delete that one first\.$/,
    )
  }
  // What was refunded of it.
  const discount = { discount_amount: 100, amount: 200 }
  // A discount lowers what is owed and leaves the deposit's line at 300, so the other invoice's
  // sum still holds.
  expect((await office.from('invoices').update(discount).eq('id', deposit)).error).toBe(null)
  expect((await lower(rest)).error).toBe(null)
  // The order matters: the deposit can be voided only once the invoice that counts on it is void.
  for (const invoice of [rest, deposit]) expect((await cancel(invoice)).error).toBe(null)
  // Brought back, this invoice would take off a deposit that nobody owes any more.
  const restored = await office.from('invoices').update({ status: 'unpaid' }).eq('id', rest)
  expect(restored.error?.message).toBe('The deposit that this invoice took off is void or deleted, so it stays void.')
  expect((await remove(rest)).error).toBe(null)
  expect((await remove(deposit)).error).toBe(null)
})

test('an estimate whose invoice was deleted is billed anew, less its deposits', async () => {
  const { id } = await estimate()
  await bill(id, 30)
  const invoice = crypto.randomUUID()
  await convert(id, 0, invoice)
  await office.from('invoices').delete().eq('id', invoice)
  // Without its invoice the estimate is open again and the 300 wait to be taken off. It returns as
  // a draft although it was inserted as sent: it has no sent_at.
  expect(await now(id)).toMatchObject({ status: 'draft', chosen_option: null, deposit_billed: 300 })
  // The new invoice may be for the other option: 2000 less 300 is 1700.
  const { id: next } = (await convert(id, 1)).data
  expect(await backend.sql('select amount::float from invoices where id = $1', [next])).toEqual([{ amount: 1700 }])
})

test('a deposit on one option comes off another, of which more is left at a new price', async () => {
  const { id } = await estimate()
  // 90 percent of "Good" is 900, which leaves 1100 of the 2000 for "Better".
  await bill(id, 90)
  const { id: rest } = (await convert(id, 1)).data
  expect(await backend.sql('select amount::float from invoices where id = $1', [rest])).toEqual([{ amount: 1100 }])
  await change(id, { options: [option('Good', 1000), option('Better', 2500)] })
  // The higher price opens the estimate again. Both invoices now count as billed, 900 and 1100, so
  // 500 of the 2500 is left.
  expect(await now(id)).toMatchObject({ status: 'draft', deposit_billed: 2000 })
  const { id: more } = (await convert(id, 1)).data
  expect(await backend.sql('select amount::float from invoices where id = $1', [more])).toEqual([{ amount: 500 }])
})

test('what the customer chose holds, and options that are gone are none', async () => {
  const { id } = await estimate({ chosen_option: 1 })
  expect((await convert(id, 0)).error?.message).toMatch('The customer has chosen another option')
  // A negative index names no option and gets the same refusal as one that has disappeared.
  expect((await convert(id, -1)).error?.message).toMatch('have changed meanwhile')
  // Passing undefined keeps the random invoice id, so that only the client differs.
  expect((await convert(id, 1, undefined, backend.client('other'))).error?.message).toMatch("don't have the right")
  expect((await convert(id, 1, undefined, backend.client())).error).not.toBeNull()
})

test('the crew of its job gets the scope without prices, and the customer still answers', async () => {
  // The job must have the crew's user on it, or the view read below would rightly show them
  // nothing.
  const [job] = await backend.sql(
    'select id from private.jobs where employer = $1 and id in (select job_id from job_crew where worker = $2) limit 1',
    [firm, idOf('crew')],
  )
  const { id, tok } = await estimate({ subject: 'New roof', customer_notes: 'Dog' })
  const p_order = crypto.randomUUID()
  // The order's id is fixed outside, so calling this twice is a repeat and must not fail.
  const order = () => office.rpc('estimate_to_work_order', { p_estimate: id, p_option: 1, p_order, p_job: job!.id })
  await order()
  expect((await order()).error).toBe(null)
  const [made] = await backend.sql('select * from work_orders where source_estimate_id = $1', [id])
  // The estimate's line had a rate of 1000 and a cost of 3. The order keeps what is to be done and
  // how much of it, with the rate null.
  expect(made).toMatchObject({
    title: 'New roof',
    status: 'pending_review',
    note: `Converted from estimate ${(await now(id)).number}\nDog`,
    line_items: [{ description: 'Roof', qty: 2, kind: 'labor', rate: null }],
  })
  const { data: seen } = await backend
    .client('crew')
    .from('crew_work_orders')
    .select('title, from_office')
    .eq('id', p_order)
  expect(seen).toEqual([{ title: 'New roof', from_office: true }])
  expect((await backend.client('other').from('crew_work_orders').select('id').eq('id', p_order)).data).toEqual([])
  // Deposits follow the option that the crew works by.
  expect(await now(id)).toMatchObject({ status: 'sent', chosen_option: null, working_option: 1 })
  // Half of "Better" is 1000. Counted on the first option it would be 500.
  expect((await bill(id, 50)).data).toMatchObject({ amount: 1000 })
  expect((await backend.client().rpc('estimate_choose', { tok, opt: 1 })).data).toBe(true)
})

const answerOf = async (tok: string) => {
  // Reads what the customer's page gets and not the row itself, because the two may differ in the
  // chosen option.
  const { data } = await backend.client().rpc('estimate_public', { tok })
  return { status: data?.status, chosen: data?.chosen_option }
}
const choose = async (tok: string, opt: number) =>
  (
    await backend
      .client()
      .rpc('estimate_choose', { tok, opt, p_name: 'Ann', p_signature: 'data:image/png;base64,AAAA' })
  ).data
const respond = async (tok: string, action: string) =>
  (await backend.client().rpc('estimate_respond', { tok, action, p_name: 'Ann' })).data
/**
 * Gives undefined when the update went through and the refusal's message otherwise, so
 * toBeUndefined means success.
 */
const change = async (id: string, fields: object) =>
  (await office.from('estimates').update(fields).eq('id', id)).error?.message

test('an answer holds for what the customer read, and a draft is sent once they have it', async () => {
  const read = { options: [option('Good', 1000), option('Better', 2000)], chosen_option: 1, terms_conditions: 'Net 7' }
  const [good, better] = read.options
  // The price is the same and only the wording of the work differs, so a comparison of amounts
  // alone would miss it.
  const cedar = { ...better, line_items: [{ ...better!.line_items[0], item: 'Half a roof' }] }
  // Only the cost differs, which customers don't get to see, so their answer still fits what they
  // read.
  const costed = { ...better, line_items: [{ ...better!.line_items[0], cost: 900 }] }
  // `holds` says whether the acceptance outlives the change. In "an option less" the index goes
  // from 1 to 0 because the list got shorter: it is still "Better" that was chosen.
  const changes: [what: string, fields: object, holds: boolean][] = [
    ['another price', { options: [good, option('Better', 2500)] }, false],
    ['other work at the same price', { options: [good, cedar] }, false],
    ['other terms', { terms_conditions: 'Net 30' }, false],
    ['one more option', { options: [good, better, option('Best', 3000)] }, false],
    ['another option chosen by the office', { chosen_option: 0 }, false],
    ['what it costs the business', { options: [good, costed] }, true],
    ['an option less', { options: [better], chosen_option: 0 }, true],
    ['another subject', { subject: 'Roof' }, true],
  ]
  for (const [what, fields, holds] of changes) {
    const { id, tok } = await estimate({ ...read, chosen_option: null, status: 'draft' })
    // Setting sent_at is enough to turn the draft into a sent estimate.
    await change(id, { sent_at: new Date().toISOString() })
    expect((await now(id)).status).toBe('sent')
    expect(await choose(tok, 1)).toBe(true)
    expect(await change(id, fields), what).toBeUndefined()
    const status = holds ? 'accepted' : 'sent'
    // A lapsed answer loses its `response` and the status returns to sent, while response_amount
    // keeps the 2000 that was agreed to.
    expect(await now(id), what).toMatchObject({ status, response: holds ? status : null, response_amount: 2000 })
    // The customer can answer anew only where the first answer lapsed.
    expect(await choose(tok, 0), what).toBe(!holds)
  }

  // An estimate of one option names none when it is accepted.
  const single = await estimate({ options: [good] })
  // With a single option, accepting stores no index. Once a second one is added, it would be
  // unclear what was accepted, so the answer lapses.
  await respond(single.tok, 'accept')
  await change(single.id, { options: [good, better] })
  expect(await answerOf(single.tok)).toEqual({ status: 'sent', chosen: null })
})

test('what the office does with an estimate by itself is no answer of its customer', async () => {
  const unanswered = await estimate({ sent_at: '2026-01-02' })
  const declined = await estimate()
  await respond(declined.tok, 'decline')
  const chosen = await estimate()
  await choose(chosen.tok, 1)
  // This customer chose, but the new price undid the choice, so it has to behave like an estimate
  // without an answer.
  const repriced = await estimate({ sent_at: '2026-01-02' })
  await choose(repriced.tok, 1)
  await change(repriced.id, { options: [option('Good', 1000), option('Better', 2500)] })
  // Each case gives the estimate, the option its customer may see as chosen, the status after the
  // invoice is gone, and whether the customer can still answer.
  const cases = [
    [unanswered, null, 'sent', true],
    [declined, null, 'declined', false],
    [chosen, 1, 'accepted', false],
    [repriced, null, 'sent', true],
  ] as const
  for (const [{ id, tok }, shown, reopened, answers] of cases) {
    const invoice = crypto.randomUUID()
    // The office bills option 1 in each case. The customer's page must show that as chosen only
    // where the customer chose it.
    expect((await convert(id, 1, invoice)).error).toBe(null)
    expect(await answerOf(tok)).toEqual({ status: 'invoiced', chosen: shown })
    await office.from('invoices').delete().eq('id', invoice)
    expect(await answerOf(tok)).toEqual({ status: reopened, chosen: shown })
    expect(await choose(tok, 0)).toBe(answers)
  }
})

test('what was signed stays as signed, and nobody signs for the customer', async () => {
  const { id, tok } = await estimate()
  const refused = /^This has been signed, so it stays as it is\./
  // This holds before there is any answer too: a name can't be put in by the office.
  expect(await change(id, { response_name: 'Bob' })).toMatch(refused)
  await choose(tok, 1)
  const forged = { response_signature: 'data:image/png;base64,BBBB', responded_at: '2026-01-01', response_amount: 9000 }
  // The fields go one at a time, so that each is refused for itself and none hides behind another.
  for (const [field, value] of Object.entries(forged)) expect(await change(id, { [field]: value })).toMatch(refused)
  const row = { owner: firm, status: 'accepted', response_name: 'Ann' }
  // Inserting a row that comes with an answer would get round the check on updates, so it is
  // refused as well.
  expect((await office.from('estimates').insert(row)).error?.message).toMatch(refused)
  expect(await now(id)).toMatchObject({ response_name: 'Ann', response_signature: 'data:image/png;base64,AAAA' })
})

test('extra work is billed once, to the customer of its project', async () => {
  const [job] = await backend.sql(
    `select j.id, c.id as customer, c.name from jobs j join customers c on c.id = j.customer_id where j.employer = $1 limit 1`,
    [firm],
  )
  // Hours times a rate come to parts of a cent, which no page shows.
  const order = { employer: firm, job_id: job!.id, title: 'Deck railing', amount: 1249.996, status: 'approved' }
  const { data } = await office.from('change_orders').insert(order).select('id').single()
  // A new invoice id each time makes the second call a second bill and not a repeat.
  const billOnce = () =>
    office.rpc('bill_change_order', { p_change_order: data!.id, p_invoice: crypto.randomUUID(), p_shown: 1250 })
  const { number } = (await billOnce()).data
  expect((await billOnce()).error?.message).toMatch('already been billed')
  // The invoice comes to 1250 and 5 percent on top, 62.50, which makes 1312.50.
  expect(
    await backend.sql('select customer_id, customer_name, amount::float, status from invoices where number = $1', [
      number,
    ]),
  ).toEqual([{ customer_id: job!.customer, customer_name: job!.name, amount: 1312.5, status: 'draft' }])
})

test('a customer sees the options without what they cost, and answers once', async () => {
  const customer = backend.client()
  const { id, tok } = await estimate({ deposit_pct: 25 })
  // With several options and none chosen, the deposit is worked out on the first: 25 percent of
  // 1000.
  const shown = (await customer.rpc('estimate_public', { tok })).data
  expect(shown).toMatchObject({ id, deposit: 250, company: { business_name: 'Bow & Elbow Plumbing and Heating' } })
  // toEqual allows no further fields, so a cost or a tax flag on the line would fail here.
  expect(shown.options[1].line_items).toEqual([{ item: 'Roof', desc: 'Shingles', qty: 2, rate: 1000, amount: 2000 }])
  // These two stand in for the helpers of the same names above. They send no signature, and take a
  // token so that a wrong one can be tried.
  const choose = (opt: number, token = tok) =>
    customer.rpc('estimate_choose', { tok: token, opt }).then(({ data }) => data)
  const respond = (action: string, token = tok) =>
    customer.rpc('estimate_respond', { tok: token, action, p_name: 'Ann' }).then(({ data }) => data)
  // Which one would that be?
  expect(await respond('accept')).toBe(false)
  expect([await choose(2), await choose(-1), await choose(0, 'wrong')]).toEqual([false, false, false])
  // Two different choices arrive together and exactly one may win. Sorting makes it irrelevant
  // which.
  expect((await Promise.all([choose(0), choose(1)])).sort()).toEqual([false, true])
  expect(await respond('decline')).toBe(false)

  // An estimate that is already settled takes no choice, even if its customer never answered.
  for (const fields of [{ status: 'declined' }, { status: 'invoiced' }, { status: 'accepted' }]) {
    expect(await choose(1, (await estimate(fields)).tok)).toBe(false)
  }
  const single = await estimate({ options: [option('Quote', 500)] })
  expect(await respond('accept', single.tok)).toBe(true)
  expect(await now(single.id)).toMatchObject({ status: 'accepted', response_name: 'Ann', response_amount: 500 })

  // Its prices hold to the end of the last day where the business is.
  const [day] = await backend.sql('select wf.today($1)::text as last, (wf.today($1) - 1)::text as before', [firm])
  const late = await estimate({ valid_until: day!.before, options: [option('Quote', 500)] })
  // After the last day nobody can accept by either way, but the customer may still decline. On the
  // last day itself choosing works.
  expect([await choose(0, late.tok), await respond('accept', late.tok)]).toEqual([false, false])
  expect(await respond('decline', late.tok)).toBe(true)
  expect(await choose(0, (await estimate({ valid_until: day!.last })).tok)).toBe(true)
})

test('nobody agrees to what the office has written since they read it', async () => {
  const customer = backend.client()
  const { id, tok } = await estimate()
  // The version stands for the text that the customer has in front of them, and it goes back along
  // with the answer.
  const read = async () => (await customer.rpc('estimate_public', { tok })).data.version
  const choose = async (p_version: string) => (await customer.rpc('estimate_choose', { tok, opt: 1, p_version })).data
  const before = await read()
  await office
    .from('estimates')
    .update({ options: [option('Good', 1000), option('Better', 2500)] })
    .eq('id', id)
  const priced = await read()
  const write = (customer_notes: string) => office.from('estimates').update({ customer_notes }).eq('id', id)
  await write('Removal included')
  // Nor do they turn down a price that they never saw.
  const decline = { tok, action: 'decline', p_name: '', p_version: before }
  expect((await customer.rpc('estimate_respond', decline)).data).toBe(false)
  // One version is from before the new price, one from between the price and the note, and one is
  // current. Only the last agrees with what is on offer.
  expect([await choose(before), await choose(priced), await choose(await read())]).toEqual([false, false, true])
  await write('Removal NOT included')
  // The note was changed after the acceptance. The answer stands, and response_read keeps the note
  // as it was when they agreed.
  expect((await customer.rpc('estimate_public', { tok })).data).toMatchObject({
    response: 'accepted',
    response_read: { customer_notes: 'Removal included' },
  })
  expect(await now(id)).toMatchObject({ status: 'accepted', response_amount: 2500 })
})
