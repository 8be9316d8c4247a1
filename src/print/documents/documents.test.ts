/*
 * Checks what invoices and estimates say by rendering them in a browser page and reading the text
 * back. Most tests open a desk, which knows the sender's settings, and pass it records that hold
 * just the fields in question. The others cover the translation of a paper into the office's
 * language and the window in which it is printed. One backend serves all tests, and each opens a
 * page of its own.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'
import type {} from '../index'
import type { Estimate } from './estimate'
import type { Invoice } from './invoice'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  // Vitest runs a function that beforeAll returns once the tests are over.
  return () => backend.close()
})

/** A page that shows documents, and what somebody reads on one. */
async function desk(): Promise<{
  page: Page
  read: (kind: 'invoiceHTML' | 'estimateHTML', record: object) => Promise<string>
}> {
  const page = await workbench(backend, { markup: '<main></main>' })
  await page.evaluate(async (owner) => {
    await load('/src/print/index.ts')
    // The name holds markup on purpose. Only if it is escaped do its tags come back as readable
    // text.
    const sender = {
      business_name: 'Bow & <b>Elbow</b>',
      city: 'Calgary',
      postal_code: 'T2G',
      pay_instructions: 'Cash',
      accent_color: '#123456',
      brand_color: '#654321',
    }
    // The settings are filed under the owner, and read() puts that same owner into the records, so
    // the two find each other.
    window.__clientSettings = { [owner]: sender }
  }, firm)
  const read = (kind: 'invoiceHTML' | 'estimateHTML', record: object) =>
    page.evaluate(
      ([name, fields]) => {
        const main = document.querySelector('main')!
        main.innerHTML = window.WF[name]!(fields)
        // Tags vanish and runs of white space shrink to one space, so neighbouring cells can
        // touch: a label and its amount read as 'Paid-$5.00'.
        return main.textContent!.replace(/\s+/g, ' ')
      },
      [kind, { owner: firm, ...record }] as const,
    )
  return { page, read }
}

const LINK = 'https://pay.test/bow'
/**
 * Each row names a case, the invoice, the texts it must show and those it must not. The balance
 * decides about paying, not the status: 100 − 105 leaves -5 and no link, while a 'paid' invoice
 * with 40 of 100 keeps it. Tax that the two named ones don't explain gets its own line: 8.5 − (−1
 * + 7) = 2.5, but a rest of 0.005 gets none. A negative discount is a surcharge, so -10 prints as
 * $10.00.
 */
const INVOICES: [what: string, invoice: Invoice, shown: string[], missing: string[]][] = [
  [
    'sent',
    { status: 'unpaid', due_on: '2020-01-31' },
    ['overdue', 'Due Jan 31, 2020', 'Bill to—', 'No line items'],
    ['Paid', 'Notes:'],
  ],
  ['its sender', {}, ['Bow & <b>Elbow</b>Calgary, T2G'], []],
  [
    'paid beyond its total',
    { amount: 100, amount_paid: 105, pay_url: LINK },
    ['Paid-$105.00', 'Balance due$-5.00'],
    ['Pay this', 'How to pay'],
  ],
  [
    'called paid, with a rest',
    { status: 'paid', amount: 100, amount_paid: 40, pay_url: LINK },
    ['Pay this invoice', 'How to pay: Cash'],
    [],
  ],
  ['a link that is none', { amount: 100, pay_url: 'javascript:alert(1)' }, [], ['Pay this']],
  [
    'part payment',
    { amount_paid: 5, payment_method: 'Cash', paid_on: '2026-02-03' },
    ['Paid (Cash · Feb 3, 2026)-$5.00'],
    [],
  ],
  ['payment without a method', { amount_paid: 5, paid_on: '2026-02-03' }, ['Paid-$5.00'], []],
  [
    'taxes',
    {
      gst_amount: -1,
      gst_pct: 5,
      tax_2_amount: 7,
      tax_2_name: 'PST (7%)',
      tax_total: 8.5,
      discount_amount: 12.5,
      adjustment: -3,
    },
    ['Discount-$12.50 GST (5%)$-1.00 PST (7%)$7.00 Tax$2.50', 'Adjustment$-3.00'],
    ['Shipping'],
  ],
  [
    'hardly any tax',
    { tax_2_amount: 0.005, tax_total: 0.01, discount_amount: 2, discount_pct: 2 },
    ['Discount (2%)'],
    ['Tax 2', 'Tax$'],
  ],
  ['a surcharge', { discount_amount: -10, discount_pct: -10 }, ['Discount (-10%)$10.00'], []],
  [
    'a credit',
    { gst_amount: -5, tax_2_amount: -7, tax_total: -12, amount: -112 },
    ['Tax 2 (0%)$-7.00 Total$-112.00'],
    [],
  ],
  [
    'lines of every writer',
    {
      line_items: [
        { item: 'Paint', desc: 'Two coats', qty: 1.5, rate: 10, gst: true, pst: true, amount: 15 },
        { item: 'Sand', desc: ' Sand ', gst: false },
        { desc: 'Old', tax: 9.975 },
      ],
    },
    ['PaintTwo coats 1.5$10.00GST+PST$15.00', 'Sand $0.00—', 'Old $0.009.975%'],
    [],
  ],
  [
    'lines ticked for a tax that is not charged',
    { gst_pct: 13, tax_2_pct: 0, line_items: [{ item: 'Panel', qty: 1, rate: 10, gst: true, pst: true, amount: 10 }] },
    ['$10.00HST$10.00'],
    [],
  ],
]

