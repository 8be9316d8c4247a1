import { expect, test } from 'vitest'
import { backendForTest, idOf } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

test('the bell counts, leads to what it is about and marks it read; a link waits for the chat', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'worker.html?goto=view-messages', { as: 'crew', ...PHONE })
  await page.locator('#chat-drawer.open').waitFor()
  expect(page.url()).not.toContain('goto')
  await page.locator('#chat-x').click()
  await page.locator('#ntf-badge', { hasText: '2' }).waitFor()

  const office = backend.client('office')
  const { data: channel } = await office.rpc('chat_start_dm', { p_other: idOf('crew') })
  await office.rpc('chat_send', { p_channel: channel, p_body: 'Call me' })
  await page.locator('#ntf-toast', { hasText: 'Call me' }).waitFor()
  await page.locator('#ntf-badge', { hasText: '3' }).waitFor()
  await page.locator('#ntf-bell').click()
  await page.locator('#ntf-list button', { hasText: 'Call me' }).click()
  await page.locator('#chat-title', { hasText: 'Priya Nair' }).waitFor()
  const unread = () => backend.sql('select from notifications where recipient = $1 and read_at is null', [idOf('crew')])
  await expect.poll(unread).toHaveLength(2)
  await page.locator('#chat-x').click()
  await page.locator('#ntf-bell').click()
  await page.locator('#ntf-list button', { hasText: 'New task' }).click()
  await page.locator('#view-tasks.active').waitFor()
  await page.locator('#ntf-bell').click()
  await page.locator('#ntf-allread').click()
  await expect.poll(unread).toEqual([])
})

test('from an office app a notification leads to its tab, or on to the console', async () => {
  const backend = await backendForTest()
  await backend.sql(
    `insert into notifications (recipient, title, link) values ($1, 'Payment returned', 'view-invoices'), ($1, 'Gas leak', 'view-team-safety')`,
    [idOf('owner')],
  )
  const page = await openPage(backend, 'books-app.html', { as: 'owner' })
  const follow = async (title: string) => {
    await page.locator('#ntf-bell').click()
    await page.locator('#ntf-list button', { hasText: title }).click()
  }
  await follow('Payment returned')
  await page.locator('#bk-tabs .active', { hasText: 'Invoices' }).waitFor()
  await follow('Gas leak')
  await page.waitForURL(/dashboard\.html#view-team-safety/)
})

test('a device that somebody logged out of gets no more of their notices', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'worker.html', { as: 'crew', ...PHONE })
  await page.waitForFunction(() => window.WF.enablePush)
  const left = await page.evaluate(async () => {
    let subscribed = true
    const subscription = { unsubscribe: async () => (subscribed = false) }
    const registration = { pushManager: { getSubscription: async () => subscription } }
    Object.defineProperty(navigator, 'serviceWorker', { value: { getRegistration: async () => registration } })
    await window.WF.supa!.auth.signOut({ scope: 'local' })
    return subscribed
  })
  expect(left).toBe(false)
})
