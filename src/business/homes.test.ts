/*
 * Runs two choosers in a browser page against a test backend, one for jobs and one for people,
 * each filled into a plain select. Short lists stay options of that select, while long ones turn
 * into a combobox with suggestions whose pick is still written to the select, so the tests compare
 * the visible text with the select's value. One backend serves the whole run and its rows pile up.
 * The first test expects an exact list of jobs and therefore has to run before the second adds
 * 3001.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { secondFirm } from '../../backend/seed/world'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

/** A form that chooses a job, and says what it holds. */
async function openForm(): Promise<Page> {
  // The submit button matters: Enter in the field would send this form if the chooser let it
  // through.
  const markup = `<main><h1>Try</h1><form><div class="field"><label for="job">Job</label><select id="job"></select></div>
    <button class="btn">Save</button></form></main>`
  const page = await workbench(backend, { as: 'owner', markup })
  // The callback runs in the page and sees nothing of this scope, so the business goes in as an
  // argument.
  await page.evaluate(async (business) => {
    await load('/src/business/index.ts')
    const { offerJobs } = (await load('/src/business/jobs/choices.ts')) as typeof import('./jobs/choices')
    await offerJobs(document.querySelector('select'), business, { none: 'No job', ended: 'Closed jobs' })
  }, secondFirm)
  return page
}

const listed = (page: Page) => page.locator('select option').allTextContents()
const held = async (page: Page) => {
  // The id is compared as text, so whatever string the select holds can be looked up without a
  // cast; a value that fits no job gives undefined.
  const [job] = await backend.sql('select name from jobs where id::text = $1', [await page.inputValue('select')])
  return job?.name
}
const found = (page: Page) => page.locator('.suggestions [role=option]')

test('a few are listed; what is made, renamed or closed on the page is there by itself, and equal names are told apart', async () => {
  await backend.sql(`insert into jobs (employer, name, active) values ($1, 'Barn', true), ($1, 'Old shed', false)`, [
    secondFirm,
  ])
  const page = await openForm()
  expect(await listed(page)).toEqual(['No job', 'Barn', 'Old shed'])
  expect(await page.locator('optgroup').getAttribute('label')).toBe('Closed jobs')
  await page.selectOption('select', 'Barn')
  await page.evaluate(async (employer) => {
    await window.WF.supa.from('jobs').insert({ employer, name: 'Attic' })
    await window.WF.supa.from('jobs').update({ name: 'Great barn' }).eq('name', 'Barn')
  }, secondFirm)
  await expect.poll(() => listed(page)).toEqual(['No job', 'Attic', 'Great barn', 'Old shed'])
  expect(await held(page)).toBe('Great barn')
  await page.evaluate(async (employer) => {
    const cellar = (customer_name: string) => ({ employer, name: 'Cellar', customer_name })
    await window.WF.supa.from('jobs').insert([cellar('Ada Moss'), cellar('Lee Hart')])
  }, secondFirm)
  // Only options whose name isn't unique carry a `label`, which adds the customer; their text
  // stays the bare name, as the check below shows.
  const labels = () =>
    page.locator('select option[label]').evaluateAll((all) => all.map((one) => one.getAttribute('label')))
  await expect.poll(async () => (await labels()).sort()).toEqual(['Cellar · Ada Moss', 'Cellar · Lee Hart'])
  expect(await listed(page)).toContain('Cellar')
})