test('an invoice shows what there is of it', async () => {
  const { read } = await desk()
  for (const [what, invoice, shown, missing] of INVOICES) {
    const text = await read('invoiceHTML', invoice)
    // The case is passed as the message, so a failure tells which row it was.
    for (const part of shown) expect(text, what).toContain(part)
    for (const part of missing) expect(text, what).not.toContain(part)
  }
})

test('an office that speaks another language prints its own words in it, and leaves those that people typed', async () => {
  const page = await workbench(backend, { markup: '<main></main>', locale: 'de-DE' })
  await page.evaluate(async () => {
    await load('/src/print/index.ts')
    await load('/src/shell/i18n/index.ts')
    await load('/src/shell/i18n/office-phrases.ts')
  })
  // One phrase stands in for everything that people type, so its occurrences can be counted before
  // and after.
  const typed = 'Service call'
  const line_items = [{ item: typed, desc: 'Notes', gst: true, pst: true }]
  const paper = {
    owner: firm,
    number: 'INV-7',
    subject: typed,
    category_line: typed,
    customer_name: typed,
    customer_address: typed,
    customer_notes: typed,
    terms_conditions: typed,
    line_items,
  }
  // The small amounts are there to bring out the optional lines, so that more of the paper's own
  // words get tested.
  const invoice: Invoice = {
    ...paper,
    status: 'unpaid',
    issued_on: '2026-02-01',
    due_on: '2026-03-01',
    order_number: typed,
    salesperson: typed,
    terms: 'Due on receipt',
    attachments: [{ name: typed }],
    discount_amount: 1,
    tax_2_amount: 1,
    tax_total: 2,
    shipping: 1,
    adjustment: 1,
    amount_paid: 1,
    payment_method: 'Cash',
  }
  // The second option has no label, so the paper must name it in words of its own, which need
  // translating too.
  const estimate: Estimate = {
    ...paper,
    valid_until: '2026-03-01',
    chosen_option: 0,
    deposit_pct: 20,
    options: [{ label: typed, line_items, amount: 10 }, { amount: 10 }],
    status: 'accepted',
    response: 'accepted',
    response_name: typed,
    response_amount: 10,
    responded_at: '2026-02-03T17:00:00Z',
  }
  for (const [kind, record] of [
    ['invoiceHTML', invoice],
    ['estimateHTML', estimate],
  ] as const) {
    const english = await page.evaluate(
      ([name, fields]) => {
        // The markup is kept as it was rendered, before the page gets a chance to translate what
        // is put into it.
        const text: string = (window.WF as any)[name](fields)
        document.querySelector('main')!.innerHTML = text
        return text
      },
      [kind, record] as const,
    )
    /** What the paper still says as it was written: its own words, and how often those that somebody typed. */
    const unchanged = () =>
      page.evaluate(
        ([before, theirs]) => {
          const main = document.querySelector('main')!
          // Collects the texts that ought to be translated. Two small letters in a row rule out
          // amounts and short forms such as GST, and whatever lies within data-no-tr is left out.
          const own = (root: Element) => {
            const texts = document.createNodeIterator(root, NodeFilter.SHOW_TEXT)
            const found: string[] = []
            for (let text = texts.nextNode(); text; text = texts.nextNode()) {
              if (/[a-z]{2}/.test(text.nodeValue!) && !text.parentElement!.closest('[data-no-tr]'))
                found.push(text.nodeValue!.trim())
            }
            return found
          }
          // Parsed into a document of its own, the English text stays out of reach of the
          // translation.
          const known = own(new DOMParser().parseFromString(before!, 'text/html').body)
          // The first figure lists the paper's own words that still read as before. The second
          // compares how often the typed phrase occurs: split() gives one part more than there are
          // matches, on both sides, so the difference is 0 when none was lost or added.
          return {
            own: own(main).filter((text) => known.includes(text)),
            typed: main.textContent!.split(theirs!).length - before!.split(theirs!).length,
          }
        },
        [english, typed],
      )
    // The translation comes some time after the paper is put in place, so the result is polled.
    await expect.poll(unchanged).toEqual({ own: [], typed: 0 })
  }
})

