/*
 * Checks the shared invoice and receipt by the words a customer reads. The markup is reduced to
 * plain text with single spaces, so an expected string that spans several rows also proves their
 * order and that nothing stands between them. The invoice cases start from one unpaid invoice of
 * $200.00 and change only the fields in question.
 */
import { expect, test } from 'vitest'
import { invoiceView, receiptView, type SharedInvoice, type SharedReceipt } from './document'

/** What somebody reads on it, in order. */
const textOf = (markup: { text: string }) =>
  markup.text
    .replace(/<[^>]+>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
/**
 * Left out, `received` arrives as undefined, so invoiceView falls back to whether the invoice is
 * settled.
 */
const invoice = (fields: SharedInvoice, returned?: boolean, received?: boolean) =>
  textOf(invoiceView({ number: '7', status: 'unpaid', amount: 200, sub_total: 200, ...fields }, {}, returned, received))

// Some cases look wrong but are meant. With 199.996 paid, 0.004 is left and the invoice is PAID. A
// status of paid wins over the sum, though $150.00 still stands as balance. In "every row" the
// rows come to 205.10 and the total still reads $200.00, because the stored amount is printed and
// nothing is added up.
test.each<[what: string, fields: SharedInvoice, shown: string[], missing: string[]]>([
  ['nothing paid', {}, ['DUE $200.00', 'Pay $200.00 now'], ['Paid', 'Balance due', 'Notes:']],
  ['no cards taken', { takes_cards: false, pay_instructions: 'Cheque' }, ['DUE $200.00', 'Cheque'], ['now']],
  ['a page of its own to pay on', { takes_cards: false, pay_url: 'https://pay.example/7' }, ['Pay $200.00 now'], []],
  ['half paid', { amount_paid: 100 }, ['DUE $100.00', 'Pay $100.00 now', 'Paid -$100.00 Balance due $100.00'], []],
  ['instructions for its payment', { pay_instructions: 'e-Transfer to us' }, ['How to pay: e-Transfer to us'], []],
  ['half a cent left', { amount_paid: 199.996, pay_instructions: 'Cash' }, ['PAID'], ['now', 'How to pay']],
  ['paid beyond its total', { amount_paid: 205 }, ['PAID', 'Balance due $-5.00'], ['now']],
  [
    'nothing asked for any more',
    { status: 'void', pay_instructions: 'Cash', pay_url: 'https://pay.example/7' },
    ['CANCELLED'],
    ['DUE', 'PAID', 'now', 'How to pay'],
  ],
  ['called paid', { status: 'paid', amount_paid: 50 }, ['PAID', 'Balance due $150.00'], ['DUE', 'now']],
  [
    'every row',
    { discount_amount: 20, gst_amount: 9, tax_2_amount: 12.6, tax_2_name: 'PST (7%)', shipping: 5, adjustment: -1.5 },
    ['Discount -$20.00 GST $9.00 PST (7%) $12.60 Shipping $5.00 Adjustment $-1.50 Total $200.00'],
    [],
  ],
  ['a surcharge', { discount_amount: -10 }, ['Discount $10.00'], []],
  [
    'a credit in it',
    { amount: 188, sub_total: 200, gst_amount: -5, tax_2_amount: -7 },
    ['Sub total $200.00 GST $-5.00 PST $-7.00 Total $188.00'],
    ['Adjustment'],
  ],
  [
    'lines of every kind',
    { line_items: [{ item: 'Paint', desc: 'Two coats', qty: 1.5 }] },
    ['Paint Two coats 1.5 $0.00'],
    [],
  ],
])('an invoice with %s', (_what, fields, shown, missing) => {
  const text = invoice(fields)
  for (const part of shown) expect(text).toContain(part)
  // Capitals matter here: "DUE" belongs to the pill, "Due" to the date and "Balance due" to the
  // totals, so one may be missing while another is shown.
  for (const part of missing) expect(text).not.toContain(part)
})

test('"received" is said only of money that stands on the invoice', () => {
  expect(invoice({ amount_paid: 200 }, true)).toMatch(/^✓ Payment received — thank you!/)
  // Half of the $200.00 is paid, so the invoice is not settled, and coming back from the payment
  // page alone proves nothing.
  expect(invoice({ amount_paid: 100 }, true)).toMatch(/^Your payment is being confirmed\./)
  // The office has added something since.
  expect(invoice({ amount_paid: 100 }, true, true)).toMatch(/^✓ Payment received — thank you!.* DUE \$100.00/)
  expect(invoice({ amount_paid: 200 })).not.toContain('Payment received')
})

test('a receipt names its taxes only when there are any', () => {
  const receipt = (fields: SharedReceipt) => textOf(receiptView({ number: 'R-1', amount: 105, ...fields }, {}))
  // The subtotal and the tax already make 105, so no row for discounts stands between. A missing
  // rate is shown as 0%.
  expect(receipt({ sub_total: 100, gst_amount: 5 })).toContain(
    'Subtotal $100.00 GST (0%) $5.00 Amount received $105.00',
  )
  // The rows must lead to the amount: 110 + 5 is 115, and 105 was received, so -10 is shown as
  // discounts and charges.
  expect(receipt({ sub_total: 110, gst_amount: 5, tax_2_amount: null })).toContain(
    'GST (0%) $5.00 Discounts and charges $-10.00 Amount received $105.00',
  )
  // All of the 105 is still there, so nothing was taken back; below, with 0 kept, the whole 105
  // was.
  expect(receipt({ kept: 105 })).toContain('✓ Payment received — thank you')
  // The cheque bounced.
  expect(receipt({ kept: 0 })).toMatch(/\$105\.00 taken back(?!.*thank you)/)
  // Without a tax the subtotal would only repeat the amount received, so its row is left out.
  const plain = receipt({ sub_total: 105, method: 'Cash' })
  expect(plain).toContain('#R-1 Amount received $105.00 Payment method Cash')
})
