/*
 * Plays both ends of the message thread between a partner and Wrenfold, with a browser page for
 * the partner and the backend client of `boss` for the admin. The first test sends from the page
 * and answers through the table; the second begins with everything read and follows one admin
 * message from notice to thread. Both poll the table for unread rows, because the page marks
 * messages read only some time after it shows them.
 */
import { expect, test } from 'vitest'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest, idOf } from '../../../tests/backend'
import { loseNextAnswer, openPage } from '../../../tests/browser'

test('a partner and Wrenfold write to each other, each message once', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'affiliate-settings.html', {
    as: 'affiliate',
    expectedErrors: /ERR_FAILED|status of 409/,
  })
  const field = page.getByLabel('Your message')
  await field.fill('Is <b>this</b> right?')
  // Shift+Enter has to break the line without sending, so that both lines go out as one message
  // with the plain Enter below.
  await field.press('Shift+Enter')
  await field.pressSequentially('Rhys')
  await loseNextAnswer(page, '**/rest/v1/affiliate_messages?select=id*')
  await field.press('Enter')
  await page.getByText("Couldn't send:").waitFor()
  // Sends the same text again after the reported failure. One copy may stand in the thread and the
  // field must end up empty.
  await field.press('Enter')
  // Matches the tags as visible text, which fails if the body were rendered as markup.
  const own = page.locator('.thread .mine', { hasText: 'Is <b>this</b> right?' })
  await own.waitFor()
  await expect.poll(async () => [await own.count(), await field.inputValue()]).toEqual([1, ''])
  await expectAccessible(page, '#view-account')

  const reply = { affiliate_user_id: idOf('affiliate'), sender: 'admin', body: 'It is.' }
  expect((await backend.client('boss').from('affiliate_messages').insert(reply)).error).toBeNull()
  await page.locator('.thread li:last-child', { hasText: 'Wrenfold support' }).getByText('It is.').waitFor()
  await expect
    .poll(() => backend.sql(`select from affiliate_messages where sender = 'admin' and read_at is null`))
    .toEqual([])
})

test('a partner who signs in is told that Wrenfold has written, until they have read it', async () => {
  const backend = await backendForTest()
  // Starts from a read thread, so that the notice can only come from the message inserted below.
  await backend.client('affiliate').rpc('affiliate_mark_messages_read')
  const page = await openPage(backend, 'affiliate.html', { as: 'affiliate' })
  await page.locator('#dash-body').waitFor()
  const notice = page.getByText('Wrenfold has written to you.')
  // `isVisible` doesn't wait, so the dashboard has to stand before this is asked.
  expect(await notice.isVisible()).toBe(false)
  const message = { affiliate_user_id: idOf('affiliate'), sender: 'admin', body: 'Please check your address.' }
  await backend.client('boss').from('affiliate_messages').insert(message)
  await page.reload()
  await notice.waitFor()
  await expectAccessible(page, '#written')
  await page.getByText('Read the message →').click()
  await page.getByText('Please check your address.').waitFor()
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBeGreaterThan(100)
  await expect.poll(() => backend.sql('select from affiliate_messages where read_at is null')).toEqual([])
  await page.goto(`${backend.url}/app/affiliate.html`)
  await page.locator('#dash-body').waitFor()
  expect(await notice.isVisible()).toBe(false)
})