test('an estimate shows its options, and the one that was chosen', async () => {
  const { page, read } = await desk()
  // The parts add up to the total: 10 + 0.5 + 0.7 = 11.2.
  const option = { line_items: [], sub_total: 10, gst_amount: 0.5, tax_2_amount: 0.7, amount: 11.2 }
  const offer: Estimate = { number: '7', options: [{ ...option, label: 'Good' }, option] }
  // Index 0 is a real choice and must not be taken for none, which is null below. The second
  // option has no label and is called Option B after its place.
  expect(await read('estimateHTML', { ...offer, chosen_option: 0 })).toMatch(
    /GoodChosen ✓.*Option B.*Sub total \$10.00 · GST \$0.50 · PST \$0.70 · Total \$11.20/,
  )
  expect(await page.locator('.chosen').count()).toBe(1)
  expect(await read('estimateHTML', { ...offer, chosen_option: null })).not.toContain('Chosen')
  // The mark is gone once the estimate is invoiced, although the choice is still on record.
  expect(await read('estimateHTML', { ...offer, chosen_option: 0, status: 'invoiced' })).not.toContain('Chosen')
  // Sub total and total are both 10, so the tax of 3 isn't part of the total and stays off the
  // line.
  const plain = await read('estimateHTML', { options: [], sub_total: 10, tax_2_amount: 3, amount: 10 })
  expect(plain).toContain('Quote')
  expect(plain).toContain('Sub total $10.00 · Total $10.00')
})

test('an estimate tells what its customer answered, and shows their signature only under what they signed', async () => {
  const { page, read } = await desk()
  // The answer that is on file in all three cases; what differs is added below.
  const signed = {
    responded_at: '2026-02-03T17:00:00Z',
    response_name: 'Ann',
    response_signature: 'data:image/png;base64,AAAA',
    response_amount: 10,
  }
  // An open response with a signature still on file means that an earlier version was signed, so
  // the signature isn't shown under the present one. Without an amount the sentence ends at the
  // date.
  const answers: [given: object, said: string, signatures: number][] = [
    [{ status: 'accepted', response: 'accepted' }, 'Accepted by Ann on Feb 3, 2026: $10.00', 1],
    // The office went on all the same.
    [{ status: 'invoiced', response: 'declined', response_amount: null }, 'Declined by Ann on Feb 3, 2026', 1],
    [{ status: 'sent', response: null }, 'An earlier version was accepted by Ann on Feb 3, 2026: $10.00', 0],
  ]
  for (const [given, said, signatures] of answers) {
    // The case is spread last, so its null replaces the amount from the shared answer.
    expect(await read('estimateHTML', { number: '7', amount: 10, ...signed, ...given })).toContain(said)
    expect(await page.getByAltText('Signature').count()).toBe(signatures)
  }
})

test('a document is printed as it stands, in the business’s colour and without its buttons', async () => {
  const { page, read } = await desk()
  // The script also runs in windows that open later. It puts a mark in place of the print dialog,
  // and waiting for that mark proves that printing was called.
  await page.context().addInitScript(() => {
    window.print = () => document.body.classList.add('printed')
  })
  await read('invoiceHTML', { number: 'INV-7', amount: 10, pay_url: LINK })
  // The wait for the window begins before the click, or a quick popup could be missed.
  const [paper] = await Promise.all([page.waitForEvent('popup'), page.getByText('Print / Save PDF').click()])
  await paper.locator('.printed').waitFor()
  expect(await paper.title()).toBe('Invoice')
  const text = await paper.locator('body').innerText()
  expect(text).toContain('INV-7')
  // innerText leaves out what the styles hide, so buttons that are merely hidden pass as well.
  expect(text).not.toMatch(/Print|Pay this/)
  const rule = () => paper.locator('header').evaluate((head) => getComputedStyle(head).borderBlockEndColor)
  // #123456 in decimal: 12 is 18, 34 is 52 and 56 is 86. The accent colour is therefore used and
  // not the brand colour, which would give 101, 67, 33.
  expect(await rule()).toBe('rgb(18, 52, 86)')
})
