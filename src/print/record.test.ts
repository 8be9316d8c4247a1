/*
 * Checks the printed papers from end to end: a test backend holds the data, a browser page signed
 * in under some role calls the print functions, and the text of the window that opens is compared
 * with a pattern. The tests share one backend, and rows they add stay there for the tests after
 * them, so the order can matter. Most expectations rest on small figures that can be added up by
 * hand. Others cover language, the audit trail, blocked windows, a lost connection and who may see
 * a delivery's proof.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { firm, idOf, otherFirm } from '../../backend/seed/world'
import { startBackend, type TestBackend } from '../../tests/backend'
import type { OpenOptions } from '../../tests/browser'
import { workbench } from '../../tests/workbench'
import type {} from './index'
import type { Letterhead } from './letterhead'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  // The second business gets a logo, a brand name and only part of an address. The update clears
  // the remaining columns, so that an existing row can't add to the header expected below.
  await backend.sql(
    `insert into client_settings (client_id, brand_name, brand_logo_url, brand_logo_align, city, postal_code)
     values ($1, 'Ridge & Co', 'data:image/png,', 'right', 'Canmore', 'T1W')
     on conflict (client_id) do update set business_name = null, brand_name = excluded.brand_name, brand_logo_url = excluded.brand_logo_url,
       brand_logo_align = excluded.brand_logo_align, address = null, city = excluded.city, province = null,
       postal_code = excluded.postal_code, country = null, contact_phone = null, contact_email = null, gst_number = null`,
    [otherFirm],
  )
  // Vitest runs a function returned from beforeAll as the teardown, after the last test of the
  // file.
  return () => backend.close()
})

async function printer(options: OpenOptions) {
  const page = await workbench(backend, options)
  // The module is loaded for its effect on the page. void drops its exports, which needn't travel
  // back from the browser.
  await page.evaluate(async () => void (await load('/src/print/index.ts')))
  return page
}

/** What a paper says, as its reader sees it. */
async function printed(page: Page, member: string, ...given: unknown[]): Promise<string> {
  // Waiting for the window has to begin before the call that opens it, or the event could pass
  // unnoticed.
  const [paper] = await Promise.all([
    page.waitForEvent('popup'),
    page.evaluate(([name, details]) => (window.WF as any)[name](...details), [member, given] as const),
  ])
  // Runs of whitespace shrink to one space, so a pattern can go across cells and lines. innerText
  // follows the styles, which is why some table heads are expected in capitals.
  return (await paper.locator('body').innerText()).replace(/\s+/g, ' ')
}

test('each document carries the header of its own business', async () => {
  const page = await printer({ as: 'boss' })
  // Three cases in one go: full settings, partial settings, and an id that has no business details
  // to show.
  const [one, other, nobody] = await page.evaluate(
    async (businesses) => {
      const { letterhead } = await load('/src/print/letterhead.ts')
      const heads: Letterhead[] = await Promise.all(businesses.map(letterhead))
      // Only plain strings come back from the page. Span tags are cut out, so the patterns needn't
      // know about them.
      return heads.map(({ name, header }) => ({ name, header: header.text.replace(/<.?span.*?>/g, '') as string }))
    },
    [firm, otherFirm, idOf('nobody')],
  )
  // The ampersand must arrive escaped, as the header is markup.
  expect(one!.header).toMatch(
    /^<h1 data-no-tr>Bow &amp; Elbow Plumbing and Heating<\/h1>.*Water where you want it, .*4412 Manchester Road SE<br>Calgary, Alberta, T2G 4B7<br>Canada/,
  )
  // The name is plain text and keeps its bare ampersand, while the header escapes it. Missing
  // address parts leave no stray commas or breaks: the city and postal code alone give 'Canmore,
  // T1W'.
  expect(other).toEqual({
    name: 'Ridge & Co',
    header: expect.stringMatching(
      /^<img .*margin-left:auto">.*<div class="bizname" data-no-tr>Ridge &amp; Co<\/div><div class="bizaddr">Canmore, T1W<\/div>$/,
    ),
  })
  // Without settings the default name stands alone, with no empty address block below it.
  expect(nobody).toEqual({ name: 'Wrenfold', header: '<h1 data-no-tr>Wrenfold</h1>' })
})

