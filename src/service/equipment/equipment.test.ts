/*
 * Follows tools through the office's and the crew's pages and compares what the pages show with
 * what the database holds. The first test is one long story in which two pages and direct changes
 * in the database get in each other's way. The others cover codes that several tools share, and
 * tools that go to a job without a holder. All of them use one backend, so rows that one test
 * leaves behind are there for the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { choose, loseNextAnswer, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
})
afterAll(() => backend?.close())

test('a tool is registered, taken by its code on a phone, and seen with its holder', async () => {
  // Calls of move_equipment go wrong here on purpose: one is refused because the tool has already
  // moved, and the answer to another is lost.
  const office = await openPage(backend, 'dashboard.html#view-equipment', {
    as: 'owner',
    expectedErrors: /move_equipment/,
  })
  const view = office.locator('#view-equipment')
  await view.getByRole('button', { name: 'Add equipment' }).click()
  const dialog = office.locator('dialog[open]')
  await dialog.getByLabel('Name').fill('Pipe camera')
  await dialog.getByLabel('Serial / asset tag').fill('BE-077')
  await dialog.getByLabel('Purchase cost').fill('1250.5')
  // The picture is made in memory, so the test needs no file on the disk.
  await dialog.locator('input[type="file"]').setInputFiles({
    name: 'camera.png',
    mimeType: 'image/png',
    buffer: Buffer.from(
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
      'base64',
    ),
  })
  // The form is sent only once the picture shows in it, because the card is expected to carry it
  // afterwards.
  await dialog.locator('.dlg-photo:visible').waitFor()
  await dialog.getByRole('button', { name: 'Add' }).click()
  const card = view.locator('li', { hasText: 'Pipe camera' })
  await card.getByText('Available').waitFor()
  await card.locator('img[src*="sign"]').waitFor()

  // The crew works in a page of its own. The office page isn't refreshed meanwhile, and the
  // refused check-out further down depends on that.
  const phone = await openPage(backend, 'worker.html#view-my-gear', { as: 'crew', ...PHONE })
  const gear = phone.locator('#view-my-gear')
  // The code is typed in small letters below though it was registered in capitals, so the search
  // has to ignore case.
  await gear.getByRole('button', { name: 'Scan a tool' }).click()
  // A browser that reads no codes asks for them.
  await phone.locator('dialog[open] input').fill('be-077')
  await phone.locator('dialog[open] .dlg-ok').click()
  await gear.locator('li', { hasText: 'Pipe camera' }).getByRole('button', { name: 'Return this' }).waitFor()
  await expectAccessible(phone, '#view-my-gear')

  // The office still sees it on the shelf, and can't give it away a second time.
  await card.getByRole('button', { name: 'Check out' }).click()
  await dialog.getByLabel('To crew member').selectOption(idOf('lead'))
  await dialog.getByRole('button', { name: 'Check out' }).click()
  await dialog.getByText('somebody else has moved this item').waitFor()
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  // Only a fresh reading tells the office who took the tool. The steps after it need the card to
  // name the holder.
  await view.getByRole('button', { name: 'Refresh the equipment list' }).click()
  await card.getByText('With Sam Okafor').waitFor()
  await choose(card, 'Edit')
  // Somebody else changes something meanwhile.
  await backend.sql(`update private.equipment set location = 'Truck 3' where identifier = 'BE-077'`)
  // The form was opened before the location changed, so it knows nothing of Truck 3. Saving the
  // new name must not put the old location back, which the query further down checks.
  await dialog.getByLabel('Name').fill('Pipe camera, 60 m')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await card.getByText('Pipe camera, 60 m').waitFor()
  await choose(card, 'Service')
  await dialog.getByText('it stays with Sam Okafor').waitFor()
  await dialog.getByLabel('Next service due').fill('2031-05-04')
  // The next answer gets lost on its way to the page, yet the save has to end with the new date on
  // the card. The history below expects a single entry for this service, so a repeated call must
  // not be logged twice.
  await loseNextAnswer(office, /move_equipment/)
  await dialog.getByRole('button', { name: 'Save' }).click()
  await card.getByText('May 4, 2031').waitFor()
  // A service that leaves the status alone keeps the tool in use and with its holder. The location
  // shows that the change made from outside has survived.
  expect(
    await backend.sql(`select location, status, assigned_to from private.equipment where identifier = 'BE-077'`),
  ).toEqual([{ location: 'Truck 3', status: 'in_use', assigned_to: idOf('crew') }])
  await choose(card, 'Service')
  await dialog.getByLabel('Status').selectOption('maintenance')
  await dialog.getByLabel('What was done').fill('Lens cracked')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await card.getByText('Maintenance').waitFor()
  await choose(card, 'History')
  await dialog.locator('li').first().waitFor()
  // The list has to hold exactly these four entries, the latest first. The change of name adds
  // none, and both services still name the holder, even the one that puts the tool into
  // maintenance.
  expect((await dialog.locator('li').allTextContents()).map((entry) => entry.replace(/\s+/g, ' ').trim())).toEqual([
    expect.stringMatching(/Service → Sam Okafor .* · Lens cracked/),
    expect.stringMatching(/Service → Sam Okafor/),
    expect.stringMatching(/Checked out → Sam Okafor/),
    expect.stringMatching(/Added .* · Pipe camera/),
  ])
})

test('of several tools with one code, a scan returns the one in hand, and else takes a free one', async () => {
  // The codes differ only in capitals, so all three answer to the same scan. One saw is in
  // maintenance, one is free and one is with the crew member who scans.
  await backend.sql(
    `insert into private.equipment (employer, name, identifier, status, assigned_to)
     values ($1, 'Saw 1', 'Twin', 'maintenance', null), ($1, 'Saw 2', 'TWIN', 'available', null), ($1, 'Saw 3', 'twin', 'in_use', $2)`,
    [firm, idOf('crew')],
  )
  const phone = await openPage(backend, 'worker.html#view-my-gear', { as: 'crew', ...PHONE })
  const saws = async () =>
    (await backend.sql(`select status from private.equipment where name like 'Saw _' order by name`)).map(
      ({ status }) => status,
    )
  // The first scan finds Saw 3 in hand and returns it. By the second nothing is in hand and two
  // saws are free, and Saw 2 is taken. Saw 1 is in maintenance and stays untouched both times.
  for (const expected of [
    ['maintenance', 'available', 'available'],
    ['maintenance', 'in_use', 'available'],
  ]) {
    await phone.getByRole('button', { name: 'Scan a tool' }).click()
    await phone.locator('dialog[open] input').fill('twin')
    await phone.locator('dialog[open] .dlg-ok').click()
    await expect.poll(saws).toEqual(expected)
  }
})

test('tools go to a job and come back from it', async () => {
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  // The function is published by a script of the page, so calling it before it is there would
  // fail.
  await page.waitForFunction(() => window.WF.equipForJob)
  const [job] = await backend.sql(`select id, name from private.jobs where name = 'Altadore infill'`)
  const dialog = page.locator('dialog[open]')
  await page.evaluate((site) => window.WF.equipForJob!(site as { id: string }, window.__effTenant), job)
  await dialog.getByText('No equipment is out on this job yet.').waitFor()
  await dialog.getByLabel('Tool').selectOption(idOf('equipment Core drill'))
  await dialog.getByRole('button', { name: 'Assign' }).click()
  // A tool on a job needs no holder, and the list has to say so instead of leaving the place
  // blank.
  await dialog.getByText('no one (on the job)').waitFor()
  const stored = () =>
    backend.sql(`select status, assigned_job from private.equipment where id = $1`, [idOf('equipment Core drill')])
  expect(await stored()).toEqual([{ status: 'in_use', assigned_job: job!.id }])
  await dialog.getByRole('button', { name: 'Return' }).click()
  await dialog.getByText('No equipment is out on this job yet.').waitFor()
  // Returning the tool has to clear the job as well as the status, or it would still count as out
  // on that job.
  expect(await stored()).toEqual([{ status: 'available', assigned_job: null }])
})
