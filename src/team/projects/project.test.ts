/*
 * Drives the project pages in a browser and compares what they show with what the database holds.
 * Each test gets a backend of its own and opens its pages on it. Direct SQL plays the part of
 * colleagues, customers or other devices, often after the page has read its data, so that the page
 * acts on something outdated. Some tests also hold a request back or lose its answer. Steps wait
 * for a visible text or a stored value before they go on, so the order of lines within a test
 * matters.
 */
import type { Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { firm, idOf, known } from '../../../backend/seed/world'
import { backendForTest } from '../../../tests/backend'
import { loseNextAnswer, openPage, PHONE } from '../../../tests/browser'

/**
 * Serves as the proof photo and, under other names, as the document that is uploaded.
 */
const photo = {
  name: 'wall.gif',
  mimeType: 'image/gif',
  buffer: Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64'),
}

// Two pages work on one backend here, the owner's in the office and the lead's on a phone. What
// either stores has to turn up at the other.
test('office and site share the papers and photos of a project, and its customer hears of them', async () => {
  const backend = await backendForTest()
  const { project } = known
  // The item is stored before either page opens, so both find it when they first read.
  await backend.sql(`insert into punch_items (employer, job_id, title) values ($1, $2, 'Caulk the tub')`, [
    firm,
    project.id,
  ])
  const office = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  const openProject = () => office.locator('.stages button', { hasText: project.name }).click()
  await openProject()
  await office.getByRole('button', { name: 'Documents' }).click()
  await office.locator('#note-form').getByRole('button', { name: 'Draft with AI' }).waitFor()
  // The space and the brackets are there on purpose: the download further down has to suggest this
  // very name.
  await office.setInputFiles('#doc-file', { ...photo, name: 'plan (rev 2).gif' })
  await office.getByRole('button', { name: 'Upload', exact: true }).click()
  await office.locator('#jd-doc-list', { hasText: 'plan (rev 2).gif' }).waitFor()

  const site = await openPage(backend, 'worker.html#view-crew', { as: 'lead', ...PHONE })
  // The wait starts before the tap, or a quick download could be over before anybody listens. The
  // file chooser and the popup below are awaited in the same way.
  const download = site.waitForEvent('download')
  await site.getByRole('button', { name: 'Save plan (rev 2).gif to device' }).tap()
  expect((await download).suggestedFilename()).toBe('plan (rev 2).gif')
  const chooser = site.waitForEvent('filechooser')
  await site.getByRole('button', { name: 'Mark Caulk the tub done with a proof photo' }).tap()
  await (await chooser).setFiles(photo)
  await site.getByRole('button', { name: 'Use this photo' }).tap()
  await site.getByRole('button', { name: 'Record of Caulk the tub' }).waitFor()

  // The project is left and opened again because its sections are read on opening. The photo from
  // the site was stored after the first time.
  await office.getByRole('button', { name: '← Back to jobs' }).first().click()
  await openProject()
  await office.getByRole('button', { name: 'Logs & photos' }).click()
  const full = office.waitForEvent('popup')
  await office.getByTitle('Punch done: Caulk the tub').click()
  await (await full).getByAltText('Punch done: Caulk the tub').waitFor()

  await office.getByRole('button', { name: 'Email to client' }).click()
  await office.fill('#dlg-email', 'site@stonegate.example')
  await office.locator('.dlg-ok').click()
  await office.getByText('✓ Weekly update emailed to site@stonegate.example').waitFor()
  // Sending the update also keeps the address with the project.
  const [stored] = await backend.sql('select weekly_update_email from private.jobs where id = $1', [project.id])
  expect(stored).toEqual({ weekly_update_email: 'site@stonegate.example' })

  await office.getByRole('button', { name: 'Change orders' }).click()
  await office.fill('#co-title', 'Hose bib')
  await office.fill('#co-amount', '450')
  await office.getByRole('button', { name: 'Add CO' }).click()
  const change = office.locator('#co-list tr', { hasText: 'Hose bib' })
  await change.getByRole('button', { name: 'Approve' }).click()
  await change.getByRole('button', { name: 'Bill' }).click()
  await office.locator('.dlg-ok').click()
  await change.getByText('billed').waitFor()
  // The invoice is found by the title of the change order in its lines, which are cast to text
  // because `like` compares text.
  const invoices = () =>
    backend.sql('select amount, status, customer_name from invoices where line_items::text like $1', ['%Hose bib%'])
  // The change order of 450 becomes a draft of 472.50, which is 5% or 22.50 more. The amount is a
  // string here, as the query doesn't cast it.
  expect(await invoices()).toEqual([{ amount: '472.50', status: 'draft', customer_name: 'Stonegate Custom Homes' }])
})

// Three things are checked in turn: a requirement that was added elsewhere, a punch item that was
// done elsewhere, and a progress that was typed but never saved.
test('what others did meanwhile stays, and what was typed and not saved is not shown as the project’s', async () => {
  const backend = await backendForTest()
  const { project } = known
  const [{ id }] = (await backend.sql(
    `insert into punch_items (employer, job_id, title) values ($1, $2, 'Caulk the tub') returning id`,
    [firm, project.id],
  )) as [{ id: string }]
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  const row = page.locator('#jobs-list [data-id]', { hasText: project.name })
  await row.locator('summary').click()
  const asked = row.getByLabel('Require a ticket')
  // The second option shows that the choices have been loaded. It only has to be attached, since
  // the options of a closed select don't count as visible.
  await asked.locator('option').nth(1).waitFor({ state: 'attached' })
  // The row was drawn before this, so the page doesn't know of `gas_b` when it adds its own
  // requirement.
  await backend.sql(`update private.jobs set required_specialties = '{gas_b}' where id = $1`, [project.id])
  await asked.selectOption('medical_gas')
  // A second button to remove one appears only once both requirements are listed.
  await row
    .getByRole('button', { name: /^Remove requirement/ })
    .nth(1)
    .waitFor()
  const [{ required_specialties }] = (await backend.sql('select required_specialties from private.jobs where id = $1', [
    project.id,
  ])) as [{ required_specialties: string[] }]
  // Had the page stored the list as it knew it, `medical_gas` would stand here alone.
  expect(required_specialties).toEqual(['gas_b', 'medical_gas'])

  const openProject = () => page.locator('.stages button', { hasText: project.name }).click()
  await openProject()
  const progress = await page.inputValue('#jd-progress')
  await page.fill('#jd-progress', '99')
  await page.getByRole('button', { name: 'Punch list' }).click()
  await page.locator('#punch-list', { hasText: 'Caulk the tub' }).waitFor()
  // The order of the keys counts: their values fill $2, $3 and $4 of the update below.
  const done = { status: 'done', done_by: idOf('lead'), done_photo: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=' }
  await backend.sql('update punch_items set status = $2, done_by = $3, done_photo = $4 where id = $1', [
    id,
    ...Object.values(done),
  ])
  // The page still offers the button, though the item is done in the database by now.
  await page.getByRole('button', { name: 'Mark done' }).click()
  await page.getByText('somebody else was faster').waitFor()
  // The lead and the photo are still the ones stored, so the late press of the owner has replaced
  // neither.
  expect(await backend.sql('select status, done_by, done_photo from punch_items where id = $1', [id])).toEqual([done])

  await page.getByRole('button', { name: '← Back to jobs' }).first().click()
  await openProject()
  // Opening a project forgets what the form was filled with, so `loadProjMeta` fills every field
  // again and the 99 is gone.
  expect(await page.inputValue('#jd-progress')).toBe(progress)
})

// Follows one form through three saves: the first is refused, the second is stored but its answer
// is lost, and the third builds on the second.
test('nobody writes over a contract or notes that others have changed since, unless they have read them', async () => {
  const backend = await backendForTest()
  const { id, name } = known.project
  await backend.sql(`update private.jobs set contract_value = 10000, notes = 'Gate 4471' where id = $1`, [id])
  // The values come in the order of the selected columns: first the contract, then the notes.
  const stored = async () =>
    Object.values((await backend.sql('select contract_value::int, notes from private.jobs where id = $1', [id]))[0]!)
  // The lost answer further down makes the browser log this error, which would otherwise be
  // unexpected.
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner', expectedErrors: /ERR_FAILED/ })
  await page.locator('.stages button', { hasText: name }).click()
  const [contract, notes, said] = ['#jd-contract', '#jd-notes', '#jd-msg'].map((field) => page.locator(field))
  const save = () => page.locator('#jd-stage').getByRole('button', { name: 'Save' }).click()
  // Read from the form because approved extra work counts towards the value shown, which may
  // therefore be more than the 10000 that is stored.
  const before = Number(await contract!.inputValue())
  await contract!.fill('12000')
  await notes!.fill('Ring twice')
  // The customer signs extra work while somebody types, and the page hears of it. Of the notes it hasn't heard yet.
  await backend.sql(
    `insert into private.change_orders (employer, job_id, title, amount, status) values ($1, $2, 'Hose bib', 450, 'approved')`,
    [firm, id],
  )
  // The page now reads the higher contract value, but leaves the 12000 in its field because that
  // is no longer what it had filled in.
  await page.evaluate(() => window.__reloadTeam!())
  // This comes after the reload, so only the check on saving can discover it.
  await backend.sql(`update private.jobs set notes = 'Gate 4472. Mind the dog.' where id = $1`, [id])
  await save()
  const now = `The contract value is $${(before + 450).toLocaleString('en-CA')}.00 now. The notes now say “Gate 4472. Mind the dog.”.`
  await expect
    .poll(() => said!.innerText())
    .toBe(`Not saved: somebody else has changed this meanwhile. ${now} Press Save again to put yours in its place.`)
  // The refusal holds for the whole save: the contract is unchanged too, not just the notes.
  expect(await stored()).toEqual([10000, 'Gate 4472. Mind the dog.'])
  // The update itself gets through. Only its answer is lost, so the page reports a failure
  // although the values are stored.
  await loseNextAnswer(page, '**/rest/v1/jobs*')
  await save()
  // The 12000 includes the approved extra work, which is taken off before storing. If the form
  // began at 10000, that leaves 12000 - 450 = 11550.
  await expect.poll(stored).toEqual([12000 - (before + 450 - 10000), 'Ring twice'])
  await expect.poll(() => said!.innerText()).toContain('the connection dropped')
  // Their own words aren't somebody else's.
  await notes!.fill('Ring twice, then wait')
  // `lookForOthers` noted "Ring twice" as known before it was sent. Without that, the unanswered
  // save would look like somebody else's change and be refused.
  await save()
  await expect.poll(() => said!.innerText()).toBe('Saved ✓')
  expect((await stored())[1]).toBe('Ring twice, then wait')
})

// The page hears of changes by itself here. Its own saved notes must not count as typed text that
// is kept, or sent again, after a colleague has replaced them.
test('what somebody has saved once doesn’t go over what others write later', async () => {
  const backend = await backendForTest()
  const { id, name } = known.project
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner', hearsNews: true })
  await page.locator('.stages button', { hasText: name }).click()
  const save = async () => {
    await page.locator('#jd-stage').getByRole('button', { name: 'Save' }).click()
    await expect.poll(() => page.innerText('#jd-msg')).toBe('Saved ✓')
  }
  await page.fill('#jd-notes', 'Gate 4472')
  await save()
  await backend.sql(`update private.jobs set notes = 'Mind the dog' where id = $1`, [id])
  // The field follows the colleague because it still holds what was last filled in. Waiting for
  // that makes sure that the next save starts from the new notes.
  await expect.poll(() => page.inputValue('#jd-notes')).toBe('Mind the dog')
  await page.fill('#jd-progress', '77')
  await save()
  const stored = 'select notes, progress::int from private.jobs where id = $1'
  // Only fields that differ from what the form was filled with are sent, so the second save
  // carries the progress and leaves the notes alone.
  expect(await backend.sql(stored, [id])).toEqual([{ notes: 'Mind the dog', progress: 77 }])
})

// Saving one price draws the list again while the next is half typed. The second price is
// therefore entered in two parts, one before the answer and one after it.
test('a price that is being typed stays while the one before it is saved', async () => {
  const backend = await backendForTest()
  await backend.sql(
    `insert into private.change_orders (employer, job_id, title, amount, status)
     values ($1, $2, 'Hose bib', 0, 'pending_field'), ($1, $2, 'Floor drain', 0, 'pending_field')`,
    [firm, known.project.id],
  )
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  await page.locator('.stages button', { hasText: known.project.name }).click()
  await page.fill('[aria-label="Price of Hose bib"]', '100')
  const later = page.getByLabel('Price of Floor drain')
  // Listening starts before the first price field is left, as leaving it is what sets off the
  // saving.
  const saved = page.waitForResponse((response) => /change_orders\?select=\*/.test(response.url()))
  // Selecting the text moves the focus here, and also makes the first key replace the 0.
  await later.selectText()
  await later.press('4')
  await saved
  await page.getByText('Needs pricing: 3').waitFor()
  // Together with the 4 from before the answer this makes 450. Had the field been filled anew in
  // between, the 4 would be lost.
  await later.pressSequentially('50')
  await later.press('Tab')
  // Sorted by amount, so the result doesn't depend on which of the two was stored first.
  const prices = () =>
    backend.sql(`select amount::float from private.change_orders where title in ('Hose bib', 'Floor drain') order by 1`)
  await expect.poll(prices).toEqual([{ amount: 100 }, { amount: 450 }])
})

// `store` takes the project and the typed texts before it waits for anything. The test opens
// another project during that wait to show that both still belong to the first.
test('the project is closed for which that was pressed, though another one is open by the time of the answer', async () => {
  const backend = await backendForTest()
  // All projects start open, so the query at the end finds just those that the page has closed.
  await backend.sql('update private.jobs set closed = false')
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  const openProject = (name: string) => page.locator('.stages button', { hasText: name }).click()
  await openProject(known.project.name)
  await page.getByRole('button', { name: 'Draws & closeout' }).click()
  await expect.poll(() => page.inputValue('#jd-customer')).not.toBe('')
  // Completing a project also stores what was typed, so this text shows whose form was sent.
  await page.fill('#jd-notes', 'Ring twice')
  // The promise hands over the request without answering it. Closing has to find the customer
  // first, so it stops at this point until the test lets it go on.
  const held = new Promise<Route>((resolve) => page.route('**/rest/v1/customers?*&id=in*', resolve, { times: 1 }))
  await page.getByRole('button', { name: 'Save & mark complete' }).click()
  const asked = await held
  await page.getByRole('button', { name: '← Back to jobs' }).first().click()
  await openProject('Altadore infill')
  await asked.continue()
  // Another project is on the screen by now, so the outcome is told in a toast that names its
  // project.
  await page.locator('.toast', { hasText: `${known.project.name}: Project marked complete ✓` }).waitFor()
  // One row proves both halves: the first project was closed with its notes, and the one that is
  // open now was not touched.
  expect(await backend.sql('select name, notes from private.jobs where closed')).toEqual([
    { name: known.project.name, notes: 'Ring twice' },
  ])
})

// Goes back and forth between two projects, with a change order begun in the first and a file
// chosen in each. An upload for the first is still under way meanwhile.
test('what was begun for a project waits there, and an upload is told for the project whose file it was', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  const openProject = (name: string) => page.locator('.stages button', { hasText: name }).click()
  const back = () => page.getByRole('button', { name: '← Back to jobs' }).first().click()
  await openProject(known.project.name)
  await page.fill('#co-title', 'Hose bib')
  await page.fill('#co-amount', '-50')
  // A negative price is refused and nothing is added, so the form keeps its title for the
  // corrected price.
  await page.getByRole('button', { name: 'Add CO' }).click()
  await page.getByText('Enter 0 or more in place of -50.').waitFor()
  await page.fill('#co-amount', '450')
  await page.getByRole('button', { name: 'Documents' }).click()
  await page.setInputFiles('#doc-file', { ...photo, name: 'plan.gif' })
  // Holds the request that records the document, so that the upload is unfinished when the project
  // is left.
  const held = new Promise<Route>((resolve) => page.route('**/rest/v1/project_docs*', resolve, { times: 1 }))
  await page.getByRole('button', { name: 'Upload', exact: true }).click()
  const asked = await held
  await back()
  await openProject('Altadore infill')
  // Gives undefined when no file is chosen.
  const file = () => page.locator('#doc-file').evaluate((field: HTMLInputElement) => field.files?.[0]?.name)
  // The second project starts with empty fields, although the page uses the same inputs for both.
  expect([await page.inputValue('#co-title'), await page.inputValue('#co-amount'), await file()]).toEqual([
    '',
    '',
    undefined,
  ])
  // Chosen before the first upload ends, so its success could wrongly clear this file.
  await page.setInputFiles('#doc-file', { ...photo, name: 'infill.gif' })
  await asked.continue()
  await page.locator('.toast', { hasText: `${known.project.name}: Uploaded ✓` }).waitFor()
  // The finished upload has neither emptied the field of the project on the screen nor written
  // into its message line.
  expect([await file(), await page.innerText('#doc-msg')]).toEqual(['infill.gif', ''])
  await back()
  await openProject(known.project.name)
  // The change order that was begun is back. The file isn't, because it has been uploaded.
  expect([await page.inputValue('#co-title'), await page.inputValue('#co-amount'), await file()]).toEqual([
    'Hose bib',
    '450',
    undefined,
  ])
  await back()
  await openProject('Altadore infill')
  expect(await file()).toBe('infill.gif')
  await page.getByRole('button', { name: 'Upload', exact: true }).click()
  await page.locator('#jd-doc-list', { hasText: 'infill.gif' }).waitFor()
  // The join tells under which project each file was stored, and the pattern picks out the two of
  // this test.
  const stored = await backend.sql(
    `select file_name, name from project_docs d join private.jobs j on j.id = job_id where file_name like '%.gif' order by 1`,
  )
  expect(stored).toEqual([
    { file_name: 'infill.gif', name: 'Altadore infill' },
    { file_name: 'plan.gif', name: known.project.name },
  ])
})

test('a draw on a project that somebody has deleted says so', async () => {
  const backend = await backendForTest()
  // Phase, warranty and status equal what the form would show for missing values. With null for
  // the warranty the form would show 12, and Save would find a change to store.
  const [{ id }] = (await backend.sql(
    `insert into private.jobs (employer, name, status, contract_value, progress, phase, warranty_months)
     values ($1, 'Garage', 'Active', 900, 50, 1, 12) returning id`,
    [firm],
  )) as [{ id: string }]
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  await page.locator('.stages button', { hasText: 'Garage' }).click()
  await page.getByRole('button', { name: 'Draws & closeout' }).click()
  await page.locator('#jd-draw', { hasText: 'Contract $900.00' }).waitFor()
  // The page still has the project on the screen and in its list.
  await backend.sql('delete from private.jobs where id = $1', [id])
  // There is nothing to save, and the projects are read anew.
  await page.locator('#jd-stage').getByRole('button', { name: 'Save' }).click()
  // The draw looks the project up in the list that the page holds, so that has to be read anew
  // before the button is pressed.
  await expect.poll(() => page.locator('.stages button', { hasText: 'Garage' }).count()).toBe(0)
  await page.getByRole('button', { name: 'Generate draw invoice' }).click()
  await page.getByText('This project no longer exists.').waitFor()
})

// The faulty field is tried twice: first with its own pane open, then with another pane in front
// of it.
test('a project is neither saved nor completed with a warranty that can’t be stored, wherever that stands', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  await page.locator('.stages button', { hasText: known.project.name }).click()
  await page.getByRole('button', { name: 'Draws & closeout' }).click()
  const months = page.locator('#jd-wmonths')
  await months.fill('1.5')
  await page.getByRole('button', { name: 'Save & mark complete' }).click()
  await page.getByText('Enter a whole number in place of 1.5.').waitFor()
  // Hides the pane of the warranty, while Save stays within reach.
  await page.getByRole('button', { name: 'Permits' }).click()
  await page.locator('#jd-stage').getByRole('button', { name: 'Save' }).click()
  // A hidden field can't take the focus, so `store` has to switch to the pane with the warranty
  // before the numbers are checked.
  await expect.poll(() => months.evaluate((field) => field === document.activeElement)).toBe(true)
  expect(await months.inputValue()).toBe('1.5')
  const stored = 'select closed, warranty_months from private.jobs where id = $1'
  // Neither press has stored anything. The null is what was there before, although the form shows
  // 12 months for it.
  expect(await backend.sql(stored, [known.project.id])).toEqual([{ closed: false, warranty_months: null }])
  await months.fill('18')
  await page.getByRole('button', { name: 'Save & mark complete' }).click()
  await page.getByText('Project marked complete ✓').waitFor()
  expect(await backend.sql(stored, [known.project.id])).toEqual([{ closed: true, warranty_months: 18 }])
})

