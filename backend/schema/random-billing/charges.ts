import { day } from '../../seed/world'
import { bill, change, dollars, pick, priceAt, type Step, uuid } from './step'

/** What comes on top of everything agreed: material that was bought for a customer, and callbacks that no warranty covers. */
export const CHARGES = {
  async material({ charges, business }, n) {
    const [id, price] = [uuid(), priceAt(n)]
    const row = { id, client_id: business.owner, amount: price, spent_on: day(0), billable: true, approved: true }
    const write = business.office.from('expenses').insert(row)
    return change(`material for ${dollars(price)}`, write, () => charges.push({ id, price, kind: 'material' }))
  },
  async 'bill material'(customer) {
    const { business, id: customer_id, name: customer_name, charges } = customer
    const { owner, office, rates, usual } = business
    const ids = charges.filter(({ kind }) => kind === 'material').map(({ id }) => id)
    const { data: open } = await office.from('expenses').select('id, amount').in('id', ids).eq('billed', false)
    if (!open!.length) return
    const taxes = { gst: true, pst: usual.length > 1 }
    const line_items = open!.map(({ amount }) => ({ desc: 'Material', qty: 1, rate: amount, ...taxes, amount }))
    const sums = { line_items, gst_pct: rates.gst, tax_2_pct: taxes.pst ? rates.pst : 0 }
    const p_invoice = { id: uuid(), owner, customer_name, customer_id, ...sums }
    const write = office.rpc('bill_work', { p_invoice, p_time: [], p_expenses: open! })
    return bill(customer, `${open!.length} × material`, p_invoice.id, write)
  },
  async callback({ id: customer_id, name: customer_name, charges, business }, n) {
    const [id, price] = [uuid(), priceAt(n)]
    const row = { id, employer: business.owner, title: 'Drip', customer_id, customer_name, billable: true }
    const write = business.office.from('callbacks').insert(row)
    return change(`callback worth ${dollars(price)}`, write, () => charges.push({ id, price, kind: 'callback' }))
  },
  async 'bill callback'(customer, n) {
    const callback = pick(customer.charges, n, ({ kind }) => kind === 'callback')
    if (!callback) return
    const asked = { p_callback: callback.id, p_invoice: uuid(), p_line: 'Drip', p_amount: callback.price }
    return bill(customer, 'callback', asked.p_invoice, customer.business.office.rpc('bill_callback', asked))
  },
} satisfies Record<string, Step>
