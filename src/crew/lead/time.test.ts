/*
 * Drives the crew's time view in a browser against a real test backend, signed in as a lead. The
 * tests write shifts straight into the database, act on the page and then read the rows back. Both
 * empty time_entries first, as they share one backend and count exact numbers. Some changes are
 * made behind the open page on purpose, to see that an approval holds just for what the lead was
 * shown.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf, known } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
// The void drops the assigned backend, so the hook returns nothing.
beforeAll(async () => void (backend = await startBackend()))
// The hook also runs after a failed start, when there is no backend to close.
afterAll(() => backend?.close())

test('a crew lead approves what is clean and corrects what a worker disputes, but never the own hours', async () => {
  // In the order of the placeholders: $1 is the employer, $2 the worker, $3 the lead.
  const people = [firm, idOf('crew'), idOf('lead')]
  await backend.sql('delete from time_entries')
  // The lead may be on the job's crew already, which is fine here.
  await backend.sql('insert into job_crew (employer, job_id, worker) values ($1, $2, $3) on conflict do nothing', [
    firm,
    known.project.id,
    idOf('lead'),
  ])
  // Four shifts: one of 16 h 20 min that is clean, one of 8 h with a dispute, one still without an
  // end, and one of the lead's own. The last must not show up in the summary, which is why that
  // counts 3 and not 4.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out, flagged_review, correction_notes) values
       ($1, $2, now() - interval '38 hours 20 minutes', now() - interval '22 hours', false, null),
       ($1, $2, now() - interval '54 hours', now() - interval '46 hours', true, 'I left at noon'),
       ($1, $2, now() - interval '14 hours', null, false, null),
       ($1, $3, now() - interval '30 hours', now() - interval '22 hours', false, null)`,
    people,
  )
  const page = await openPage(backend, 'worker.html#view-crewtime', { as: 'lead', ...PHONE })
  const summary = (text: string) => page.locator('#ct-summary', { hasText: text }).waitFor()
  // Without its lunch the first took less than 16 hours. Nobody ended the third: it ended at its limit and waits for a look.
  await summary('3 pending · 34.83 total · 2 need review')
  await expectAccessible(page, '#view-crewtime')

  // 3 pending less the 2 that need review leaves 1.
  await page.getByRole('button', { name: 'Approve all clean (1)' }).click()
  await page.locator('.dlg-ok').click()
  await summary('2 pending')
  await page.locator('#crewtime-list tr', { hasText: 'I left at noon' }).getByRole('button', { name: 'Edit' }).click()
  await page.getByLabel('Reason for this change').fill('Noon it was')
  await page.getByRole('button', { name: 'Save changes' }).click()
  // The correction has settled the dispute; what remains is the shift that nobody ended.
  await summary('1 need review')

  // The oldest comes first, so the disputed shift leads, then the approved one, then the open one.
  const shifts = await backend.sql('select * from time_entries where worker = $1 order by clock_in', [idOf('crew')])
  expect(shifts).toMatchObject([
    { flagged_review: false, edited_by: idOf('lead'), task_notes: expect.stringContaining('Noon it was') },
    { approved: true, approved_by: idOf('lead') },
    { approved: false, flagged_review: true },
  ])

  // Signs for the worker in the database, as the lead's page has no way to do it.
  await backend.sql('update time_entries set attested_at = now() where approved')
  await page.reload()
  await page.locator('#crewtime-list tr', { hasText: 'approved' }).getByText('signed by the worker · ').waitFor()
})

test('approving settles nothing that a worker has asked for since the lead looked', async () => {
  await backend.sql('delete from time_entries')
  // Adds a shift of 8 hours that began the given number of hours ago: 30 gives one from 30 to 22
  // hours ago.
  const add = (hours: number) =>
    backend.sql(
      `insert into time_entries (employer, worker, clock_in, clock_out)
       values ($1, $2, now() - make_interval(hours => $3), now() - make_interval(hours => $3 - 8))`,
      [firm, idOf('crew'), hours],
    )
  await add(30)
  await add(54)
  const page = await openPage(backend, 'worker.html#view-crewtime', { as: 'lead', ...PHONE })
  const approve = page.getByRole('button', { name: 'Approve all clean (2)' })
  await approve.waitFor()
  const wish = `flagged_review = true, correction_notes = 'I left at noon'`
  // Reaches just the shift of 54 hours ago, while the page still offers both as clean.
  await backend.sql(`update time_entries set ${wish} where clock_in < now() - interval '40 hours'`)
  await approve.click()
  await page.locator('.dlg-ok').click()
  await page.getByText('Worker asked to fix: I left at noon').waitFor()
  expect(await backend.sql('select approved, flagged_review from time_entries order by clock_in')).toEqual([
    { approved: false, flagged_review: true },
    { approved: true, flagged_review: false },
  ])

  // Nor hours that the office has corrected.
  await add(78)
  // Reaches just the shift added last, which began 78 hours ago; the next one began 54 hours ago.
  const oldest = (change: string) =>
    backend.sql(`update time_entries set ${change} where clock_in < now() - interval '70 hours'`)
  // Gives the row a text by which the page can be searched for it.
  await oldest(`task_notes = 'Poured the slab'`)
  await page.reload()
  const row = page.locator('#crewtime-list tr', { hasText: 'Poured the slab' })
  await row.getByRole('button', { name: 'Approve' }).waitFor()
  // Shortens the shift from 8 to 6 hours after the page has drawn it, so the next click approves
  // hours that no longer stand.
  await oldest(`clock_out = clock_out - interval '2 hours'`)
  await row.getByRole('button', { name: 'Approve' }).click()
  await page.getByText('1 shift was changed').waitFor()
  expect(await backend.sql('select approved from time_entries order by clock_in limit 1')).toEqual([
    { approved: false },
  ])
  // By now the row shows the corrected hours, so the same click goes through.
  await row.getByRole('button', { name: 'Approve' }).click()
  await row.getByText('approved').waitFor()
})