test('a project that is on hold is at no risk, and still lacks the log of a day on which somebody was there', async () => {
  const backend = await backendForTest()
  const { id, name } = known.project
  // Work that is stalled puts the project at risk, which the test needs as its starting point.
  await backend.sql(
    `insert into private.change_orders (employer, job_id, title, status, work_stalled) values ($1, $2, 'Waits', 'pending', true)`,
    [firm, id],
  )
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  const risky = page.locator('#jobs-banners p', { hasText: 'At-risk' })
  // Seeing the name in the banner first gives the later count of 0 its meaning.
  await risky.getByText(name).waitFor()
  await backend.sql(`update private.jobs set status = 'On Hold' where id = $1`, [id])
  // In the evening of Calgary the demo's log of yesterday is one of today there.
  await backend.sql('delete from site_logs where job_id = $1', [id])
  // Somebody who clocked in today makes a log of today due, whether the project is on hold or not.
  await backend.sql('insert into time_entries (employer, worker, job_id, clock_in) values ($1, $2, $3, now())', [
    firm,
    idOf('crew'),
    id,
  ])
  await page.reload()
  const row = page.locator('#jobs-list [data-id]', { hasText: name })
  // `count()` doesn't wait, so the row has to show the new status before the banner is looked at.
  await row.getByText('On hold').waitFor()
  expect(await risky.getByText(name).count()).toBe(0)
  expect(await row.getByText('Missing site log').count()).toBe(1)
})

