/*
 * Tries the customer and item pickers on two plain fields in a browser page, against a real
 * backend. `openPickers` mounts both and collects what their callbacks report in `window.heard`,
 * where the tests read it back in order. Customers and items are laid down once and shared, and
 * some tests add more, so the order matters: `ana ruiz` has to be the one customer of that name
 * until the test that adds a second.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'
import type {} from '../app-custpicker'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  // Starts from no customers, so that the lists offered can be compared in full.
  await backend.sql('delete from customers where owner = $1', [otherFirm])
  // The names hold characters with a meaning in a search: read as a wildcard, the percent sign in
  // `100% Clean` would match `100 x Clean` too, and commas and quotes could break a filter apart.
  await backend.sql(
    `insert into customers (owner, name, phone, email) values ($1, '100% Clean', '555-0101', 'a@clean.test'),
       ($1, '100 x Clean', null, null), ($1, 'Ada, Bell & Co. "Sons"', null, null), ($1, 'ana ruiz', null, 'ana@ruiz.test')`,
    [otherFirm],
  )
  // Of these 24 items nine are on sale, Pipe 4 to Pipe 12; Pipe 1 to 3 and the old pipes are
  // inactive.
  await backend.sql(
    `insert into items (owner, name, sku, rate, is_active, is_pst_eligible)
     select $1::uuid, 'Pipe ' || n, 'P' || n, n, n > 3, false from generate_series(1, 12) n
     union all select $1::uuid, 'Old pipe ' || n, null, n, false, false from generate_series(1, 12) n`,
    [otherFirm],
  )
})
afterAll(() => backend?.close())

async function openPickers(): Promise<Page> {
  const field = (id: string, label: string) =>
    `<div class="field"><label for="${id}">${label}</label><input id="${id}"></div>`
  const markup = `<main><h1>Try</h1>${field('who', 'Customer')}${field('what', 'Item')}</main>`
  const page = await workbench(backend, { as: 'other', markup })
  // The callbacks are made inside the page because functions can't be passed into it.
  await page.evaluate(async (owner) => {
    await load('/src/business/index.ts')
    await load('/src/sales/app-custpicker.ts')
    const heard: string[] = []
    const input = (id: string) => document.getElementById(id) as HTMLInputElement
    const note = (what: string) => (row: { name?: string | null }) => void heard.push(`${what} ${row.name}`)
    window.WF.mountCustomerPicker!(input('who'), { owner, onSelect: note('chose') })
    // The owner is a function here and a plain string above, so both forms are tried.
    const options = { owner: () => owner, allowCreate: true, onCreated: note('made'), onSelect: note('chose') }
    window.WF.mountItemPicker!(input('what'), options)
    // Mounts the item picker on the same field a second time and keeps the result for the last
    // test, which expects null.
    Object.assign(window, { heard, again: window.WF.mountItemPicker!(input('what'), options) })
  }, otherFirm)
  return page
}

/**
 * Counts the row for adding and the one that says there is no match, besides the records found.
 */
const rows = (page: Page) => page.locator('.suggestions [role=option]')
const heard = (page: Page) => page.evaluate(() => (window as any).heard)
const customerId = (page: Page) => page.getAttribute('#who', 'data-cust-id')
/**
 * Compares the name exactly, case included, and takes the first row if there are several.
 */
const idOf = async (name: string) =>
  (await backend.sql('select id from customers where owner = $1 and name = $2', [otherFirm, name]))[0]!.id

test('a customer is found by keyboard, and typing on lets go of them', async () => {
  const page = await openPickers()
  // `a@cl` occurs in the email address but not in the name, so this finds the customer by email.
  await page.locator('#who').pressSequentially('a@cl')
  await rows(page).first().waitFor()
  expect(await rows(page).allInnerTexts()).toEqual([
    '100% Clean\n555-0101 · a@clean.test',
    expect.stringContaining('Add new client “a@cl”'),
  ])
  await expectAccessible(page)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  expect([await page.inputValue('#who'), await customerId(page)]).toEqual(['100% Clean', await idOf('100% Clean')])
  expect(await heard(page)).toEqual(['chose 100% Clean'])
  // A single changed character must drop the link at once, or the form would go on meaning a
  // customer whose name is no longer there.
  await page.keyboard.press('Backspace')
  expect(await customerId(page)).toBe('')
  await page.fill('#who', '')
  await page.getByText('No match — add them below.').waitFor()
  await page.keyboard.press('Escape')
  expect(await rows(page).count()).toBe(0)
})

// Case and outer spaces don't matter, but `_` and `%` stand for themselves, so `100_% clean` means
// nobody.
test.each([
  ['100% clean', '100% Clean'],
  ['100_% clean', null],
  ['Ada, Bell & Co. "Sons"', 'Ada, Bell & Co. "Sons"'],
  [' ANA RUIZ ', 'ana ruiz'],
])('leaving the field with “%s” links %s', async (typed, name) => {
  const page = await openPickers()
  await page.fill('#who', typed)
  await rows(page).last().waitFor()
  await page.keyboard.press('Tab')
  // A link that must not come can't be waited for, so this outlasts the 250 ms pause after leaving
  // the field, with time for the lookup.
  if (name) await expect.poll(() => customerId(page)).toBe(await idOf(name))
  else await page.waitForTimeout(600)
  expect(await heard(page)).toEqual(name ? [`chose ${name}`] : [])
  // Linking leaves the text as typed, whereas choosing a row writes the stored name into the
  // field.
  expect(await page.inputValue('#who')).toBe(typed)
})

