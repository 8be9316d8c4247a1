/*
 * Drives the owner's dashboard in a browser and reads the database to see which customer a saved
 * record belongs to, and what that customer's own record holds. Each test prepares its backend
 * first and then opens a page on it. The steps within a test build on one another: a form is
 * filled and saved, and where two customers share the typed name, the choice in the sheet decides.
 * Tables are mostly polled, because a click returns before the page's write has arrived.
 */
import { expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { backendForTest } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

test('whoever is chosen when it is saved is charged like whoever was picked, and a project can turn to the other of one name', async () => {
  const backend = await backendForTest()
  // The two records differ in address, tax and terms, so the saved papers show whose data was
  // used. The ids are taken in the order of the inserted values: `one` first, then `exempt`.
  const [one, exempt] = await backend.sql(
    `insert into customers (owner, name, email, tax_exempt, payment_terms)
     values ($1, 'Jean Gagnon', 'one@example.com', false, null), ($1, 'Jean Gagnon', 'two@example.com', true, 'Net 45') returning id`,
    [firm],
  )
  const page = await openPage(backend, 'dashboard.html#view-estimates', { as: 'owner' })
  await page.waitForFunction(() => window.__showView)
  // A locator looks for its element only when it is used, so this one can be made before any sheet
  // is open and serve both forms.
  const second = page.locator('.sheet').getByRole('button', { name: 'two@example.com' })
  for (const [view, form, table] of [
    ['view-estimates', 'eb', 'estimates'],
    ['view-invoices', 'ib', 'invoices'],
  ]) {
    await page.evaluate((id) => window.__showView!(id!), view)
    await page.locator('.cat-add:visible').first().click()
    // The name is typed and nobody is picked from the list, so the form can't tell which Jean is
    // meant until the sheet asks on saving.
    await page.fill(`#${form}-customer`, 'Jean Gagnon')
    await page.locator(`#${view} .ib-d`).first().fill('Labour, journeyman')
    await page.locator(`#${view} .ib-r`).first().fill('100')
    await page.click(`#${form}-save`)
    await second.click()
    // Going through `to_jsonb` lets one query serve both tables: a key that a row doesn't have
    // gives null, where naming a missing column would fail.
    const made = `select amount::float, customer_email, to_jsonb(t) ->> 'terms' as terms from ${table} t where customer_id = $1`
    const terms = form === 'ib' ? 'Net 45' : null
    // A rate of 100 has to stay an amount of 100, since the chosen customer is exempt and no tax
    // may come on top.
    await expect
      .poll(() => backend.sql(made, [exempt!.id]))
      .toEqual([{ amount: 100, customer_email: 'two@example.com', terms }])
  }

  // The project starts with the first Jean, so that turning to the second changes the id while the
  // name stays the same.
  const [project] = await backend.sql(
    `insert into private.jobs (employer, name, status, customer_id, customer_name) values ($1, 'Deck', 'Active', $2, 'Jean Gagnon') returning id`,
    [firm, one!.id],
  )
  await page.evaluate(() => window.__showView!('view-team-jobs'))
  await page.getByRole('button', { name: 'Deck' }).first().click()
  await page.getByRole('button', { name: 'Draws & closeout' }).click()
  await page.click('#jd-customer')
  await page.getByRole('option', { name: 'two@example.com' }).click()
  await page.locator('[data-do="save"]:visible').first().click()
  await page.getByRole('heading', { name: 'one@example.com → Jean Gagnon · two@example.com' }).waitFor()
  await page.getByRole('button', { name: 'Another customer' }).click()
  const served = () => backend.sql('select customer_id from private.jobs where id = $1', [project!.id])
  await expect.poll(served).toEqual([{ customer_id: exempt!.id }])
  // Emptying the field is refused with a toast. Once that shows, one plain read is enough to see
  // that the project kept its customer.
  await page.fill('#jd-customer', '')
  await page.locator('[data-do="save"]:visible').first().click()
  await page.locator('.toast', { hasText: 'say who is meant, or enter another name' }).waitFor()
  expect(await served()).toEqual([{ customer_id: exempt!.id }])
})

test('whoever is put on file by a paper has the address typed there, and its correction, which no other paper changes', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-estimates', { as: 'owner' })
  await page.waitForFunction(() => window.__showView)
  const onFile = (name: string) =>
    backend.sql('select email from customers where owner = $1 and name = $2', [firm, name])
  // Neither name is on file yet, so saving the first paper makes the customer.
  for (const [view, form, name, edited] of [
    ['view-estimates', 'eb', 'Sara New', '#est-list tr'],
    ['view-invoices', 'ib', 'Tom New', '#invoices-body tr'],
  ] as const) {
    const begin = async () => {
      await page.evaluate((id) => window.__showView!(id), view)
      await page.locator('.cat-add:visible').first().click()
      await page.fill(`#${form}-customer`, name)
      await page.locator(`#${view} .ib-d`).first().fill('Labour, journeyman')
    }
    await begin()
    await page.fill(`#${form}-custemail`, 'me@exmaple.com')
    await page.click(`#${form}-save`)
    await expect.poll(() => onFile(name)).toEqual([{ email: 'me@exmaple.com' }])

    // Found out another day, when the page had long heard that it is saved.
    await page.locator(edited, { hasText: name }).waitFor()
    // A reload empties what modules hold in memory, such as `justNamed`, so the correction has to
    // reach the customer's record without it.
    await page.reload()
    await page.waitForFunction(() => window.__showView)
    await page.evaluate((id) => window.__showView!(id), view)
    await page.locator(edited, { hasText: name }).getByRole('button', { name: 'Actions' }).click()
    await page.locator('.sheet').getByRole('button', { name: 'Edit' }).click()
    await page.fill(`#${form}-custemail`, 'me@example.com')
    await page.click(`#${form}-save`)
    await expect.poll(() => onFile(name)).toEqual([{ email: 'me@example.com' }])

    await begin()
    // The form fills in the address on file by itself. Waiting for it keeps a late answer from
    // replacing the one typed next.
    await expect.poll(() => page.inputValue(`#${form}-custemail`)).toBe('me@example.com')
    await page.fill(`#${form}-custemail`, 'accounts@example.com')
    await page.click(`#${form}-save`)
    // Two rows mean that the second paper is saved. Without this wait the check below could pass
    // before anything had been written.
    await expect.poll(() => page.locator(edited, { hasText: name }).count()).toBe(2)
    expect(await onFile(name)).toEqual([{ email: 'me@example.com' }])
  }
})

