/*
 * Random steps on invoices: they are typed, corrected, voided, restored, deleted and paid, and
 * payments are returned or removed. Steps that alter an invoice ask the books beforehand whether
 * the change may go through, and pass along the callback that makes the same change in the scene.
 * Payments live in `scene.payments`, tied to their invoice by id, and those by card also carry the
 * checkout that a refund needs.
 */
import { money2 } from '../../../src/core/money'
import { draftOf } from '../../../src/sales/invoices/builder/draft'
import { rowOf, soldLines } from '../../../src/sales/invoices/builder/row'
import { totalsOf } from '../../../src/sales/tax'
import { day } from '../../seed/world'
import { type Paper, papers, type Scene } from './scene'
import { attempt, type Choose, change, dollars, pick, press, priceBy, type Step, uuid } from './step'

/**
 * Half a cent of tolerance keeps rounding dust from counting as a debt: with 99.996 received on
 * 100 nothing is owing, with 99.99 a cent is.
 */
const owing = (scene: Scene, choose: Choose) =>
  pick(papers(scene), choose, ({ isVoid, total, received }) => !isVoid && received < total - 0.005)

const said = ({ total }: Paper) => `invoice over ${dollars(total)}`

export const INVOICES = {
  async 'write invoice'(scene, choose) {
    const { business, jobs, books, customers } = scene
    const job = pick(jobs, choose)
    if (!job) return
    const rate = priceBy(choose)
    const who = { customer_id: job.customer, customer_name: customers.find(({ id }) => id === job.customer)!.name }
    const p_invoice = {
      id: uuid(),
      owner: business.owner,
      ...who,
      job_id: job.id,
      line_items: [{ desc: 'Work', rate }],
    }
    const write = business.office.rpc('make_invoice', { p_invoice })
    // On a project the price is expected on top, for the customer alone. For any other job the
    // books get the job itself, along with the rate.
    const expected = job.isProject ? books.onTop(job.customer, [{ price: rate }]) : books.byHand(job, rate)
    return press(scene, `typed for ${job.name}`, p_invoice.id, write, expected)
  },
  /** As the form saves it: its own lines lowered, another one added, a discount or an adjustment. */
  async 'correct invoice'(scene, choose) {
    const { office, province, rates, isDoubled } = scene.business
    const invoice = pick(papers(scene), choose, ({ isVoid, received }) => !isVoid && !received)
    if (!invoice) return
    // The draft is built from the stored row, as the form would do it, because the scene doesn't
    // hold all its columns.
    const { data: held } = await office.from('invoices').select('*').eq('id', invoice.id).single().throwOnError()
    const draft = draftOf(held as any, rates)
    // Lines that bill something but have a blank or zero rate; `Number('')` is 0 as well.
    const unpriced = draft.items.filter(({ bills, rate }) => bills && !Number(rate))
    // The fifth change is offered only if an unpriced line exists, which is what makes
    // `unpriced[0]!` hold below. Within this step the name hides the imported `change`.
    const change = choose(unpriced.length ? 5 : 4)
    const kept = change === 0 ? 0.8 : 1
    // Rates in a draft are strings, so each is converted and written back: '500' becomes '400'.
    // For the other changes the loop runs over an empty list.
    for (const line of change === 0 ? draft.items : []) line.rate = String(money2(Number(line.rate) * kept))
    if (change === 1)
      draft.items.push({ desc: 'Extra', description: '', qty: '1', rate: '500', gst: true, pst: isDoubled })
    if (change === 2) Object.assign(draft, { discPct: '10', discType: 'pct' })
    // A blank adjustment counts as 0 and becomes '-5'.
    if (change === 3) draft.adjust = String(Number(draft.adjust) - 5)
    if (change === 4) unpriced[0]!.rate = '500'
    const lines = soldLines(draft.items)
    // The totals are worked out from the changed draft, so this has to come after all the edits
    // above.
    const totals = totalsOf(lines, {
      discount: Number(draft.discPct),
      discountType: draft.discType === 'amt' ? 'amt' : 'pct',
      rates: { gst: Number(draft.gstRate), pst: Number(draft.pstRate) },
      shipping: Number(draft.shipping),
      adjustment: Number(draft.adjust),
    })
    // The number and the customer's name are taken out, so the update leaves those columns as they
    // are.
    const { number, customer_name, ...row } = rowOf(draft, totals, { province, country: 'Canada' })
    // A small invoice can fall below zero through the adjustment; the step then ends before
    // anything is written.
    if (row.amount < 0) return
    const how = [
      'own lines lowered',
      'a line over 500 added',
      'a discount of 10 %',
      'an adjustment of -5',
      'priced at 500',
    ][change]
    const write = office
      .from('invoices')
      .update(row as any)
      .eq('id', invoice.id)
    // A discount or an adjustment concerns that invoice alone.
    const may = change === 2 || change === 3 || scene.books.mayFree(invoice, kept)
    // The books receive the new sums from the row just built. `kept` is 0.8 only when the lines
    // were lowered, and `priced` is set only when an unpriced line got its 500.
    return attempt(`${said(invoice)} corrected: ${how}`, may, write, () =>
      scene.books.correct(invoice, {
        kept,
        priced: change === 4 ? 500 : undefined,
        net: row.amount - row.tax_total,
        total: row.amount,
      }),
    )
  },
  async void(scene, choose) {
    const invoice = pick(papers(scene), choose, ({ isVoid }) => !isVoid)
    if (!invoice) return
    const write = scene.business.office.from('invoices').update({ status: 'void' }).eq('id', invoice.id)
    // `mayFree` is evaluated before `attempt` starts, so it judges the scene as it was before the
    // change; `free` belongs to the callback.
    return attempt(`${said(invoice)} void`, scene.books.mayFree(invoice), write, () => scene.books.free(invoice))
  },
  async restore(scene, choose) {
    const invoice = pick(papers(scene), choose, ({ isVoid }) => isVoid)
    if (!invoice) return
    const write = scene.business.office.from('invoices').update({ status: 'unpaid' }).eq('id', invoice.id)
    // The opposite of voiding, with a check of its own, also made on the scene before the change.
    return attempt(`${said(invoice)} stands again`, scene.books.mayRestore(invoice), write, () =>
      scene.books.restore(invoice),
    )
  },
  async 'delete invoice'(scene, choose) {
    const invoice = pick(papers(scene), choose)
    if (!invoice) return
    const write = scene.business.office.from('invoices').delete().eq('id', invoice.id)
    // A void invoice was already freed when it was voided, so the books need not be asked again.
    const may = invoice.isVoid || scene.books.mayFree(invoice)
    return attempt(`${said(invoice)} deleted`, may, write, () => {
      scene.books.drop(invoice)
      // This puts a new array in place of the old one, so a reference to `scene.payments` must not
      // be kept from one step to the next.
      scene.payments = scene.payments.filter((one) => one.invoice !== invoice.id)
    })
  },

  async pay(scene, choose) {
    const invoice = owing(scene, choose)
    if (!invoice) return
    const { office } = scene.business
    const left = money2(invoice.total - invoice.received)
    // Either all that is left or half of it, and at least a cent, since half of 0.01 could round
    // to nothing.
    const [id, amount] = [uuid(), choose(2) ? Math.max(0.01, money2(left / 2)) : left]
    // A draft is made unpaid before the cheque is recorded. The second condition leaves invoices
    // of any other status alone.
    await office.from('invoices').update({ status: 'unpaid' }).eq('id', invoice.id).eq('status', 'draft')
    // `p_before` tells the database what the scene believes was received so far.
    const payment = {
      p_payment: id,
      p_amount: amount,
      p_method: 'Cheque',
      p_paid_on: day(0),
      p_before: invoice.received,
    }
    const write = office.rpc('record_invoice_payment', { p_invoice: invoice.id, ...payment })
    return change(`cheque of ${dollars(amount)}`, write, () =>
      scene.payments.push({ id, invoice: invoice.id, amount, returned: 0 }),
    )
  },
  async 'pay by card'(scene, choose) {
    const invoice = owing(scene, choose)
    if (!invoice) return
    const { sql } = scene.business.backend
    const [checkout, amount] = [uuid(), money2(invoice.total - invoice.received)]
    // The checkout has to exist first, because the payment is recorded against its id. The
    // payment's own id comes from the database, so it is read back afterwards.
    await sql(`insert into card_checkouts (id, invoice_id, account) values ($1, $2, 'acct')`, [checkout, invoice.id])
    await sql('select wf.record_card_payment($1, $2)', [checkout, amount])
    const [begun] = await sql('select payment_id from card_checkouts where id = $1', [checkout])
    scene.payments.push({ id: begun!.payment_id, invoice: invoice.id, amount, returned: 0, checkout })
    return `card payment of ${dollars(amount)}`
  },
  async refund({ payments, business }, choose) {
    // A payment that was returned even in part isn't picked again, so there is at most one refund
    // for each.
    const payment = pick(payments, choose, ({ checkout, returned }) => checkout && !returned)
    if (!payment) return
    // All of it or half: 80 gives back 80 or 40.
    const returned = choose(2) ? payment.amount : money2(payment.amount / 2)
    await business.backend.sql('select wf.return_card_payment($1, $2, 0)', [payment.checkout, returned])
    payment.returned = returned
    return `${dollars(returned)} back to the card`
  },
  async 'remove payment'({ payments, business }, choose) {
    const payment = pick(payments, choose)
    if (!payment) return
    const write = business.office.rpc('remove_invoice_payment', { p_payment: payment.id })
    // Found by identity in the same array it was picked from, so exactly this payment goes,
    // whether cheque or card.
    return change(`payment of ${dollars(payment.amount)} taken out`, write, () =>
      payments.splice(payments.indexOf(payment), 1),
    )
  },
} satisfies Record<string, Step>
