/*
 * Sets the root font size to 150 % and measures what the browser lays out: sizes of figures, edges
 * of buttons, widths of pages and cells. German is used where longer words and other number
 * formats put more strain on the layout. Measurements run inside the page, and only plain numbers
 * come back to be compared.
 */
import { expect, test } from 'vitest'
import { firm, idOf, known } from '../backend/seed/world'
import { backendForTest, keepDays } from './backend'
import { openPage, PHONE } from './browser'

test('larger text has larger figures, and what can be done about a row stays in sight', async () => {
  const backend = await backendForTest()
  for (const options of [{}, PHONE]) {
    const page = await openPage(backend, 'dashboard.html#view-invoices', { as: 'owner', ...options })
    const late = page.locator('#inv-late')
    const actions = page.locator('#invoices-body').getByRole('button', { name: 'Actions' }).first()
    await actions.waitFor()
    // The computed size is in pixels, so it grows only if the style depends on the root size. A
    // figure of 20 pixels must come out above 24, while one set in fixed pixels would stay at 20.
    const size = () => late.evaluate((figure) => Number.parseFloat(getComputedStyle(figure).fontSize))
    const usual = await size()
    await page.evaluate(() => (document.documentElement.style.fontSize = '150%'))
    expect(await size()).toBeGreaterThan(usual * 1.2)
    expect((await page.locator('.mark:visible').boundingBox())!.width).toBeGreaterThan(24)
    const { x, width } = (await actions.boundingBox())!
    const view = await page.evaluate(() => ({ wide: document.documentElement.scrollWidth, seen: innerWidth }))
    // The right edge of the button has to lie inside the window, and the line below rules out that
    // the page scrolls sideways.
    expect(x + width).toBeLessThan(view.seen)
    expect(view.wide).toBe(view.seen)
  }
})

// Each row gets its own backend and page. With as const the roles keep their literal types instead
// of widening to string.
test.each([
  ['dashboard.html#view-receipts', 'owner', '#sr-list'],
  ['worker.html#view-changes', 'lead', '#changes-list'],
  ['dashboard.html#view-billtime', 'owner', '#bt-list'],
] as const)('%s keeps to a phone with larger text, and each text to its place', async (path, as, list) => {
  const page = await openPage(await backendForTest(), path, { as, locale: 'de-DE', ...PHONE })
  await page.locator(`${list} .ac-title`).first().waitFor()
  await page.evaluate(() => (document.documentElement.style.fontSize = '150%'))
  const wide = await page.evaluate((selector) => {
    const cells = [...document.querySelectorAll(selector)]
    // A range over a text node has one rectangle for each line it takes, so a figure such as
    // 1.234,50 that is broken in two counts as 2. The pattern below is tested first and needs at
    // least one character, so an empty cell never gets here without a first child.
    const lines = ({ firstChild }: Element) => {
      const text = document.createRange()
      text.selectNodeContents(firstChild!)
      return text.getClientRects().length
    }
    // Zero is right for all three: pixels by which the page is too wide, cells whose content
    // sticks out, and figures that wrap.
    return {
      page: document.documentElement.scrollWidth - innerWidth,
      cells: cells.filter((cell) => cell.scrollWidth > cell.clientWidth).length,
      broken: cells.filter((cell) => /^[\d.,]+$/.test(cell.innerHTML) && lines(cell) > 1).length,
    }
  }, `${list} td`)
  expect(wide).toEqual({ page: 0, cells: 0, broken: 0 })
})

test('who is on the clock reads all of it in their language, whatever the size of its letters', async () => {
  const backend = await backendForTest()
  await keepDays(backend)
  const began = new Date(Date.now() - 60_000)
  // In the evening the demo has a whole shift of today, and with it overtime.
  await backend.sql('delete from time_entries where worker = $1', [idOf('crew')])
  // The only entry left is a shift that began a minute ago, too short for overtime, which the
  // German text below relies on.
  await backend.sql('insert into time_entries (employer, worker, job_id, clock_in) values ($1, $2, $3, $4)', [
    firm,
    idOf('crew'),
    known.project.id,
    began,
  ])
  const page = await openPage(backend, 'worker.html', { as: 'crew', locale: 'de-DE', ...PHONE })
  await page.evaluate(() => (document.documentElement.style.fontSize = '150%'))
  const place = page.locator('#oc-job b')
  const [job, out] = [(await place.boundingBox())!, (await page.locator('#onclock-out').boundingBox())!]
  // The boxes do not overlap if the job's name ends to the left of the button or above it. Either
  // will do, so the button may wrap to the next line.
  expect(job.x + job.width <= out.x || job.y + job.height <= out.y).toBe(true)
  await page.locator('.botnav').getByRole('button', { name: 'Stechuhr' }).click()
  const today = page.locator('#today-meter')
  await expect.poll(() => today.innerText()).toMatch(/^Heute: \S+ Std. · Normal \S+ \(noch keine Überstunden\)$/)
  await page.locator('.botnav').getByRole('button', { name: 'Menü' }).click()
  const menu = page.locator('.sidebar')
  // Content wider than the menu would make scrollWidth larger than clientWidth.
  expect(await menu.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0)
})
