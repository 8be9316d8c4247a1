import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../../tests/accessibility'
import { idOf, startBackend, type TestBackend } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'
import { expenseFields, invoiceLines } from './bill'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

const MARKUP = `<main class="main">
  <section class="view active" id="view-expenses"><h1>Expenses</h1><div class="panel grid">
    <input id="c-exp-vendor" aria-label="Vendor"><input id="c-exp-amount" aria-label="Amount"><input id="c-exp-tax" aria-label="Tax">
    <input id="c-exp-date" type="date" aria-label="Date"><input id="c-exp-note" aria-label="Note">
    <select id="c-exp-cat" aria-label="Category"><option>Fuel</option><option>Job materials</option></select></div></section>
  <textarea id="co-notes" aria-label="Notes">fixed  the sink. customer happy</textarea></main>`

async function field() {
  const page = await workbench(backend, { as: 'owner', markup: MARKUP })
  await page.evaluate(async (owner) => {
    await load('/src/business/index.ts')
    // An invoice made from a scan needs an owner, and `makeInvoice` looks here first.
    window.__shareOwner = owner
    window.WF.wireAIDrafts()
  }, idOf('owner'))
  // At 3000 pixels the picture is wider than the 1600 that the scan asks for. The split drops the
  // head of the data URL and leaves the base64 that the file is made from.
  const photo = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 3000, height: 1500 })
    canvas.getContext('2d')!.fillText('bill', 10, 10)
    return canvas.toDataURL('image/png').split(',')[1]!
  })
  const scan = async () => {
    // Waiting for the chooser starts before the click, or its event could pass unseen.
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.click('text=Scan a bill / receipt')])
    await chooser.setFiles({ name: 'bill.png', mimeType: 'image/png', buffer: Buffer.from(photo, 'base64') })
    await page.getByText('Read from the photo').waitFor()
  }
  return { backend, page, scan }
}

test('a photographed bill fills the expense form, and the stand-in says that it is one', async () => {
  const { page, scan } = await field()
  await scan()
  expect(await page.innerText('#ai-scan-modal .msg.warn')).toContain('No AI service is connected')
  await expectAccessible(page, '#ai-scan-modal')
  await page.click('text=Create expense')
  expect(await page.inputValue('#c-exp-amount')).toBe('146.48')
  // The bill names no category: the form gets the first option with "material" in its value, here
  // the second in the list.
  expect(await page.inputValue('#c-exp-cat')).toBe('Job materials')
  expect(await page.inputValue('#c-exp-date')).toMatch(/^\d{4}-\d\d-\d\d$/)
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('c-exp-vendor')
  expect(await page.locator('#ai-scan-modal').count()).toBe(0)
})

test('a double tap makes one draft invoice of the bill', async () => {
  const { backend, page, scan } = await field()
  await scan()
  // Both taps belong to one review, which has a single invoice id.
  await page.dblclick('text=Create sales invoice')
  await page.getByText(/Draft invoice INV-\d{6} created/).waitFor()
  const made = await backend.sql(
    `select status, amount::float, line_items from invoices where subject like 'From scanned%'`,
  )
  // An array matches only at equal length, so a second invoice would fail here.
  expect(made).toMatchObject([{ status: 'draft', amount: 146.48, line_items: [{ qty: 6, rate: 18.5 }, { qty: 2 }] }])
})

test('rough words become a clean text in their place', async () => {
  const { page } = await field()
  await page.click('text=Draft with AI')
  await expect.poll(() => page.inputValue('#co-notes')).toBe('Fixed the sink. Customer happy.')
  // Two characters are below the minimum of three, so a hint appears and no draft is asked for.
  await page.fill('#co-notes', 'ok')
  await page.click('text=Draft with AI')
  await page.getByText('Jot a few rough words first').waitFor()
  // The passes that follow changes of the page must not add a second button to the field.
  expect(await page.locator('.ai-draft').count()).toBe(1)
})

test('what a bill leaves out is worked out or left open', () => {
  // The first line has no unit price, so its rate is 10 / 3. The second has no quantity, so it
  // counts as 1, and 1.005 must round up to 1.01. The third has no price at all and becomes zero.
  const lines = invoiceLines({
    line_items: [{ qty: 3, amount: 10 }, { description: 'Pipe', unit_price: 1.005 }, { description: 'Free' }],
  })
  expect(lines).toMatchObject([
    { description: 'Item', qty: 3, rate: 10 / 3, amount: 10 },
    { desc: 'Pipe', qty: 1, amount: 1.01 },
    { rate: 0, amount: 0 },
  ])
  // The subtotal steps in for the missing total, and fields without a value are left out instead
  // of being emptied.
  expect(expenseFields({ subtotal: 5, invoice_no: '7', line_items: [{ description: 'Pipe' }] })).toEqual({
    'c-exp-amount': '5',
    'c-exp-note': 'Pipe (inv 7)',
  })
})

test('the service answers signed-in people, and says what it can’t take', async () => {
  const ask = async (who: 'crew' | undefined, body: object) =>
    (await backend.client(who).functions.invoke('ai-assist', { body })).data
  // One good request, then one each without a sign-in, with an unknown task, and with a picture
  // given by its address instead of its data.
  for (const [who, body, ok] of [
    ['crew', { task: 'draft_flha', input: 'gloves, shut the valve' }, true],
    [undefined, { task: 'draft_pro', input: 'gloves' }, false],
    ['crew', { task: 'draft_poem', input: 'gloves' }, false],
    ['crew', { task: 'extract_invoice', image: 'https://elsewhere.test/bill.jpg' }, false],
  ] as const) {
    // The body stands on both sides so that a failure shows which case it was. An error text is
    // demanded only of refusals.
    expect([body, await ask(who, body)]).toMatchObject([body, { ok, ...(!ok && { error: expect.any(String) }) }])
  }
  const { text } = await ask('crew', { task: 'draft_flha', input: 'gloves, shut the valve' })
  expect(text).toBe('• Gloves.\n• Shut the valve.')
})
