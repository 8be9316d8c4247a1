/*
 * Checks what saving an invitation does when the server stores it but its answer gets lost, for
 * staff and for workers alike. The page remembers such an attempt: the same address leads back to
 * the stored row, and another address replaces it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm } from '../../backend/seed/world'
import { startBackend, type TestBackend } from '../../tests/backend'
import { loseNextAnswer } from '../../tests/browser'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

test.each([
  ['staff_invites', { staff_role: 'admin' }],
  ['worker_invites', { pay_rate: 30 }],
])('in %s an address that was a slip is gone once it is corrected, and the same one is kept', async (table, terms) => {
  const page = await workbench(backend, { as: 'owner', expectedErrors: /Failed to load/ })
  const invite = (email: string) =>
    page.evaluate(
      async ([to, invitation]) => {
        const { saveInvitation } = await load('/src/business/invitations.ts')
        return saveInvitation(to, invitation)
      },
      [table, { employer: firm, email, ...terms }] as const,
    )
  const stored = () => backend.sql(`select id, email from ${table} where email like '%@slip.test'`)

  await loseNextAnswer(page, `**/rest/v1/${table}*`)
  expect((await invite('kmi@slip.test')).error).toBeTruthy()
  // The row is there although the page was told of an error.
  const [{ id }] = await stored()
  expect(await invite('kmi@slip.test')).toMatchObject({ error: null, id })

  await page.unrouteAll()
  await loseNextAnswer(page, `**/rest/v1/${table}*`)
  await invite('kin@slip.test')
  const corrected = await invite('kim@slip.test')
  expect(corrected.error).toBeNull()
  expect(await stored()).toEqual([
    { id, email: 'kmi@slip.test' },
    { id: corrected.id, email: 'kim@slip.test' },
  ])

  await page.unrouteAll()
  await loseNextAnswer(page, `**/rest/v1/${table}*`)
  await invite('joe@slip.test')
  // A reload wipes what the page remembered, so the stored address is no longer known as its own
  // attempt and comes back as an error.
  await page.reload()
  expect((await invite('joe@slip.test')).error.message).toContain('no mail went out')
})