test('crew members print under the name of their employer', async () => {
  const page = await printer({ as: 'crew' })
  expect(await page.evaluate((business) => window.WF._bizName!(business), firm)).toBe(
    'Bow & Elbow Plumbing and Heating',
  )
})

test('a record is printed in a window of its own, and its trail says so', async () => {
  // The picture in the printed body doesn't exist, so a 404 is part of this test.
  const page = await printer({ as: 'owner', expectedErrors: /404/ })
  // Set on the context, the script also runs in the window that opens later. It replaces the print
  // dialog, which a test can't see, with a class it can wait for.
  await page.context().addInitScript(() => {
    window.print = () => document.body.classList.add('printed')
  })
  const print = (title: string) =>
    page.evaluate(
      ([name]) => {
        // Stands in for the wording of an industry and has to be in place before the print call,
        // which reads it.
        Object.assign(window.WF, { _termText: (text: string) => text.replace('Job', 'Property') })
        window.WF._printDoc!(name!, '<img src="/missing.png"><h2>Hours</h2>', { module: 'job', id: 'job-7' })
      },
      [title],
    )
  const [paper] = await Promise.all([page.waitForEvent('popup'), print('Job <b>7</b>')])
  // 'Job <b>7</b>' is first reworded to 'Property <b>7</b>', then loses its angle brackets for the
  // window's title.
  expect(await paper.title()).toBe('Property b7/b')
  // A picture that fails to load must be hidden, not leave a broken frame on the paper.
  await paper.locator('img').waitFor({ state: 'hidden' })
  await paper.getByRole('button', { name: 'Print' }).click()
  await paper.locator('.printed').waitFor()

  // A window.open that returns null is how a blocked pop-up looks to the page.
  await page.evaluate(() => void (window.open = () => null))
  await print('')
  await page.getByText('Allow pop-ups to print this document.').waitFor()
  const trail = () =>
    backend.sql(`select action, target_label from admin_audit where target_id = 'job-7' order by created_at`)
  // Polled because printing doesn't wait for the audit entry. The blocked attempt is in the trail
  // too, as it is logged before the window is opened. The label keeps the brackets that the title
  // lost, and an empty title is stored as null.
  await expect.poll(trail).toEqual([
    { action: 'printed', target_label: 'Property <b>7</b>' },
    { action: 'printed', target_label: null },
  ])
})

test('the office reads its papers in its own language, others get theirs in it only if the business is set up so', async () => {
  const page = await printer({ as: 'owner', locale: 'fr-CA' })
  // The phrases are loaded beforehand, so that the translations are there when the first paper is
  // written.
  await page.evaluate(async () => {
    await load('/src/shell/i18n/letter.ts')
    await load('/src/shell/i18n/office-phrases.ts')
  })
  // Vendor and category hold the same word on purpose: the vendor is a name and stays, the
  // category is the application's word and becomes 'Matériaux'.
  const expense = { client_id: firm, vendor: 'Materials', category: 'Materials', amount: 60, spent_on: '2026-02-03' }
  expect(await printed(page, '_printExpenseDoc', expense)).toMatch(/Fournisseur Materials Catégorie Matériaux Montant/)
  // The customer is called 'Open', a word that could pass for a state; as a name it must survive
  // translation.
  const receipt = () => printed(page, '_printSalesReceiptDoc', { owner: firm, amount: 9, customer_name: 'Open' })
  // The office works in French, but the business isn't yet set up to write to others in it, so
  // this paper falls back to English and '$9.00'.
  expect(await receipt()).toMatch(/Received from: Open Amount received \$9\.00 /)
  // What the office only looks at is its own.
  const stub = await page.evaluate((business) => window.WF._payslipDoc!({ amount: 9 }, 'Sam', business), firm)
  expect(stub).toContain('$9,00')
  // Only this setting changes. The page isn't reloaded, so the next receipt has to pick up the new
  // language by itself.
  await backend.sql(`insert into business_setups (client_id, lang) values ($1, 'fr')`, [firm])
  expect(await receipt()).toMatch(/Reçu de : Open Montant reçu \$9,00 /)
})

