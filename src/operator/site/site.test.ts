/*
 * Runs the operator's pages for reviews and website texts in a real browser against a test
 * backend, and compares what they show with what the database holds. Both tests share one backend,
 * so each first prepares the rows that it relies on. Changes by somebody else are played by SQL
 * sent past the page, and the website's visitor by a client of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { choose, openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
// The backend is undefined if starting it failed, and closing must not hide that error behind
// another.
afterAll(() => backend?.close())

test('a visitor’s review is on the website once it is approved, and first when it is featured', async () => {
  const website = backend.client()
  // Reads as a visitor would, so this is what the website can get and not all that is stored.
  const shown = async () =>
    (await website.from('reviews').select('name, featured').order('featured', { ascending: false })).data
  await backend.sql(`delete from reviews`)
  // Two ratings out of range and a name with markup, to see how the list copes with them.
  for (const [name, rating] of [
    ['Ida', 9],
    ['Otto', -2],
    ['<b>Uma</b>', 3],
  ] as const) {
    const review = { name, rating, quote: 'Good', status: 'pending' }
    expect((await website.from('reviews').insert(review)).error).toBeNull()
    // A visitor must not be able to approve a review by sending the status along.
    expect((await website.from('reviews').insert({ ...review, status: 'approved' })).error).toBeTruthy()
  }
  // All three are pending, so a visitor sees none.
  expect(await shown()).toEqual([])

  const page = await openPage(backend, 'boss.html#view-reviews', { as: 'boss' })
  await page.locator('#badge-reviews', { hasText: '3' }).waitFor()
  const review = (name: string) => page.locator('#reviews-list tr', { hasText: name })
  const stars = (name: string) => review(name).getByText(/^★+$/).innerText()
  // 9 is cut to five stars, -2 is raised to one, and 3 stays.
  expect([await stars('Ida'), await stars('Otto'), await stars('<b>Uma</b>')]).toEqual(['★★★★★', '★', '★★★'])
  await review('Ida').getByText('Approve').click()
  await review('Ida').getByText('★ Feature').click()
  await review('Ida').getByText('★ Featured').waitFor()
  await review('Otto').getByText('Approve').click()
  await review('Otto').getByText('Approved').waitFor()
  expect(await shown()).toEqual([
    { name: 'Ida', featured: true },
    { name: 'Otto', featured: false },
  ])
  // Three were waiting and two are approved, which leaves one.
  await page.locator('#badge-reviews', { hasText: '1' }).waitFor()
  // Uma's tags must appear as text. Read as markup, they would add a bold element within hers and
  // the texts would differ.
  expect(await page.locator('#reviews-list b').allInnerTexts()).toEqual(['<b>Uma</b>', 'Otto', 'Ida'])
  await expectAccessible(page)

  await choose(review('Ida'), 'Reject')
  await review('Ida').getByText('Rejected').waitFor()
  await review('Ida').getByText('Approve').click()
  await review('Ida').getByText('★ Feature').waitFor()
  await choose(review('Otto'), 'Delete')
  // Cancelled the first time, so the single "deleted" in the log below comes from the second try.
  await page.click('.dlg-cancel')
  await choose(review('Otto'), 'Delete')
  await page.click('.dlg-ok')
  await review('Otto').waitFor({ state: 'detached' })
  expect(await shown()).toEqual([{ name: 'Ida', featured: false }])
  // The page doesn't wait for its log entries, so they are polled for. Approved stands there three
  // times: Ida twice, before and after her rejection, and Otto once.
  await expect
    .poll(() => backend.sql(`select action from admin_audit where target_type = 'review' order by action`))
    .toEqual(['approved', 'approved', 'approved', 'deleted', 'featured', 'rejected'].map((action) => ({ action })))
})

test('the website’s texts are saved as they are typed, and those that nobody knows keep theirs', async () => {
  // Quotes, tags and an entity that is already escaped would each show if a text were escaped once
  // too often or too seldom.
  const odd = `"Fish" & <i>chips</i> &amp; more`
  await backend.sql(`insert into site_content (key, value) values ('banner_2027', $1)`, [odd])
  // A known text without a row must get no field.
  await backend.sql(`delete from site_content where key = 'founder_name'`)
  const page = await openPage(backend, 'boss.html#view-content', { as: 'boss' })
  await page.getByLabel('banner_2027').waitFor()
  expect(await page.getByLabel('banner_2027').inputValue()).toBe(odd)
  expect(await page.getByLabel('Founder name').count()).toBe(0)
  // The line break at the start is there on purpose, as it is easily lost in a textarea.
  await page.getByLabel('Founder quote').fill(`\n${odd}\nTwo lines`)
  // Changed after the page has read it and before it saves; the untouched field must not put the
  // old headline back.
  await backend.sql(`update site_content set value = 'From another page' where key = 'pricing_title'`)
  await page.click('#cms-save')
  await page.getByText('Saved ✓ — already live').waitFor()
  const { data } = await backend
    .client()
    .from('site_content')
    .select('key, value')
    .in('key', ['founder_quote', 'banner_2027', 'hero_lead', 'pricing_title'])
    .order('key')
  expect(data).toEqual([
    { key: 'banner_2027', value: odd },
    { key: 'founder_quote', value: `\n${odd}\nTwo lines` },
    { key: 'hero_lead', value: '' },
    { key: 'pricing_title', value: 'From another page' },
  ])
  // What was typed is left alone while the page reads again.
  await page.getByLabel('Pricing — headline').fill('Half written')
  await backend.sql(`update site_content set value = 'By somebody else' where key = 'hero_lead'`)
  await page.getByRole('heading', { name: 'Site content' }).click()
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  // Once this text has arrived, the page has surely read again, so the next check can't pass
  // merely by being early.
  await expect.poll(() => page.getByLabel('Homepage — hero subheading').inputValue()).toBe('By somebody else')
  expect(await page.getByLabel('Pricing — headline').inputValue()).toBe('Half written')
})
