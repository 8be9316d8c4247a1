/*
 * Runs the operator's estimates and expenses views in a browser page and checks the results both
 * on the page and in the database. One backend serves the three tests, so rows that a test changes
 * stay changed for those after it. Each test opens a page of its own through `openView`, which
 * expands the view's markup, loads its modules and starts it with two businesses, Bow and
 * Sorensen. The tests differ mainly in what must follow when a document's business changes:
 * prices, taxes, numbers, receipts and currency.
 */
import { resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, otherFirm } from '../../backend/seed/world'
import { expandIncludes } from '../../build/includes'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { choose } from '../../tests/browser'
import { workbench } from '../../tests/workbench'
import type {} from './estimates'

let backend: TestBackend
// `void` keeps the backend from being the callback's result, since Vitest takes a function
// returned here for a teardown.
beforeAll(async () => void (backend = await startBackend()))
// The backend is still unset if starting it failed, hence the `?.`.
afterAll(() => backend?.close())

/**
 * The empty first option leaves a new estimate without an account until one is chosen.
 */
const ACCOUNTS = `<option value="">Choose</option><option value="${firm}">Bow</option><option value="${otherFirm}">Sorensen</option>`

/** A view of the operator's console on a page of its own. */
async function openView(area: 'estimates' | 'expenses'): Promise<Page> {
  // `resolve` starts from the working directory, so the tests have to run from the directory that
  // holds `src`.
  const markup = `<main class="main">${expandIncludes(`<!-- include ${resolve(`src/sales/${area}/operator.html`)} -->`, import.meta.filename)}</main>`
  const page = await workbench(backend, { as: 'admin', markup })
  // The callback runs in the browser and can't see this module's variables, so they are handed
  // over as a list.
  await page.evaluate(
    async ([name, accounts, one, other]) => {
      await load('/src/business/index.ts')
      await load('/src/sales/index.ts')
      await load('/src/sales/estimates/index.ts')
      await load('/src/books/section-toolbars.ts')
      document.getElementById(`view-${name}`)!.classList.add('active')
      // Only Sorensen gets settings; Bow has none, which is why the same item is taxed differently
      // for the two.
      window.__clientSettings = { [other!]: { estimate_prefix: 'Q-', province: 'BC' } }
      // Where the markup has this select, its accounts are filled in here; the estimates view
      // receives them as an argument instead.
      const clients = document.getElementById('exp-client')
      if (clients) clients.innerHTML = accounts!
      window.WF.initSectionToolbars!()
      const names = new Map([
        [one!, 'Bow'],
        [other!, 'Sorensen'],
      ])
      if (name === 'estimates') await window.WF.initEstimatesAdmin!(names, accounts!)
      else window.WF.initExpensesAdmin!(names)
    },
    [area, ACCOUNTS, firm, otherFirm] as const,
  )
  return page
}

test('the operator writes an estimate for any business and converts it with that one’s numbers', async () => {
  // The same name at two rates: the total shows whose catalogue has priced the line.
  await backend.sql(`insert into items (owner, name, rate) values ($1, 'Mowing', 80), ($2, 'Mowing', 50)`, [
    otherFirm,
    firm,
  ])
  // Prefix `Q-` and number 7 give the estimate number `Q-000007` that the test looks for below.
  await backend.sql(
    `update client_settings set estimate_prefix = 'Q-', next_estimate_no = 7, province = 'BC' where client_id = $1`,
    [otherFirm],
  )
  const page = await openView('estimates')
  await page.locator('#est-list tr', { hasText: 'Bow' }).first().waitFor()
  await expectAccessible(page)
  await page.click('text=+ New estimate')
  // Saving without an account must be refused with a message, and the form stays usable.
  await page.click('#eb-save')
  await page.getByText('Pick an account (client) first.').first().waitFor()
  await page.selectOption('#eb-client', 'Bow')
  await page.fill('.ib-d', 'Mowing')
  // Moving on to the next field is enough to price the typed name; no suggestion is picked.
  await page.focus('.ib-q')
  // Bow's rate of 50 plus 5% makes 52.50.
  await expect.poll(() => page.innerText('.eb-total')).toBe('$52.50')
  // The line already entered is priced anew: 80 plus 12% makes 89.60.
  await page.selectOption('#eb-client', 'Sorensen')
  // Its own price, and both taxes of British Columbia, whose business it is now.
  await expect.poll(() => page.innerText('.eb-total')).toBe('$89.60')
  await page.click('#eb-save')
  const row = page.locator('#est-list tr', { hasText: 'Q-000007' })
  await choose(row, 'Convert to invoice')
  await page.click('.dlg-ok')
  await row.locator('.pill', { hasText: 'invoiced' }).waitFor()
  // The invoice is reached through its estimate, so this also proves that the two are linked. The
  // cast is needed because numeric columns arrive as strings, like `tax_amount` in the next test.
  expect(
    await backend.sql(
      `select owner, amount::float from invoices i where id = (select told.converted_invoice(e) from estimates e where number = 'Q-000007')`,
    ),
  ).toEqual([{ owner: otherFirm, amount: 89.6 }])
})