// An approval applies to the price that the page showed. If the stored one differs, it is refused
// and the new price is shown instead.
test('nobody approves extra work at a price that a colleague has changed meanwhile', async () => {
  const backend = await backendForTest()
  await backend.sql(
    `insert into private.change_orders (employer, job_id, title, amount, status) values ($1, $2, 'Hose bib', 100, 'pending_field')`,
    [firm, known.project.id],
  )
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner' })
  await page.locator('.stages button', { hasText: known.project.name }).click()
  const approve = page.locator('#co-list tr', { hasText: 'Hose bib' }).getByRole('button', { name: 'Approve' })
  await approve.waitFor()
  // The page still shows 100 when Approve is pressed.
  await backend.sql(`update private.change_orders set amount = 900 where title = 'Hose bib'`)
  await approve.click()
  await page.getByText('somebody else was faster').waitFor()
  // After the refusal the field holds the colleague's price, so a second press is made in
  // knowledge of it.
  await expect.poll(() => page.inputValue('[aria-label="Price of Hose bib"]')).toBe('900')
  await page.fill('[aria-label="Price of Hose bib"]', '950')
  // Pressed straight from the price field: the 950 has to be stored as well as the approval.
  await approve.click()
  const stored = () => backend.sql(`select amount::float, status from private.change_orders where title = 'Hose bib'`)
  await expect.poll(stored).toEqual([{ amount: 950, status: 'approved' }])
})

