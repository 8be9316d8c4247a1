import { day } from '../../seed/world'
import { type Customer, cents, type Offer } from './customer'
import { bill, change, dollars, pick, type Step, uuid } from './step'

const owing = ({ invoices }: Customer, n: number) =>
  pick(invoices, n, ({ stands, amount, received }) => stands && received < amount - 0.005)

export const INVOICES = {
  /** Somebody types what is left for a visit, or a part of a contract, or of an estimate whose lines have the usual taxes. */
  async 'write invoice'(customer, n) {
    const { business, id: customer_id, name: customer_name, jobs } = customer
    const isUsual = ({ options }: Offer) => options.every(({ line_items }) => line_items.length === 1)
    const job = pick(
      jobs,
      n,
      ({ price, offer, kind, isPriced }) => price && (!offer || (kind === 'visit' && !isPriced && isUsual(offer))),
    )
    if (!job) return
    const { data } = await business.office.rpc('billing_of', { p_kind: 'job', p_record: job.id }).throwOnError()
    const rate = cents((data as any).left.net / (job.kind === 'project' || (job.offer && n % 2) ? 2 : 1))
    if (!rate) return
    job.isAhead = job.kind === 'project'
    const p_invoice = {
      id: uuid(),
      owner: business.owner,
      customer_id,
      customer_name,
      job_id: job.id,
      line_items: [{ desc: 'Work', rate }],
    }
    const write = business.office.rpc('make_invoice', { p_invoice })
    const told = await bill(customer, `typed for ${job.name}`, p_invoice.id, write, job.offer)
    for (const invoice of customer.invoices) if (invoice.id === p_invoice.id) invoice.typedFor = job
    return told
  },
  /** It asks for all that is left, after all. */
  async 'correct invoice'({ invoices, business }, n) {
    const invoice = pick(invoices, n, ({ typedFor, stands }) => typedFor && stands)
    if (!invoice) return
    const { office, usual } = business
    const job = { p_kind: 'job', p_record: invoice.typedFor!.id }
    const { data: told } = await office.rpc('billing_of', job).throwOnError()
    const { data: held } = await office.from('invoices').select('sub_total').eq('id', invoice.id).single()
    const left = (told as any).left?.net
    if (!left) return
    const net = cents(held!.sub_total! + left)
    const [gst_amount, tax_2_amount = 0] = usual.map((rate) => cents((net * rate) / 100))
    const line_items = [{ desc: 'Work', qty: 1, rate: net, gst: true, pst: usual.length > 1, amount: net }]
    const sums = {
      line_items,
      sub_total: net,
      gst_amount,
      tax_2_amount,
      amount: cents(net + gst_amount! + tax_2_amount),
    }
    const write = office.from('invoices').update(sums).eq('id', invoice.id)
    return change(`invoice of ${dollars(invoice.amount)} corrected`, write)
  },
  async void({ invoices, business }, n) {
    const invoice = pick(invoices, n, ({ stands }) => stands)
    if (!invoice) return
    const write = business.office.from('invoices').update({ status: 'void' }).eq('id', invoice.id)
    return change(`invoice of ${dollars(invoice.amount)} void`, write)
  },
  async restore({ invoices, business }, n) {
    const invoice = pick(invoices, n, ({ stands }) => !stands)
    if (!invoice) return
    const write = business.office.from('invoices').update({ status: 'unpaid' }).eq('id', invoice.id)
    return change(`invoice of ${dollars(invoice.amount)} stands again`, write)
  },
  async 'delete invoice'({ invoices, business }, n) {
    const invoice = pick(invoices, n)
    if (!invoice) return
    const write = business.office.from('invoices').delete().eq('id', invoice.id)
    return change(`invoice of ${dollars(invoice.amount)} deleted`, write)
  },

  async pay(customer, n) {
    const invoice = owing(customer, n)
    if (!invoice) return
    const { office } = customer.business
    const left = cents(invoice.amount - invoice.received)
    const [id, amount] = [uuid(), n % 3 ? left : Math.max(0.01, cents(left / 2))]
    await office.from('invoices').update({ status: 'unpaid' }).eq('id', invoice.id).eq('status', 'draft')
    const payment = {
      p_payment: id,
      p_amount: amount,
      p_method: 'Cheque',
      p_paid_on: day(0),
      p_before: invoice.received,
    }
    const write = office.rpc('record_invoice_payment', { p_invoice: invoice.id, ...payment })
    return change(`cheque of ${dollars(amount)}`, write, () =>
      customer.payments.push({ id, invoice: invoice.id, amount, returned: 0 }),
    )
  },
  async 'pay by card'(customer, n) {
    const invoice = owing(customer, n)
    if (!invoice) return
    const { sql } = customer.business.backend
    const [checkout, amount] = [uuid(), cents(invoice.amount - invoice.received)]
    await sql(`insert into card_checkouts (id, invoice_id, account) values ($1, $2, 'acct')`, [checkout, invoice.id])
    await sql('select wf.record_card_payment($1, $2)', [checkout, amount])
    const [begun] = await sql('select payment_id from card_checkouts where id = $1', [checkout])
    customer.payments.push({ id: begun!.payment_id, invoice: invoice.id, amount, returned: 0, checkout })
    return `card payment of ${dollars(amount)}`
  },
  async refund({ payments, business }, n) {
    const payment = pick(payments, n, ({ checkout, returned }) => checkout && !returned)
    if (!payment) return
    const returned = n % 2 ? payment.amount : cents(payment.amount / 2)
    await business.backend.sql('select wf.return_card_payment($1, $2, 0)', [payment.checkout, returned])
    payment.returned = returned
    return `${dollars(returned)} back to the card`
  },
  async 'remove payment'({ payments, business }, n) {
    const payment = pick(payments, n)
    if (!payment) return
    const write = business.office.rpc('remove_invoice_payment', { p_payment: payment.id })
    return change(`payment of ${dollars(payment.amount)} taken out`, write, () =>
      payments.splice(payments.indexOf(payment), 1),
    )
  },
} satisfies Record<string, Step>