test('a payment’s receipt says what was left then, and its number is always the same', async () => {
  const page = await printer({ as: 'owner' })
  const payment = { owner: firm, amount: 60, method: 'Cash', paid_on: '2026-02-03', recorded_by: idOf('bookkeeper') }
  // The invoice's total and balance at the time of payment are kept on the payment, apart from the
  // invoice as it stands now.
  const receipt = async (invoice: object | null, invoice_amount: number, balance_after: number) => {
    const [paper] = await Promise.all([
      page.waitForEvent('popup'),
      page.evaluate(([paid, of]) => window.WF._printPaymentReceiptDoc!(paid, of), [
        { ...payment, invoice_amount, balance_after },
        invoice,
      ] as const),
    ])
    return (await paper.locator('table').innerText()).replace(/\s+/g, ' ')
  }
  // The invoice has since grown to 120 and been paid off, yet the receipt must show the figures of
  // its own day: 100 less 60 leaves 40.
  expect(await receipt({ owner: firm, number: 'INV-7', amount: 120, amount_paid: 120 }, 100, 40)).toMatch(
    /^Invoice INV-7 Amount received \$60.00 Method Cash Date received 2026-02-03 Invoice total \$100.00 Balance after this payment \$40.00 Recorded by \S+/,
  )
  // Paying 60 on 50 leaves -10, which is printed as nothing owed and not as a negative balance.
  expect(await receipt({ owner: firm, amount: 90, amount_paid: 60 }, 50, -10)).toContain('$0.00 (paid in full)')
  // Without an invoice the rows about it disappear, even though the payment carries the amounts.
  expect(await receipt(null, 100, 40)).not.toMatch(/Invoice|Balance/)
  // The expected number is made of the id's first eight characters without dashes, in capitals. A
  // shorter id is used whole, and a missing one leaves the bare prefix.
  expect(await page.evaluate(() => ['1f0a-22b3c4d5e6', '7', null].map((id) => window.WF._payRef!(id)))).toEqual([
    'PAY-1F0A22B3',
    'PAY-7',
    'PAY-',
  ])
})

test('an expense without tax leaves the tax out', async () => {
  const page = await printer({ as: 'owner' })
  const expense = { client_id: firm, vendor: 'Bow River Fuel', amount: 60, tax_amount: 0, spent_on: '2026-02-03' }
  // Amount is followed directly by Date in the pattern, so a tax row of zero between them would
  // fail it. The missing category shows as a dash.
  expect(await printed(page, '_printExpenseDoc', expense)).toMatch(
    /Printed \w+ \d+, \d+ Vendor Bow River Fuel Category — Amount \$60.00 Date Feb 3, 2026 Accountability/,
  )
})

test('a statement lists what its customer was sent', async () => {
  const page = await printer({ as: 'owner' })
  // One unpaid invoice of 60 with 20 paid gives the 40 outstanding.
  const invs = ['unpaid', 'draft'].map((status) => ({ number: `INV-${status}`, status, amount: 60, amount_paid: 20 }))
  // All three share a date that has passed, but only the one still 'sent' turns into expired; an
  // accepted estimate stays accepted.
  const ests = ['accepted', 'sent', 'draft'].map((status) => {
    return { number: `EST-${status}`, status, amount: 90, valid_until: '2026-02-03' }
  })
  const account = { invs, ests, jobMap: {}, billed: 60, paid: 20, out: 40 }
  const text = await printed(page, '_printStatementDoc', { name: 'Ann Lee' }, account, firm)
  expect(text).toMatch(
    /Outstanding \$40.00 .*INV-unpaid .* \$40.00 unpaid .*EST-accepted — \$90.00 accepted EST-sent — \$90.00 expired/,
  )
  // The numbers contain the state, so this one check catches a draft invoice as well as a draft
  // estimate.
  expect(text).not.toContain('draft')
})