// Follows one draw from its amount through a lost answer to a second press, and then lowers the
// contract below what was drawn.
test('a draw asks for what is done of the contract, and tells which other invoices name the project', async () => {
  const backend = await backendForTest()
  await backend.sql('update private.jobs set contract_value = 90000, progress = 100 where id = $1', [known.project.id])
  const deposit = { owner: firm, job_id: known.project.id, number: 'DEP-1', subject: 'Deposit', amount: 5000 }
  await backend.client('bookkeeper').from('invoices').insert(deposit)
  const page = await openPage(backend, 'dashboard.html#view-team-jobs', { as: 'owner', expectedErrors: /ERR_FAILED/ })
  await page.locator('.stages button', { hasText: known.project.name }).click()
  await page.getByRole('button', { name: 'Draws & closeout' }).click()
  // The deposit isn't taken off the draw: of 90,000.00 there were 40,250.00 billed before. The
  // figures below do count it, so 5,000.00 less is outstanding.
  await page.getByText('bill up to current progress (100%): $49,750.00').waitFor()
  await page.getByText(/^Other invoices for this job: DEP-1 \(\$5,000\.00\)/).waitFor()
  await page.locator('#jd-pnl-figures .tile', { hasText: 'Outstanding' }).getByText('$44,750.00').waitFor()
  await page.locator('#jobs-list tr', { hasText: 'Billed $45,250.00 · Out $44,750.00' }).waitFor({ state: 'attached' })
  // The invoice is made, but the page doesn't learn of it.
  await loseNextAnswer(page, '**/rpc/draw_progress')
  await page.getByRole('button', { name: 'Generate draw invoice' }).click()
  await page.getByText('the connection dropped').waitFor()
  // The projects are read again after an error too, which shows that the draw was stored.
  await page.getByText('bill up to current progress (100%): $0.00').waitFor()
  // Nothing is left to bill, yet the press goes through because the id of the unanswered invoice
  // is still kept. Sending it again gives that invoice, not a second one.
  await page.locator('[data-do="draw"]:not([aria-busy])').click()
  await page.getByText(/^Draft draw invoice INV-\d+ for \$49,750.00/).waitFor()
  // The answer has arrived this time and the kept id is given up, so another press is refused.
  await page.getByRole('button', { name: 'Generate draw invoice' }).click()
  await page.getByText('Nothing new to bill').waitFor()
  await page.fill('#jd-contract', '60000')
  await page.getByRole('button', { name: 'Save', exact: true }).first().click()
  // The new contract alone would allow no more than 60,000.00, so the larger sum already drawn is
  // what counts as billed.
  await page.getByText(/Contract \$60,000.00 · billed to date \$90,000.00/).waitFor()
})

