/*
 * Adds charges to a random scene and bills them later. Two steps write a material expense or a
 * callback and note it in scene.charges; the other two read that list, send the invoice and hand
 * press what the books expect on top for the customer. A step that finds nothing to do returns
 * nothing, so steps may come in any order.
 */
import { day } from '../../seed/world'
import { customerBy } from './estimates'
import { change, dollars, Fault, pick, press, priceBy, type Step, uuid } from './step'

/** What comes on top of everything agreed: material that was bought for a customer, and callbacks that no warranty covers. */
export const CHARGES = {
  async material(scene, choose) {
    const { charges, business } = scene
    // One material in a scene is enough, whoever it was bought for.
    if (charges.some(({ kind }) => kind === 'material')) return
    const { id: customer, name: customer_name } = customerBy(scene, choose)
    const [id, price] = [uuid(), priceBy(choose)]
    const bought = { customer_id: customer, customer_name, amount: price, spent_on: day(0) }
    // An expense that waits for approval is noted too, so that billing can expect it to be left
    // out.
    const isWaiting = choose(3) === 2
    const row = { id, client_id: business.owner, ...bought, billable: true, approved: !isWaiting }
    return change(`material for ${dollars(price)}`, business.office.from('expenses').insert(row), () =>
      charges.push({ id, customer, price, kind: 'material', isWaiting }),
    )
  },
  async 'bill material'(scene, choose) {
    const { business, charges, books, customers } = scene
    const customer = customers[choose(2)]!
    const { data } = await business.office.rpc('unbilled_materials', { p_employer: business.owner }).throwOnError()
    const own = charges.filter((one) => one.customer === customer.id && one.kind === 'material')
    // The answer covers the whole business, so what belongs to others is dropped.
    const p_expenses = (data as any[])
      .filter((row) => own.some(({ id }) => id === row.id))
      .map(({ id, amount }) => ({ id, amount }))
    // What may be billed by the notes: approved, and without a row in the books. If the database
    // offers more or fewer, that is a fault even before anything is billed.
    const open = own.filter(({ id, isWaiting }) => !isWaiting && !books.rowsOf(id).length)
    if (open.length !== p_expenses.length) {
      throw new Fault(`${p_expenses.length} materials are offered, and ${open.length} are on no invoice`)
    }
    if (!open.length) return
    const line_items = p_expenses.map(({ amount }) => ({ desc: 'Material', qty: 1, rate: amount, amount }))
    const who = { owner: business.owner, customer_name: customer.name, customer_id: customer.id }
    const p_invoice = { id: uuid(), ...who, line_items }
    const write = business.office.rpc('bill_work', { p_invoice, p_time: [], p_expenses })
    return press(scene, 'material', p_invoice.id, write, books.onTop(customer.id, open))
  },
  async callback(scene, choose) {
    const { id: customer, name: customer_name } = customerBy(scene, choose)
    const { charges, business, jobs } = scene
    if (charges.some(({ kind }) => kind === 'callback')) return
    const [id, price] = [uuid(), priceBy(choose)]
    // The undefined entry lets a callback come without a job.
    const job = pick([undefined, ...jobs], choose)
    const known = { customer_id: customer, customer_name, job_id: job?.id ?? null }
    const row = { id, employer: business.owner, title: 'Drip', ...known, billable: true }
    return change(`callback worth ${dollars(price)}`, business.office.from('callbacks').insert(row), () =>
      charges.push({ id, customer, price, kind: 'callback' }),
    )
  },
  async 'bill callback'(scene, choose) {
    // Billed callbacks aren't filtered out, so one can be pressed again.
    const callback = pick(scene.charges, choose, ({ kind }) => kind === 'callback')
    if (!callback) return
    const { id: p_callback, customer, price } = callback
    const asked = { p_callback, p_invoice: uuid(), p_line: 'Drip', p_amount: price }
    const write = scene.business.office.rpc('bill_callback', asked)
    return press(scene, 'callback', asked.p_invoice, write, scene.books.onTop(customer, [callback]))
  },
} satisfies Record<string, Step>