test('a timesheet adds up what it lists, and a pay stub says for which days', async () => {
  const page = await printer({ as: 'owner' })
  const timesheet = (rows: unknown[][], from: string) => printed(page, '_printTimesheet', rows, from, '', firm)
  const heads = ['Worker', 'Date', 'Clock in', 'Clock out', 'Hours', 'Rate', 'Cost', 'Job', 'Lat', 'Lng']
  // The cost comes as text with a thousands comma and must still be added up as 1250.75. Hours
  // make 8.50 + 0.25 = 8.75, and Lena's empty cost adds nothing.
  const rows = [
    ['Sam <b>', 'Feb 3, 2026', '7:00', '16:00', '8.50', 29.5, '1,250.75', 'Row', '', ''],
    ['Lena', 'Feb 3, 2026', '7:00', '', '0.25', '', '', '', '', ''],
  ]
  // With no end date the period runs to '…', and a missing clock-out is shown as a dash.
  expect(await timesheet([heads, ...rows], '2026-02-01')).toMatch(
    /Period: 2026-02-01 to … .*Sam <b> .* 8.50 \$29.5 \$1,250.75 Row Lena Feb 3, 2026 7:00 — 0.25 Total 8.75 \$1250.75/,
  )
  // The first row holds the heads, so a list with nothing else has no entries and totals of zero.
  expect(await timesheet([heads], '')).toMatch(/Period: All dates .*No entries in range. Total 0.00 \$0.00/)
  // Only the start of the pay period is known; the stub shows a question mark for its end.
  const payment = { id: '1f0a-22b3c4d5e6', amount: 60, paid_on: '2026-02-03', period_start: '2026-01-26' }
  expect(await printed(page, '_printPayslip', payment, 'Sam', firm)).toMatch(
    /Pay stub · PAY-1F0A22B3 .*Paid to Sam Amount \$60.00 Method — Pay period Jan 26, 2026 – \? Date paid Feb 3, 2026/,
  )
  // A payment that was voided or given back must say so, and must not ask the worker to sign for
  // it.
  for (const [change, told] of [
    [{ voided: true }, 'This payment was voided'],
    [{ return_confirmed_at: '2026-02-05T17:00Z' }, 'This payment was given back'],
  ] as const) {
    const stub = await printed(page, '_printPayslip', { ...payment, ...change }, 'Sam', firm)
    expect(stub).toContain(told)
    expect(stub).not.toContain('Received by')
  }
})

test('a pay stub that is opened without signal says so, and names nobody else as the employer', async () => {
  const page = await printer({ as: 'crew', expectedErrors: /ERR_/ })
  // Listening starts before the first attempt. The timeout is turned into null, which is the
  // wanted outcome: no window within three seconds.
  const [opened] = [page.waitForEvent('popup', { timeout: 3000 }).catch(() => null)]
  // Each of the two requests is cut off in its own round, so a failure of either one is seen to
  // stop the document.
  for (const lost of ['**/client_settings?*', '**/profiles?*']) {
    await page.route(lost, (route) => route.abort())
    await page.evaluate(([payment, firm]) => window.WF._printPayslip!(payment, 'Sam', firm), [
      { id: '7' },
      otherFirm,
    ] as const)
    await page.getByText("This document can't be opened now: the connection dropped.").waitFor()
    await page.unroute(lost)
    // A fresh page keeps nothing in memory from the round before, but it also loses the print
    // module, which is therefore loaded again.
    await page.reload()
    await page.evaluate(async () => void (await load('/src/print/index.ts')))
  }
  expect(await opened).toBeNull()

  // Somebody who works for others now still reads who paid then.
  await backend.sql(`insert into worker_payments (employer, worker, amount) values ($1, $2, 5)`, [
    otherFirm,
    idOf('crew'),
  ])
  // The lookahead rejects a paper that opens with the default name or with the crew member's
  // present employer.
  expect(await printed(page, '_printPayslip', { id: '7', amount: 5 }, 'Sam', otherFirm)).toMatch(/^(?!Wrenfold|Bow)\S/)
})

