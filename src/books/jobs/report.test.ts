import { expect, test } from 'vitest'
import { idOf } from '../../../backend/seed/world'
import { backendForTest } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'

test('the office corrects a word of a report while the crew files the rest', async () => {
  const backend = await backendForTest()
  const id = idOf('job Toilet replacement')
  await backend.sql(`update private.jobs set report = '{"arrival_notes": "Wet flor"}' where id = $1`, [id])
  const page = await workbench(backend, { as: 'office' })
  const saved = page.evaluate(async (job) => {
    const { editJobReport } = await load('/src/books/jobs/report.ts')
    return editJobReport({ id: job })
  }, id)
  await page.getByLabel('Condition on arrival').fill('Wet floor')
  await backend.sql(`update private.jobs set report = report || '{"notes": "New seal"}' where id = $1`, [id])
  await page.getByRole('button', { name: 'Save changes' }).click()
  expect(await saved).toBe(true)
  const [job] = await backend.sql('select report from private.jobs where id = $1', [id])
  expect(job!.report).toEqual({ arrival_notes: 'Wet floor', notes: 'New seal' })
  const own = { p_job: id, p_change: { notes: 'Nothing' } }
  expect((await backend.client('other').rpc('correct_visit_report', own)).data).toBe(false)
})
