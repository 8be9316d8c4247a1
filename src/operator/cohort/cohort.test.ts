/*
 * Follows contractors on the cohort board from entry to first job, through the page and directly
 * against the database. The first test walks one person through typing in, inviting, linking to an
 * account and editing; the second sets two open pages against each other; the third checks the
 * stored procedure and who may read the board. They share one backend, so rows written by an
 * earlier test are still there for a later one.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { choose, loseNextAnswer, openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

/**
 * Reads the stored row past the page, with the dates as text so that they compare as plain
 * strings.
 */
const stored = (name: string) =>
  backend.sql(`select email, contacted_at::text, demo_at::text, client_id from cohort_targets where name = $1`, [name])

test('a contractor is typed in, invited, signs up with another address in capitals, and moves along by their own data', async () => {
  const page = await openPage(backend, 'boss.html', {
    as: 'boss',
    permissions: ['clipboard-read', 'clipboard-write'],
    expectedErrors: /400|ERR_FAILED/,
  })
  const targets = page.locator('#cb-tiles .tile', { hasText: 'Targets' })
  // Waits for the seeded count, against which the later 8 / 10 proves that one contractor was
  // added.
  await targets.getByText('7 / 10').waitFor()
  await page.click('#cb-add')
  await page.fill('#dlg-name', 'Mona Reyes')
  await page.fill('#dlg-trade', 'Masonry')
  // A wrong value must be named in the message and leave the dialog open, so that the next field
  // can be tried in the same one. The right value is put in before moving on, or the old mistake
  // would be reported again.
  for (const [field, wrong, right, says] of [
    ['#dlg-email', 'mona at reyes', 'mona@reyes.example', '"mona at reyes" is no email address.'],
    ['#dlg-demo_at', '31/12', '', 'Demo: "31/12" is no date. Write it as YYYY-MM-DD.'],
    ['#dlg-status', 'maybe', 'open', 'The status is open, won, lost or parked, not "maybe".'],
  ] as const) {
    await page.fill(field, wrong)
    await page.click('.dlg-ok')
    await page.getByText(says).waitFor()
    await page.fill(field, right)
  }
  // The answer gets lost, and they press again.
  await loseNextAnswer(page, '**/rpc/admin_cohort_upsert')
  await page.click('.dlg-ok')
  await page.locator('.dlg .msg', { hasText: /connection|signal/ }).waitFor()
  // The second press repeats an entry whose answer never arrived. The tile must come to 8 / 10
  // with the contractor counted once.
  await page.click('.dlg-ok')
  await targets.getByText('8 / 10').waitFor()

  const row = page.locator('#cb-rows tr', { hasText: 'Mona Reyes' })
  await choose(row, 'Invite text')
  const text = await page.inputValue('#dlg-txt')
  expect(text).toMatch(/^Hi Mona, it's Nora\. .* — it works the same for masonry: .*\/start\?ref=BOWELBOW — free/)
  // Shadows the browser's own `writeText` with one that rejects. Deleting that property later
  // brings the built-in method back, and the same dialog can be confirmed again.
  await page.evaluate(() => Object.assign(navigator.clipboard, { writeText: () => Promise.reject(new Error()) }))
  await page.click('.dlg-ok')
  await page.getByText("Couldn't reach the clipboard").waitFor()
  // A message that never reached the clipboard must not count as contact.
  expect(await stored('Mona Reyes')).toMatchObject([{ contacted_at: null }])
  await page.evaluate(() => Reflect.deleteProperty(navigator.clipboard, 'writeText'))
  await page.click('.dlg-ok')
  await page.getByText('Copied. Paste it into your text message.').waitFor()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(text)
  await row.locator('[data-label=Contacted]', { hasText: /\d{4}$/ }).waitFor()

  // The address differs from the typed one in its capitals alone, and the account starts as a
  // worker, so the tie has to survive both the spelling and the later change of role.
  const [owner] = await backend.sql(
    `insert into private.profiles (role, email, business) values ('worker', 'Mona@Reyes.example', 'Reyes Masonry') returning id`,
  )
  // Until now they worked for somebody else.
  await backend.sql(`update private.profiles set role = 'client' where id = $1`, [owner!.id])
  // Once the account has become a client its address changes too; the jobs below must still turn
  // up in Mona's row.
  await backend.sql(`update private.profiles set email = 'office@reyes.example' where id = $1`, [owner!.id])
  // The first job is 29 days old, one day short of the 30 after which activity is judged, hence
  // "too soon" despite a job created today.
  await backend.sql(
    `insert into private.jobs (employer, name, created_at) values ($1, 'Garden wall', now() - interval '29 days'), ($1, 'Steps', now())`,
    [owner!.id],
  )
  await page.click('#cb-refresh')
  await row.locator('[data-label="First job"]', { hasText: '2 jobs' }).waitFor()
  expect(await row.locator('[data-label="Active 30 d"]').innerText()).toBe('too soon')
  await choose(row, 'Edit')
  await page.fill('#dlg-status', 'lost')
  await page.click('.dlg-ok')
  // A lost contractor leaves the counted ones and shows up in the line below the tile.
  await targets.getByText('1 excluded or lost').waitFor()
  await expectAccessible(page)
})

test('of two pages that correct one contractor, neither takes away what the other has entered', async () => {
  const openEdit = async () => {
    const page = await openPage(backend, 'boss.html', { as: 'boss', expectedErrors: /400/ })
    await choose(page.locator('#cb-rows tr', { hasText: 'Gus Halloran' }), 'Edit')
    return page
  }
  // Both dialogs are open before either saves, so the second still holds the values from before
  // the first one's note.
  const [first, second] = [await openEdit(), await openEdit()]
  await first.fill('#dlg-note', 'Call in March')
  await first.click('.dlg-ok')
  await first.getByText('Saved.').waitFor()
  await second.fill('#dlg-city', 'Banff')
  await second.fill('#dlg-note', 'Call in May')
  await second.click('.dlg-ok')
  await second.getByText('Not saved: this has been changed on another page meanwhile.').waitFor()
  // With the note emptied again, the second page saves its city alone: the row ends with Banff
  // from the second page and "Call in March" from the first.
  await second.fill('#dlg-note', '')
  await second.click('.dlg-ok')
  await second.getByText('Saved.').waitFor()
  expect(await backend.sql(`select city, note from cohort_targets where name = 'Gus Halloran'`)).toEqual([
    { city: 'Banff', note: 'Call in March' },
  ])
})

test('what a change leaves out stays, an empty text takes it away, and nobody else gets in', async () => {
  const boss = backend.client('boss')
  const p = { name: 'Kit Lund', email: 'kit@lund.example', demo_at: '2026-02-03', note: 'Likes boats' }
  const { data: id } = await boss.rpc('admin_cohort_upsert', { p })
  // The second call names neither the demo date nor the note. The demo date must survive, while an
  // address of one blank is stored as null.
  await boss.rpc('admin_cohort_upsert', { p: { id, email: ' ', contacted_at: '2026-01-30' } })
  expect(await stored('Kit Lund')).toEqual([
    { email: null, contacted_at: '2026-01-30', demo_at: '2026-02-03', client_id: null },
  ])
  // The last round asks without naming any role; it must be refused like the other two.
  for (const who of ['admin', 'owner', undefined] as const) {
    const { error } = await backend.client(who).rpc('admin_cohort_board')
    expect(error).not.toBeNull()
  }
})
