/*
 * Drives lists and a form view in browser pages and checks what a person would see there, from
 * narrowed rows to a downloaded file. One backend serves the whole run, while each test asks
 * `workbench` for a page with just the markup it needs. Modules are loaded inside the page, so
 * code passed to `page.evaluate` gets outside values as arguments or through `window`. The amounts
 * test writes to the shared database, and its deletions stay in place for whatever runs after it.
 */
import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/**
 * The inline `display:flex` and the hidden first input both matter: the last test checks that the
 * style comes back and that focus skips to `job-name`.
 */
const MARKUP = `<main class="main"><section class="view active" id="view-jobs"><p id="intro" style="display:flex">Jobs</p>
  <div class="panel" id="sheet"><form id="new-job"><input type="hidden"><input id="job-name"></form></div>
  <div class="panel"><table><tbody id="jobs"><tr><td>Osei Dental</td></tr></tbody></table></div></section></main>`

test('rows that a page holds are narrowed, sorted, grouped and exported', async () => {
  const markup = `<main class="main"><div class="panel"><table><thead></thead><tbody id="tools"></tbody></table></div></main>`
  const page = await workbench(backend, { markup })
  await page.evaluate(async () => {
    await load('/src/business/index.ts')
    const { heldTable } = await load('/src/core/lists/held.ts')
    // Rows 240 to 249 are out, which makes ten, and even rows have no price. The names hold two
    // spaces, which a cell shows as one but the export keeps.
    const rows = Array.from({ length: 250 }, (_, at) => ({
      id: `t${at}`,
      name: at === 7 ? 'R&D <saw> 7' : `Saw  ${at}`,
      price: at % 2 ? at : null,
      state: at < 240 ? 'in' : 'out',
    }))
    const list = heldTable({
      body: 'tools',
      called: 'tools',
      columns: [
        { head: 'Tool', text: ({ name }: { name: string }) => name, sort: 'name' },
        { head: 'Price', text: ({ price }: { price: number | null }) => price, as: 'num', sort: 'price' },
      ],
      search: 'Search tools…',
      chips: (state: string) => state.toUpperCase(),
      empty: 'No tools yet.',
      groups: { out: 'On site' },
    })
    // Kept on `window` because a later `evaluate` call shares no variables with this one.
    Object.assign(window, { list, rows })
    list.show(rows)
  })
  const first = () => page.locator('#tools [data-id] td:first-child').first().innerText()
  const count = () => page.locator('#tools [data-id]').count()
  const heads = () => page.locator('#tools .grp-hd').allInnerTexts()
  expect(await page.locator('.chips button').allInnerTexts()).toEqual(['All', 'IN (240)', 'OUT (10)'])
  await expectAccessible(page, '.panel')
  expect(await count()).toBeLessThan(250)
  // Printing needs all rows in the page, so this event makes the list draw those it had held back.
  await page.evaluate(() => window.dispatchEvent(new Event('beforeprint')))
  expect([await count(), await heads()]).toEqual([250, ['On site · 10']])

  // Tools without a price are the last on the way up.
  await page.click('thead >> text=Price')
  // The second press turns the order upwards. The group "On site" stands on top, and its row 240
  // has no price, so 241 comes first rather than 1.
  await page.click('thead >> text=Price')
  expect([await first(), await page.getAttribute('th.num', 'aria-sort')]).toEqual(['Saw 241', 'ascending'])
  // Finds row 24 and rows 240 to 249, eleven in all, although the query has one space where the
  // names have two.
  await page.fill('[type=search]', 'saw 24')
  expect([await count(), await heads()]).toEqual([11, ['On site · 10']])
  await page.click('text=OUT (10)')
  // The wait for the download starts before the click, or a quick download could be missed. Ten
  // rows and the heads make eleven lines, still sorted by price.
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('text=Export CSV')])
  const lines = (await readFile(await download.path(), 'utf8')).split('\n')
  expect([lines.length, lines[0], lines[1]]).toEqual([11, '"Tool","Price"', '"Saw  241","241"'])

  // The last one that is out comes back: nobody is left with an empty list.
  await page.evaluate(() => {
    const { list, rows } = window as unknown as { list: { show(rows: unknown[]): void }; rows: { state: string }[] }
    list.show(rows.filter(({ state }) => state === 'in'))
  })
  // The chip falls back to "All" but the search for "saw 24" stays, which leaves row 24 alone.
  expect([await count(), await page.locator('[aria-pressed=true]').innerText()]).toEqual([1, 'All'])
  await page.fill('[type=search]', 'r&d <SAW>')
  expect(await page.locator('#tools [data-id]').allInnerTexts()).toEqual([expect.stringContaining('R&D <saw> 7')])
  await page.fill('[type=search]', 'hammer')
  expect(await page.innerText('#tools')).toBe('No matches.')
})