test('a receipt names the taxes that were charged, and its printing stands in the trail', async () => {
  const page = await printer({ as: 'owner' })
  const receipt = (fields: object) => printed(page, '_printSalesReceiptDoc', { owner: firm, number: 'R-7', ...fields })
  // At 13 percent the tax is called HST, at 5 percent GST. Here 100 + 13 makes the 113 received;
  // in the next case 100 + 4.50 - 10 makes 94.50.
  expect(
    await receipt({ id: 'receipt-7', amount: 113, sub_total: 100, gst_pct: 13, gst_amount: 13, customer_name: 'Ann' }),
  ).toMatch(/Receipt R-7 .*Received from: Ann Subtotal \$100.00 HST \(13%\) \$13.00 Amount received \$113.00 Payment/)
  // Of a discounted invoice it adds up, too.
  expect(await receipt({ amount: 94.5, sub_total: 100, gst_pct: 5, gst_amount: 4.5 })).toMatch(
    'Subtotal $100.00 GST (5%) $4.50 Discounts and charges $-10.00 Amount received $94.50',
  )
  // With no tax and a subtotal equal to the amount, a breakdown would only repeat the figure, so
  // none is expected.
  expect(await receipt({ amount: 9, sub_total: 9 })).not.toMatch(/Subtotal|GST \(|PST/)
  // Of 9 received 4 was kept, so 5 went back, and no thanks may follow that line.
  expect(await receipt({ amount: 9, kept: 4 })).toMatch(/\$5.00 taken back(?!.*thank you)/)
  const trail = `select target_label from admin_audit where target_id = 'receipt-7'`
  // Just one entry is expected, since only the first receipt has an id and printing without one
  // isn't logged.
  await expect.poll(() => backend.sql(trail)).toEqual([{ target_label: 'Receipt R-7' }])
})

test('papers of the yard and of safety say what their records hold, and nothing for what they lack', async () => {
  const page = await printer({ as: 'owner' })
  // Currency and risk names are read from the page's globals, so they are set before the first
  // paper is printed.
  await page.evaluate(() => {
    window.__ccy = 'CA$'
    window.WF.FLHA_RISKS = { heights: 'Heights >10ft' }
  })
  // The tag in the name must be printed as text. The second item costs 0, which leaves its cells
  // blank instead of showing a zero price.
  const items = [
    { name: '<b>Pipe', qty: 2, unit: 'box', cost: 1250 },
    { name: 'Tape', qty: 3, cost: 0 },
  ]
  // Only the entry with a time counts as signed, hence "Crew sign-off (1)". Sam didn't confirm his
  // protective gear, which the toolbox paper shows as a dash.
  const signOffs = [
    { worker: 'sam', signed_at: '2026-02-03T12:00:00Z', ppe_confirmed: false },
    { worker: 'lena', signed_at: null },
  ]
  const sam = { sam: 'Sam Okafor' }
  // Each case names the print function, its record, the arguments after that, and the text
  // expected in the window. Several give 0 where a careless test for truth would lose it: a pay
  // rate of 0 and a latitude of 0 must both be printed. A risk without a known name, 'odd', stays
  // as it is.
  const papers: [member: string, record: object, more: unknown[], says: RegExp][] = [
    [
      '_printMaterialDoc',
      { items, status: 'pending_office' },
      [firm],
      /Vendor — Status pending office Raised by field Items ITEM QTY UNIT COST LINE <b>Pipe 2 box CA\$1250.00 CA\$2500.00 Tape 3 Total CA\$2500.00 Approved by/,
    ],
    [
      '_printMaterialDoc',
      { amount: 120, receipt_path: 'slips/7.jpg' },
      [firm],
      /No items Total CA\$120.00 Approved by/,
    ],
    [
      '_printPurchaseOrderDoc',
      { items: [{ qty: 2, unit_cost: 900 }], vendor: 'Emco' },
      [firm, 'Row 9', { name: 'Emco West', account_number: '77' }],
      /SUPPLIER Emco West Acct 77 DELIVER TO Bow & Elbow .* PO number — Expected — Job \/ project Row 9 .*CA\$1,800.00 Total CA\$1,800.00/,
    ],
    [
      '_printWorkerDoc',
      { first_name: 'Sam', pay_rate: 0 },
      [firm],
      /Name Sam Status Active Pay type Hourly Pay rate CA\$0\/hr Crew lead No Overtime eligible Yes Employee signature/,
    ],
    [
      '_printFlhaDoc',
      { risks: ['heights', 'odd'], gps_lat: 0, gps_lng: 5, assessment_date: '2026-02-03', site_label: 'Row 9' },
      [signOffs, sam, firm],
      /Row 9 · Feb 3, 2026 Prepared by Foreman .* Hazards identified Heights >10ft, odd GPS location 0, 5 Crew sign-off \(1\) NAME SIGNED SIGNATURE Sam Okafor Feb 3, 2026 signed Supervisor/,
    ],
    [
      '_printToolboxDoc',
      { title: 'Ladders', ppe: ['Harness'] },
      [signOffs, sam, firm],
      /Type Toolbox talk .* PPE required Harness Crew sign-off \(1\) .* Feb 3, 2026 — signed/,
    ],
    [
      '_printToolboxDoc',
      { kind: 'checklist' },
      [null, undefined, firm],
      /Safety checklist .*Crew sign-off \(0\) .*No signatures yet/,
    ],
    [
      '_printIncidentRegisterDoc',
      {
        trir: 1.5,
        incidents: [
          { date: '2026-02-03', type: 'logged', severity: 'lost_time', status: 'resolved' },
          { type: 'injury', status: 'open' },
        ],
      },
      [firm],
      /today — .* 0 TRIR \(12-mo est.\) 1.50 Days since last recordable clean sheet Incident log \(2\) .* — — lost time · resolved — — — Injury Safety officer/,
    ],
  ]
  for (const [member, record, more, says] of papers) {
    // The function's name is passed as the message, so that a failure in this loop tells which
    // paper it came from.
    expect(await printed(page, member, record, ...more), member).toMatch(says)
  }
})

test('a delivery is printed with the proof that it arrived, for the office of its business alone', async () => {
  const photo = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
  // The photo is put into the database only. The source location is taken from the same business,
  // as the delivery has to start from a place of its own.
  const [run] = await backend.sql(
    `insert into deliveries (employer, ref, status, dest_type, customer_name, source_location_id, proof_photo)
     select employer, 'DEL-7', 'failed', 'customer', 'Ann', id, $2 from stock_locations where employer = $1 limit 1 returning id`,
    [firm, photo],
  )
  const page = await printer({ as: 'owner' })
  // The record says merely that there is a photo; the picture itself has to be found by the
  // delivery's id.
  const delivery = {
    id: run!.id,
    ref: 'DEL-7',
    status: 'failed',
    dest_type: 'customer',
    customer: 'Ann',
    delivered_at: '2026-02-03T12:00:00Z',
    has_photo: true,
  }
  // The time in delivered_at is labelled Failed here, because it follows the state of the
  // delivery.
  expect(await printed(page, '_printDeliveryDoc', delivery, firm)).toMatch(
    /Destination Customer: Ann .* Status failed Failed Feb 3, 2026 Items .*No items Proof of delivery Delivery photo Received by/,
  )
  // The customer signs for what was on the truck.
  const items = [
    { material: 'Valve', qty: 7, picked_qty: 7, short_from_qty: 10 },
    { material: 'Tee', qty: 4 },
  ]
  // Ten valves were ordered and the line was cut to seven, so the paper shows 10 ordered and 7
  // sent. The tee has no picked quantity and counts as 0 sent.
  const left = { ...delivery, dispatched_at: '2026-02-03T10:00:00Z', items, proof_note: 'Left at the side door' }
  expect(await printed(page, '_printDeliveryDoc', left, firm)).toMatch(
    /Left at the side door Items MATERIAL ORDERED SENT Valve 10 7 Tee 4 0 /,
  )
  // The office gave up on what had failed.
  expect(await printed(page, '_printDeliveryDoc', { ...left, status: 'cancelled' }, firm)).toMatch(
    /Status cancelled Dispatched Feb 3, 2026 Failed Feb 3, 2026 .* MATERIAL ORDERED SENT Valve 10 7 /,
  )
  // Another business, a crew member and a client without a role all get null for the proof, though
  // the id they ask for exists.
  for (const stranger of ['other', 'crew', undefined] as const) {
    expect((await backend.client(stranger).rpc('delivery_proof', { p_id: run!.id })).data).toBeNull()
  }
})