test('whatever is begun for one of two Jeans asks the office which of them it is for', async () => {
  const backend = await backendForTest()
  const [, second] = await backend.sql(
    `insert into customers (owner, name, email) values ($1, 'Jean Gagnon', 'one@example.com'), ($1, 'Jean Gagnon', 'two@example.com')
     returning id`,
    [firm],
  )
  // The page is expected to report a status of 400, which the faked answer further down causes.
  const page = await openPage(backend, 'dashboard.html#view-billtime', { as: 'owner', expectedErrors: /status of 400/ })
  // Presses the button, picks the second Jean and expects exactly one record of that name in the
  // table, linked to her id. `ilike` also finds the project, whose customer is typed in small
  // letters.
  const save = async (button: string, table: string, confirm?: string) => {
    await page.getByRole('button', { name: button }).click()
    await page.locator('.sheet').getByRole('button', { name: 'two@example.com' }).click()
    // The match is exact because "Create invoice" is also how "Create invoice from selected"
    // begins.
    if (confirm) await page.getByRole('button', { name: confirm, exact: true }).click()
    await expect
      .poll(() => backend.sql(`select customer_id from ${table} where customer_name ilike 'Jean Gagnon'`))
      .toEqual([{ customer_id: second!.id }])
  }
  await page.locator('#bt-exp-list input').first().check()
  await page.evaluate(() => window.__billDetailsReveal!())
  await page.fill('#bt-number', 'INV-JEAN')
  await page.fill('#bt-customer', 'Jean Gagnon')
  await page.getByText('← Back to hours').click()
  // What is ticked was bought for others.
  await save('Create invoice from selected', 'invoices', 'Create invoice')

  const enter = async (view: string, open: string, texts: Record<string, string>) => {
    await page.evaluate((id) => window.__showView!(id), view)
    await page.locator(`#${view}`).getByText(open).first().click()
    for (const [id, text] of Object.entries(texts)) await page.fill(`#${id}`, text)
    // The list of customers may open over the button.
    await page.locator(':focus').blur()
  }
  await enter('view-services', 'New recurring service', { 'svc-customer': 'Jean Gagnon' })
  // Where nobody could read whoever was chosen, the form says so, and asks again.
  const unread = { status: 400, json: { message: 'no answer.' } }
  // Only the reading of a customer by id is caught, not the search by name, so the sheet still
  // opens. With `times: 1` the failure happens once, and the second attempt gets a real answer.
  await page.route(/customers.*tax_exempt.*id=in/, (route) => route.fulfill(unread), { times: 1 })
  await page.getByRole('button', { name: 'Add service' }).click()
  await page.locator('.sheet').getByRole('button', { name: 'two@example.com' }).click()
  await page.getByText("The service wasn't saved: no answer.").waitFor()
  await save('Add service', 'private.service_schedules')
  await enter('view-receipts', '+ New receipt', { 'sr-customer': 'Jean Gagnon', 'sr-amount': '50' })
  await save('Add receipt', 'sales_receipts')
  await enter('view-expenses', '+ New expense', {
    'c-exp-vendor': 'Depot',
    'c-exp-amount': '50',
    'c-exp-customer': 'Jean Gagnon',
  })
  await page.selectOption('#c-exp-cat', 'Materials & Parts')
  await save('Add expense', 'expenses')
  // Small letters must find both customers too, or nobody would be asked.
  await enter('view-team-jobs', 'New project', { 'job-name': 'Garage', 'jb-gc': 'jean gagnon' })
  await save('Add project', 'private.jobs')

  // The crew writes names alone.
  await backend.sql(
    `insert into work_orders (employer, title, customer_name, line_items)
     values ($1, 'Jean’s tap', 'Jean Gagnon', '[{"id": "a", "description": "Tap", "qty": 1, "rate": 80}]')`,
    [firm],
  )
  await page.evaluate(() => window.__showView!('view-team-workorders'))
  await page.getByRole('button', { name: 'Review Jean’s tap' }).click()
  await page.locator('#wo-q-all').check()
  await page.locator('#wo-q-convert').click()
  await page.locator('.sheet').getByRole('button', { name: 'two@example.com' }).click()
  await page.locator('#wo-q-list').getByText('✓ invoiced').waitFor()
  // An earlier step has already made an invoice for this customer, so this one is found by its
  // subject, the title of the work order.
  expect(await backend.sql(`select customer_id from invoices where subject = 'Jean’s tap'`)).toEqual([
    { customer_id: second!.id },
  ])
})
