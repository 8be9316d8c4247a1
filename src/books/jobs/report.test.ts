/*
 * Checks that correcting a visit's report changes only the corrected words, whoever else writes to
 * it meanwhile. It goes through the dialog first and then calls the database function directly,
 * for another account and for a day with two reports.
 */
import { expect, test } from 'vitest'
import { idOf } from '../../../backend/seed/world'
import { backendForTest } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'

test('the office corrects a word of a report while the crew files the rest', async () => {
  const backend = await backendForTest()
  const id = idOf('job Toilet replacement')
  await backend.sql(`update private.jobs set report = '{"arrival_notes": "Wet flor"}' where id = $1`, [id])
  const page = await workbench(backend, { as: 'office' })
  // Not awaited yet, since the answer comes only when the dialog has been saved.
  const saved = page.evaluate(async (job) => {
    const { editJobReport } = await load('/src/books/jobs/report.ts')
    return editJobReport({ id: job })
  }, id)
  await page.getByLabel('Condition on arrival').fill('Wet floor')
  // The crew's notes arrive while the dialog is open, so it can't know of them; saving must still
  // keep them.
  await backend.sql(`update private.jobs set report = report || '{"notes": "New seal"}' where id = $1`, [id])
  await page.getByRole('button', { name: 'Save changes' }).click()
  expect(await saved).toBe(true)
  const [job] = await backend.sql('select report from private.jobs where id = $1', [id])
  expect(job!.report).toEqual({ arrival_notes: 'Wet floor', notes: 'New seal' })
  const own = { p_job: id, p_change: { notes: 'Nothing' } }
  // Another account gets false rather than an error.
  expect((await backend.client('other').rpc('correct_visit_report', own)).data).toBe(false)

  // Two were there by turns.
  await backend.sql(
    `insert into job_days (employer, job_id, scheduled_date, work_done_at, report)
     select employer, id, '2026-01-05', at::timestamptz, jsonb_build_object('notes', at)
     from private.jobs, unnest('{2026-01-05 09:00Z, 2026-01-05 15:00Z}'::text[]) at where id = $1`,
    [id],
  )
  // The day has two reports, and the correction must reach the one finished later, at 15:00,
  // leaving that of 09:00 alone.
  const last = { p_job: id, p_change: { notes: 'Second coat' }, p_day: '2026-01-05' }
  expect((await backend.client('office').rpc('correct_visit_report', last)).data).toBe(true)
  const days = `select report ->> 'notes' as notes from job_days where job_id = $1 order by work_done_at`
  expect(await backend.sql(days, [id])).toEqual([{ notes: '2026-01-05 09:00Z' }, { notes: 'Second coat' }])
})
