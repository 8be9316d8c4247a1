import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

const row = (name: string, trade: string) =>
  `<tr><td><b>${name}</b></td><td>${trade}</td><td class="num">$5.00</td><td><button>Edit</button></td></tr>`
const ROWS = [
  '<tr class="grp-hd"><td colspan="4">March</td></tr>',
  row('Osei  Dental', 'Plumbing'),
  row('Whitlock', 'Heating'),
  row('=cmd()', 'Plumbing'),
  row('Tamarack', '—'),
  '<tr data-nohit><td colspan="4">Only the newest are shown.</td></tr>',
]
const MARKUP = `<main class="main"><section class="view active" id="view-jobs"><p id="intro" style="display:flex">Jobs</p>
  <div class="panel" id="sheet"><form id="new-job"><input type="hidden"><input id="job-name"></form></div>
  <div class="panel"><table><thead><tr><th>Customer</th><th>Trade</th><th>Owed</th><th>Actions</th></tr></thead>
  <tbody id="jobs">${ROWS.join('')}</tbody></table></div></section></main>`

test('a list is narrowed by chips and search and exported as it is shown', async () => {
  const page = await workbench(backend, { markup: MARKUP })
  await page.evaluate(async () => {
    await load('/src/business/index.ts')
    const { mountChipFilter, mountListSearch } = window.WF
    const chips = {
      listId: 'jobs',
      valueOf: (line: HTMLElement) => line.children[1]!.textContent,
      allLabel: 'All trades',
    }
    mountChipFilter(chips)
    mountChipFilter(chips)
    mountListSearch({ listId: 'jobs', exportName: 'jobs' })
  })
  const shown = () => page.locator('#jobs tr:visible td:first-child').allInnerTexts()
  const chips = () => page.locator('#jobs-chipbar button').allInnerTexts()
  expect(await chips()).toEqual(['All trades', 'Heating (1)', 'Plumbing (2)'])
  await expectAccessible(page, '.panel:has(#jobs)')
  await page.click('text=Plumbing (2)')
  expect(await shown()).toEqual(['March', 'Osei Dental', '=cmd()', 'Only the newest are shown.'])
  await page.fill('#jobs-searchbar input', 'OSEI')
  expect(await shown()).toEqual(['March', 'Osei Dental', 'Only the newest are shown.'])

  await page.fill('#jobs-searchbar input', '')
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('text=Export CSV')])
  expect(download.suggestedFilename()).toMatch(/^jobs-\d{4}-\d\d-\d\d\.csv$/)
  expect(await readFile(await download.path(), 'utf8')).toBe(
    '"Customer","Trade","Owed"\n"Osei Dental","Plumbing","$5.00"\n"\'=cmd()","Plumbing","$5.00"',
  )

  // The owner draws the list anew: the search stays, a chip that is gone falls back to all.
  await page.fill('#jobs-searchbar input', 'whit')
  await page.evaluate((rows) => (document.getElementById('jobs')!.innerHTML = rows), ROWS[2]! + ROWS[4])
  await expect.poll(shown).toEqual(['Whitlock'])
  expect(await chips()).toEqual(['All trades', 'Heating (1)'])
  await page.click('text=Heating (1)')
  await page.fill('#jobs-searchbar input', 'tamarack')
  expect(await page.innerText('#jobs-searchbar [role=status]')).toBe('No matches.')
})

test('a form opens as a page of its own and gives the view back as it was', async () => {
  const page = await workbench(backend, { markup: MARKUP })
  await page.evaluate(async () => {
    await load('/src/business/index.ts')
    window.WF.formPage({ formId: 'new-job', label: '+ New job', backLabel: 'Back to jobs' })
  })
  expect(await page.isVisible('#new-job')).toBe(false)
  await page.click('text=+ New job')
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('job-name')
  expect([await page.isVisible('#intro'), await page.isVisible('#jobs')]).toEqual([false, false])
  await page.click('text=← Back to jobs')
  expect(await page.evaluate(() => document.getElementById('intro')!.style.display)).toBe('flex')
  expect([await page.isVisible('#new-job'), await page.isVisible('#jobs')]).toEqual([false, true])
})