test('an amount is found as lists show it, whatever the currency and language, and so is a text with a dollar sign', async () => {
  // Clears the firm's seeded invoices, so that the numbers found can be compared exactly.
  await backend.sql('delete from invoices where owner = $1', [otherFirm])
  // E costs 50 so that "$50 off" would wrongly find it if the sign were taken off; with text on
  // both sides of the number the search goes out unchanged and finds D.
  await backend.sql(
    `insert into invoices (owner, number, amount, subject) values ($1, 'A', 86.42, null), ($1, 'B', 1086.5, null),
       ($1, 'C', 123456, null), ($1, 'D', 1, 'Gift card of $70, or $50 off'), ($1, 'R78', 2, 'Lamp'),
       ($1, 'E', 50, null)`,
    [otherFirm],
  )
  const page = await workbench(backend, { as: 'admin', markup: '<main></main>' })
  const found = (sign: string, search: string) =>
    page.evaluate(
      async ([owner, ccy, text]) => {
        const { stored } = await load('/src/core/lists/portions.ts')
        window.__ccy = ccy
        const lists = ['list_invoices', 'list_all_invoices'].map((list) => stored(list)(owner, { search: text }))
        return (await Promise.all(lists)).map(({ rows }) => rows.map(({ number }: { number: string }) => number).join())
      },
      [otherFirm, sign, search] as const,
    )
  // The fourth value is what the list of all finds, where that differs: D turns up by its subject
  // in the first list alone. "₹1,23,456.00" is sent as 123456.00, and "R78" as 78 because R is the
  // currency there, which still finds number R78.
  for (const [sign, search, number, everywhere = number] of [
    ['$', '$86.42', 'A'],
    ['$', '86,42 $', 'A'],
    ['$', '$1,086.50', 'B'],
    ['€', '€1.086,50', 'B'],
    ['kr ', 'kr 1\u202f086,50', 'B'],
    ['$', 'R$ 1.086,50', 'B'],
    ['CHF ', 'CHF 1’086.50', 'B'],
    ['₹', '₹1,23,456.00', 'C'],
    ['$', '$70', 'D', ''],
    ['$', 'card of $70', 'D', ''],
    ['$', '$50 off', 'D', ''],
    ['$', '१२.५०', ''],
    ['R', 'R78', 'R78'],
    ['$', '$', 'D', ''],
  ] as const) {
    // The search stands on both sides so that a failure names its case.
    expect([search, ...(await found(sign, search))]).toEqual([search, number, everywhere])
  }
})

test('a long list is there before its records are counted', async () => {
  const markup = `<main class="main"><div class="panel" id="view-tools"><table><thead></thead><tbody id="tools"></tbody></table></div></main>`
  const page = await workbench(backend, { markup })
  await page.evaluate(async () => {
    await load('/src/business/index.ts')
    const { table } = await load('/src/core/lists/table.ts')
    const list = table({
      id: 'view-tools',
      ofRecord: true,
      body: 'tools',
      called: 'tools',
      counted: 'apart',
      // Called once for the rows and again, with `counted`, for the numbers on the chips. The
      // second answer is held until the `count` event; if opening waited for it, `list.open` would
      // never finish.
      source: async (_business: string, { counted }: { counted?: boolean }) => {
        if (counted) await new Promise((done) => window.addEventListener('count', done))
        return { rows: counted ? [] : [{ id: 't1', name: 'Saw' }], next: null, counts: counted ? { out: 7000 } : null }
      },
      columns: [{ head: 'Tool', text: ({ name }: { name: string }) => name }],
      chips: [{ name: 'out', label: 'Out' }],
      empty: 'None.',
    })
    await list.open('b1')
  })
  const chips = () => page.locator('.chips button').allInnerTexts()
  expect([await page.innerText('#tools'), await chips()]).toEqual(['Saw', ['All', 'Out']])
  await page.evaluate(() => window.dispatchEvent(new Event('count')))
  // The counts arrive some time after the event, so the chips are polled.
  await expect.poll(chips).toEqual(['All', 'Out (7,000)'])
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
  // The style must return to its earlier value, not merely be cleared, or the intro would lose its
  // layout.
  expect(await page.evaluate(() => document.getElementById('intro')!.style.display)).toBe('flex')
  expect([await page.isVisible('#new-job'), await page.isVisible('#jobs')]).toEqual([false, true])
})