test('many are searched in the same place, by keyboard as in a list', async () => {
  // Visit 1 is an hour old and Visit 3000 is 3000 hours old, so the jobs searched for below lie
  // far down a list that starts with the newest.
  await backend.sql(
    `insert into jobs (employer, name, customer_name, created_at)
     select $1, 'Visit ' || n, 'Customer ' || n, now() - n * interval '1 hour' from generate_series(1, 3000) n`,
    [secondFirm],
  )
  await backend.sql(`insert into jobs (employer, name) values ($1, 'Newest project')`, [secondFirm])
  const page = await openForm()
  const field = page.getByRole('combobox', { name: 'Job' })
  await field.click()
  await expect.poll(() => found(page).first().textContent()).toMatch('Newest project')
  await expectAccessible(page)
  await found(page).first().click()
  expect([await field.inputValue(), await held(page)]).toEqual(['Newest project', 'Newest project'])

  // Tab takes the first match, and Enter doesn't send the form with what was chosen before.
  await field.fill('customer 2999')
  // Sending the form would load the page anew, and the suggestion awaited next would never show.
  await page.keyboard.press('Enter')
  await found(page).getByText('Visit 2999').waitFor()
  await page.keyboard.press('Tab')
  expect([await field.inputValue(), await held(page)]).toEqual(['Visit 2999', 'Visit 2999'])

  // Whoever types fast doesn't wait for the list.
  await field.fill('customer 1234')
  // Tab comes before any suggestion is awaited, so the name is polled for: the match is taken once
  // the search answers.
  await page.keyboard.press('Tab')
  await expect.poll(() => field.inputValue()).toBe('Visit 1234')
  expect(await held(page)).toBe('Visit 1234')

  // What finds nothing is no choice; what stands there is what is held.
  await field.fill('nowhere')
  await page.getByText('No match.').waitFor()
  await page.locator('h1').click()
  await expect.poll(() => field.inputValue()).toBe('Visit 1234')
  // An emptied field is a choice too, unlike text that finds nothing: it clears the select.
  await field.fill('')
  await page.keyboard.press('Tab')
  expect([await field.inputValue(), await page.inputValue('select')]).toEqual(['', ''])

  // Deleted elsewhere on the page, it is chosen no longer.
  await field.fill('customer 777')
  await page.keyboard.press('Tab')
  await expect.poll(() => held(page)).toBe('Visit 777')
  // The query is sent only once `then` is called, and `void` returns without waiting for it.
  await page.evaluate(() => void window.WF.supa.from('jobs').delete().eq('name', 'Visit 777').then())
  await expect.poll(() => field.inputValue()).toBe('')
  expect(await page.inputValue('select')).toBe('')
})

test('of two people of one name nobody is chosen by their name alone, and the page says in its words who is who', async () => {
  // Rows 1 and 2 share a name and differ by trade; the other 118 make the list long enough to be
  // searched.
  await backend.sql(
    `insert into private.profiles (id, role, employer, managed, full_name, trade)
     select gen_random_uuid(), 'worker', $1, true, case when n > 2 then 'Worker ' || n else 'Marc Tremblay' end,
       case n when 1 then 'Roofer' else 'Plumber' end from generate_series(1, 120) n`,
    [secondFirm],
  )
  const markup = `<main><h1>Try</h1><label for="who">Who</label><select id="who"></select></main>`
  const page = await workbench(backend, { as: 'owner', markup, expectedErrors: /translation/ })
  await page.evaluate(async (business) => {
    localStorage.setItem('wrenfold_lang', 'fr')
    await load('/src/shell/i18n/office.ts')
    await load('/src/business/index.ts')
    const { offerCrew } = (await load('/src/business/people/choices.ts')) as typeof import('./people/choices')
    await offerCrew(document.querySelector('select'), business)
  }, secondFirm)
  const field = page.getByRole('combobox', { name: 'Who' })
  await field.fill('Marc Tremblay')
  await expect.poll(() => found(page).allTextContents()).toHaveLength(2)
  expect((await found(page).allTextContents()).sort()).toEqual(['Marc Tremblay · Couvreur', 'Marc Tremblay · Plombier'])
  // Leaving the field with a name that fits two people empties it instead of taking the first
  // match.
  await page.locator('h1').click()
  await expect.poll(() => field.inputValue()).toBe('')
  expect(await page.inputValue('select')).toBe('')

  await field.fill('Marc Tremblay')
  await found(page).getByText('Couvreur').click()
  expect(await field.inputValue()).toBe('Marc Tremblay · Couvreur')
})