test('whoever only looks into the field goes on meaning the same of two Kims', async () => {
  // With two customers of the same name, only the id can tell which one is meant.
  await backend.sql(`insert into customers (owner, name) values ($1, 'Kim'), ($1, 'Kim')`, [otherFirm])
  const page = await openPickers()
  await page.fill('#who', 'kim')
  await rows(page).nth(1).click()
  const second = await customerId(page)
  await page.focus('#what')
  await page.focus('#who')
  await rows(page).first().waitFor()
  // Entering the field searches again, and that empties the id for the time being.
  expect(await customerId(page)).toBe('')
  // Leaving the field the first time has asked for nobody by that name.
  await page.waitForTimeout(400)
  // The text hasn't changed since the field was entered, so leaving it restores the id noted on
  // entry.
  await page.focus('#what')
  expect(await customerId(page)).toBe(second)
})

test('a client who is added lands in the field, and the office says whether a known name means the known client', async () => {
  const page = await openPickers()
  const known = await idOf('ana ruiz')
  // The last row is the one that adds. As the name is on file, saving leads to the question
  // instead of straight to a new customer.
  const addAna = async (whom: string) => {
    await page.fill('#who', 'Ana Ruiz')
    await rows(page).last().click()
    await page.fill('#dlg-email', 'other@ruiz.test')
    await page.click('text=Save client')
    await page.getByRole('heading', { name: 'Ana Ruiz: which one do you mean?' }).waitFor()
    await page.getByRole('button', { name: whom }).click()
    await page.locator('dialog').first().waitFor({ state: 'detached' })
  }
  // Picking the known customer saves nothing: the field takes their stored spelling, and the email
  // just entered is dropped.
  await addAna('ana@ruiz.test')
  expect([await page.inputValue('#who'), await customerId(page)]).toEqual(['ana ruiz', known])
  await addAna('New customer')
  // The email tells the new customer from the known one, who was found above by the lower-case
  // spelling.
  const [other] = await backend.sql(`select id from customers where name = 'Ana Ruiz' and email = 'other@ruiz.test'`)
  expect([await page.inputValue('#who'), await customerId(page)]).toEqual(['Ana Ruiz', other!.id])

  // Sharing a first name with the two Kims raises no question, since the whole name is compared.
  await page.fill('#who', 'Kim Osei')
  await rows(page).last().click()
  await page.fill('#dlg-phone', ' 555-0199 ')
  await page.check('#dlg-sms_consent')
  await page.click('text=Save client')
  await expect.poll(async () => (await heard(page)).at(-1)).toBe('chose Kim Osei')
  // The blank email is stored as null, the phone without its spaces, and the consent with the time
  // it was given.
  expect(
    await backend.sql(
      `select email, phone, sms_consent, sms_consent_at is not null as since from customers where name = 'Kim Osei'`,
    ),
  ).toEqual([{ email: null, phone: '555-0199', sms_consent: true, since: true }])
})

test('the catalogue offers what is sold, and learns what it lacks', async () => {
  const page = await openPickers()
  // The second mount on the same field gave nothing, so the callbacks below are heard once per
  // choice.
  expect(await page.evaluate(() => (window as any).again)).toBe(null)
  await page.fill('#what', 'pipe')
  await rows(page).first().waitFor()
  const offered = await rows(page).allInnerTexts()
  // Eight items, the most that are shown, and the row that offers to add “pipe”.
  expect(offered).toHaveLength(9)
  // Names sort as text, which puts Pipe 10 before Pipe 4.
  expect(offered[0]).toBe('Pipe 10\n#P10 · $10.00 · GST')
  // The line break after the digit keeps Pipe 10 to 12 from matching.
  expect(offered.join()).not.toMatch(/Pipe [123]\n/)
  await page.fill('#what', ' pipe 4')
  // One row means that the offer to add is gone too, because the trimmed text is an item's full
  // name.
  await expect.poll(() => rows(page).count()).toBe(1)
  await rows(page).first().click()
  expect(await page.inputValue('#what')).toBe('Pipe 4')

  await page.fill('#what', 'Valve')
  await rows(page).getByText('＋ Add “Valve” to catalog').click()
  // The currency sign, the comma and the word must all fall away, leaving 1250.5.
  await page.fill('#dlg-rate', '$1,250.50 each')
  await page.selectOption('#dlg-tax', 'pst')
  await page.click('text=Save item')
  // The form hears of a new item first as made and then as chosen.
  await expect.poll(() => heard(page)).toEqual(['chose Pipe 4', 'made Valve', 'chose Valve'])
  expect(
    await backend.sql(
      `select rate::float, is_gst_eligible as gst, is_pst_eligible as pst, tax_mode from items where name = 'Valve'`,
    ),
  ).toEqual([{ rate: 1250.5, gst: false, pst: true, tax_mode: 'pst_only' }])
})