test('an expense that moves to another business takes its receipt along and leaves the rest', async () => {
  // Gives the expense a job, a customer and a tax amount, so that there is something to keep at
  // the first save and to lose at the move.
  const [expense] = await backend.sql(
    `update expenses e set job_id = (select id from jobs where employer = $1 limit 1), billable = true, customer_name = 'Ann', tax_amount = 4
     where id = (select id from expenses where client_id = $1 and approved and purchase_order_id is null order by spent_on desc limit 1) returning *`,
    [firm],
  )
  await backend.sql(`insert into billed_items (owner, kind, record) values ($1, 'expense', $2)`, [firm, expense!.id])
  // Reads the row afresh at each call, together with whether it counts as billed.
  const now = async () =>
    (await backend.sql('select *, told.billed(e) as billed from expenses e where id = $1', [expense!.id]))[0]!
  const page = await openView('expenses')
  const edit = () => choose(page.locator(`#exp-list [data-id="${expense!.id}"]`), 'Edit')
  await edit()
  await expectAccessible(page)
  await page.fill('#exp-note', 'Checked')
  await page.setInputFiles('#exp-file', { name: 'bill.pdf', mimeType: 'application/pdf', buffer: Buffer.from('bill') })
  await page.click('#exp-submit')
  await page.getByText('Expense updated ✓').waitFor()
  // As long as the business stays the same, an edit must not disturb the job, customer, tax or
  // billing.
  expect(await now()).toMatchObject({
    note: 'Checked',
    customer_name: 'Ann',
    job_id: expense!.job_id,
    tax_amount: '4',
    billed: true,
  })
  await page.click('text=← Back to list')
  await edit()
  await page.selectOption('#exp-client', 'Sorensen')
  await page.click('#exp-submit')
  await page.getByText('Expense updated ✓').waitFor({ timeout: 5000 })
  // The job, customer and billing belonged to Bow, so they must not follow. The receipt does, to a
  // path that begins with the new business's id.
  expect(await now()).toMatchObject({
    receipt_path: expect.stringMatching(`^${otherFirm}/exp_`),
    job_id: null,
    customer_name: null,
    billed: false,
  })
  // Exactly one stored file may remain, the one that the expense points to; a copy left under Bow
  // would be a second row.
  expect(await backend.sql(`select name from storage.objects where name like '%bill.pdf'`)).toEqual([
    { name: (await now()).receipt_path },
  ])

  // Changes the currency on the page alone, so the euro sign in the dialog can only come from the
  // settings of the business that now has the expense.
  await page.evaluate((other) => {
    window.__clientSettings![other]!.currency = 'EUR'
  }, otherFirm)
  await page.click('text=← Back to list')
  const moved = page.locator(`#exp-list [data-id="${expense!.id}"]`, { hasText: 'Sorensen' })
  await choose(moved, 'Delete')
  expect(await page.getByRole('dialog').innerText()).toContain('€')
})

test('receipts entered one after the other go to the same business, also after a look at another’s expense', async () => {
  const page = await openView('expenses')
  // Leaves the business untouched, so each receipt goes wherever the form already points.
  const add = async (vendor: string) => {
    await page.fill('#exp-vendor', vendor)
    await page.fill('#exp-cat', 'Materials')
    await page.fill('#exp-amount', '12')
    await page.click('#exp-submit')
    await page.getByText('Expense added ✓').waitFor()
    await page.click('text=← Back to list')
  }
  await page.click('text=+ New expense')
  await page.selectOption('#exp-client', 'Sorensen')
  await add('First Nails')
  // Opening one of Bow's expenses and giving up must not make Bow the business of the next
  // receipt.
  await choose(page.locator('#exp-list tr', { hasText: 'Bow' }).first(), 'Edit')
  await page.click('#exp-cancel')
  await page.click('text=← Back to list')
  await page.click('text=+ New expense')
  await add('Second Nails')
  // `distinct` yields a single row only if both receipts went to the same business.
  expect(await backend.sql(`select distinct client_id from expenses where vendor like '% Nails'`)).toEqual([
    { client_id: otherFirm },
  ])
})
