import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { firm, idOf, known } from '../../../backend/seed/world'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
beforeEach(() => backend.sql('delete from time_entries where worker = $1', [idOf('crew')]))
afterAll(() => backend?.close())

const SITE = { latitude: 51.0538, longitude: -114.0902 }
/** Two and a half kilometres to the north. */
const AWAY = { latitude: 51.0763, longitude: -114.0902 }
const altadore = { id: idOf('job Altadore infill'), place: { latitude: 51.0139, longitude: -114.0996 } }

async function openClock(options: Parameters<typeof openPage>[2] = {}): Promise<Page> {
  const page = await openPage(backend, 'worker.html', {
    as: 'crew',
    ...PHONE,
    permissions: ['geolocation'],
    geolocation: SITE,
    ...options,
  })
  await page.locator('.botnav').getByRole('button', { name: 'Time clock' }).click()
  return page
}

const shifts = () => backend.sql('select * from time_entries where worker = $1 order by clock_in', [idOf('crew')])
const status = (page: Page, text: string | RegExp) => page.locator('#clock-status', { hasText: text }).waitFor()

test('a day on two jobs, with a break', async () => {
  const page = await openClock()
  await page.locator('#job-select').selectOption(known.project.id)
  await page.locator('#cost-cat').selectOption('Rough-In')
  await page.getByText('On site (0 m)').waitFor()
  await page.locator('#clock-btn').dblclick()
  await status(page, /On the clock since .* · Kensington Row townhouses · Rough-In · 0\.00 h/)
  await page.getByText('Synced to office').waitFor()

  await page.getByRole('button', { name: 'Start break' }).click()
  await page.getByText('On break since').waitFor()
  await page.getByRole('button', { name: 'End break' }).click()
  await page.getByRole('button', { name: 'Start break' }).waitFor()

  await page.getByRole('button', { name: 'Switch job' }).click()
  await page.getByLabel('New job / project').selectOption(altadore.id)
  await page.getByText('away — blocked here').waitFor()
  await page.getByRole('button', { name: 'Switch', exact: true }).click()
  await page.getByText("⛔ You're 4.5 km from that site — move closer to switch.").waitFor()
  await page.context().setGeolocation(altadore.place)
  await page.evaluate(() => new Promise((resolve) => navigator.geolocation.getCurrentPosition(resolve)))
  await page.getByRole('button', { name: 'Switch', exact: true }).click()
  await status(page, 'Altadore infill')

  await page.locator('#onclock-out').click()
  await page.getByLabel('Hours logged are 100% accurate?').check()
  await page.getByLabel('What did you accomplish').fill('Hung the boiler')
  await page.getByRole('button', { name: 'Confirm & clock out' }).click()
  await status(page, "You're clocked out.")
  await page.getByRole('button', { name: 'Not now' }).click()

  const [first, second, ...more] = await shifts()
  expect(more).toEqual([])
  expect(first).toMatchObject({
    employer: firm,
    job_id: known.project.id,
    cost_category: 'Rough-In',
    geo_distance: '0',
    geo_flag: false,
    task_notes: 'Switched job',
    breaks: [{ start_time: expect.any(String), end_time: expect.any(String) }],
    active_break_start: null,
  })
  expect(second).toMatchObject({ job_id: altadore.id, task_notes: 'Hung the boiler', flagged_review: false })
  expect(second!.clock_in.getTime() - first!.clock_out.getTime()).toBeLessThan(5000)
})