// Walks through the trade app on a phone: the actions of a project, the form that adds one, the
// opened project and the tabs.
test('what the trade app offers on a project leads somewhere', async () => {
  const page = await openPage(await backendForTest(), 'trade-app.html', { as: 'owner', ...PHONE })
  const row = page.locator('#jobs-list [data-id]', { hasText: known.project.name })
  for (const [action, heading] of [
    ['Budgets & margins', `Labour budget — ${known.project.name}`],
    ['Activity', 'Activity history'],
  ] as const) {
    await row.getByRole('button', { name: 'Actions for' }).tap()
    await page.locator('.sheet').getByText(action).tap()
    await page.getByRole('heading', { name: heading }).waitFor()
    // Closes what the action opened, so that the row can be tapped for the next one.
    await page.keyboard.press('Escape')
  }
  await page.locator('#fold-label').tap()
  await page.fill('#jb-gc', 'Stonegate')
  await page.getByRole('option', { name: /^Stonegate Custom Homes/ }).waitFor()
  // The name was typed only to see the suggestion, and the project is added without it.
  await page.fill('#jb-gc', '')
  await page.fill('#job-name', 'Bathroom renovation')
  // The kind of work is filled in from the name alone; nobody has chosen it.
  await expect.poll(() => page.inputValue('#jb-worktype')).not.toBe('')
  await page.getByRole('button', { name: 'Add project' }).tap()
  await page.getByText('Job added ✓').waitFor()
  // The next one is of another kind.
  expect(await page.inputValue('#jb-worktype')).toBe('')
  await page.locator('.stages button', { hasText: known.project.name }).tap()
  await page.getByRole('button', { name: 'Email to client' }).waitFor()
  // The button awaited above shows that the project is open, so a count of 0 means that these
  // aren't offered here.
  expect(await page.getByRole('button', { name: /warranty|Equipment/ }).count()).toBe(0)
  await page.getByRole('button', { name: '← Back to jobs' }).first().tap()
  await row.getByRole('button', { name: 'Actions for' }).waitFor()
  // The message about the added project doesn't come back with the list.
  expect(await page.getByText('Job added ✓').count()).toBe(0)

  // Changes to another tab and back, after which the projects have to be listed as before.
  await page.getByRole('button', { name: 'Crew', exact: true }).tap()
  await page.locator('#workers-list [data-id]').first().waitFor()
  await page.getByRole('button', { name: 'Jobs', exact: true }).tap()
  await row.getByRole('button', { name: 'Actions for' }).waitFor()
})
