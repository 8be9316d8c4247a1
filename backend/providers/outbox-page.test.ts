/*
 * Sends a mail and a text message through the backend's own functions, then reads both in the
 * outbox with a browser the size of a phone.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../../tests/backend'
import { openPage, PHONE } from '../../tests/browser'
import { sendMail, sendText } from './messages'

test('the outbox shows mails and texts, and their links lead on in a new tab', async () => {
  const { context, ...backend } = await backendForTest()
  // The link leads to the test's own backend, so the new tab needs no outside network.
  const button = { label: 'Open', address: `${backend.url}/health` }
  await sendMail(context, { to: 'dana@marlow.test', subject: 'Bill <b>', text: { text: ['<i>'], button } })
  await sendText(context, { to: '+1 403 555 0142', body: `Pay here: ${backend.url}/health. <b>Thanks</b>` })
  const page = await openPage({ context, ...backend }, '/outbox', PHONE)
  await page.getByText('Bill <b>').click()
  // Waiting for the new tab starts before the click; started afterwards, it could miss the event.
  // The mail itself is shown inside a frame.
  const [opened] = await Promise.all([
    page.waitForEvent('popup'),
    page.frameLocator('iframe').getByRole('link', { name: 'Open' }).click(),
  ])
  expect(opened.url()).toBe(button.address)
  await page.getByText('← All messages').click()
  await page.getByText('Text to').click()
  const link = page.getByRole('main').getByRole('link', { name: button.address, exact: true })
  expect(await link.getAttribute('href')).toBe(button.address)
  expect(await page.getByText('<b>Thanks</b>').last().isVisible()).toBe(true)
})
