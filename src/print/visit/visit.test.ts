/*
 * Checks how the length of a visit is put into words, then follows one visit through its mail, the
 * audit trail, the record on screen and the print window. The second test is one story on a single
 * backend and page: a customer and a job are added, the report is mailed, a namesake comes and
 * goes, and the job is billed at the end. Its steps build on the rows of those before, so their
 * order matters: a namesake added earlier, for instance, would stop the first mail.
 */
import { expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { startBackend } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'
import type {} from '../index'
import { timeBetween } from './time'

// From 10:00 to 11:01 is 61 minutes: 61 % 60 leaves 1 and 61 / 60 rounds down to 1, hence “1h 1m”.
// Leaving at 09:00 would give -60, which is held at 0.
test.each([
  ['10:59', '59m', '59 min'],
  ['11:01', '1h 1m', '1 h 1 min'],
  ['09:00', '0m', '0 min'],
  [null, '', ''],
])('somebody who came at 10:00 and left at %s was there for “%s”', (left, short, long) => {
  const [start, end] = ['2026-02-03T10:00Z', left && `2026-02-03T${left}Z`]
  expect([timeBetween(start, end), timeBetween(start, end, [' h', ' min'])]).toEqual([short, long])
})

test('a visit’s report reaches the customer, and its record tells only what its reader may know', async () => {
  const backend = await startBackend()
  const page = await workbench(backend, { as: 'owner', markup: '<section id="view-invoices">Invoices</section>' })
  await page.evaluate(async () => void (await load('/src/print/index.ts')))
  const owner = backend.client('owner')
  await owner.from('customers').insert({ owner: firm, name: 'Ann_Lee', email: 'ann@home.test' })
  const { data: job } = await owner
    .from('jobs')
    .insert({
      employer: firm,
      name: 'Valve',
      customer_name: 'ann_lee',
      scheduled_date: '2026-02-03',
      arrived_at: '2026-02-03T10:00Z',
    })
    .select()
    .single()
  const report = { notes: 'New <valve>', followup: true }
  // Somebody said a week later that they had finished the first day.
  await backend.sql(
    `insert into job_days (employer, job_id, scheduled_date, arrived_at, work_done_at, report)
     values ($1, $2, '2026-02-01', '2026-02-01T02:00Z', '2026-02-08T02:00Z', '{"notes": "Shut off"}'),
       ($1, $2, '2026-02-02', '2026-02-02T02:00Z', '2026-02-02T03:00Z', '{"notes": "Drained"}')`,
    [firm, job!.id],
  )
  // The office travels; the customer reads the time that their own clock showed.
  await backend.sql(`update client_settings set time_zone = 'Asia/Tokyo' where client_id = $1`, [firm])
  // An older visit says its customer's name alone.
  const visit = { ...job!, customer_id: null }
  const send = (row: object) => page.evaluate((sent) => window.WF.emailJobReport!(sent), { ...visit, ...row })
  expect(await send({ report })).toBe(true)
  // The underscore stands for itself: “ann_lee” finds “Ann_Lee” whatever the case, but another
  // letter in its place finds nobody.
  expect(await send({ customer_name: 'annxlee' })).toBe(false)
  await page.getByText("No email on the client's file — add one on the customer, then try again.").waitFor()
  const trail = `select target_label from admin_audit where action = 'report_emailed'`
  await expect.poll(() => backend.sql(trail)).toEqual([{ target_label: 'Visit report emailed to ann@home.test' }])

  const [mail] = await backend.sql(`select body from local.outbox where recipient = 'ann@home.test'`)
  // 10:00Z is 19:00 in Tokyo, which reads 7:00. The earlier days follow, the newest first, and the
  // s flag lets the dots run across line breaks.
  expect(mail!.body).toMatch(/Arrived.*7:00.*Feb 2.*Drained.*Feb 1.*Shut off/s)

  const namesake = { owner: firm, name: 'Ann_Lee' }
  const { data: other } = await owner.from('customers').insert(namesake).select('id').single()
  // By its id the namesake is found but has no email; by name alone two customers fit, so neither
  // is written to.
  expect([await send({ customer_id: other!.id }), await send({})]).toEqual([false, false])
  // The one who is left isn't meant by what was written before the other was deleted.
  await owner.from('customers').delete().eq('id', other!.id)
  expect(await send({})).toBe(false)

  const open = () => page.evaluate((visit) => void window.WF.openVisitRecord!(visit), { ...job!, report })
  await open()
  const record = page.getByRole('dialog')
  await record.getByText('Not billed yet').waitFor()
  await record.getByText('New <valve>').waitFor()
  // Waiting for the popup starts before the click, or a window that opens at once could be missed.
  const [paper] = await Promise.all([page.waitForEvent('popup'), record.getByRole('button', { name: 'Print' }).click()])
  await paper.getByText('Follow-up needed').waitFor()
  await record.getByRole('button', { name: 'Close' }).click()
  await page.evaluate(() => document.getElementById('view-invoices')!.remove())
  await open()
  await record.getByText('Billing is handled by the office.').waitFor()
  await record.getByRole('button', { name: 'Close' }).click()
  const { data: draft } = await owner
    .rpc('bill_job', { p_job: job!.id!, p_invoice: crypto.randomUUID() })
    .throwOnError()
  // The invoices section is still gone, yet a visit that has been billed shows its invoice's
  // number.
  await open()
  const billed = record.locator('p', { hasText: draft.number })
  expect(await billed.innerText(), 'nobody has priced it yet').toContain(`${draft.number} Draft`)
  await backend.close()
})
