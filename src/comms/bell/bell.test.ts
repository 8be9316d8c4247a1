/*
 * Follows notices from the database to the screen and on to where they lead. Each test starts a
 * backend of its own with seeded people and firms, and most open a real page as one of them, then
 * cause notices by SQL or as another person. What arrives over the live feed is awaited through
 * locators and polls instead of fixed pauses.
 */
import { expect, test } from 'vitest'
import { type Demo, firm, secondFirm } from '../../../backend/seed/world'
import { backendForTest, idOf } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

test('the bell counts, leads to what it is about and marks it read; a link waits for the chat', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'worker.html?goto=view-messages', { as: 'crew', ...PHONE })
  await page.locator('#chat-drawer.open').waitFor()
  // Once the link has been followed, goto is gone from the address.
  expect(page.url()).not.toContain('goto')
  await page.locator('#chat-x').click()
  // The seed leaves the crew two unread notices; the later counts build on them.
  await page.locator('#ntf-badge', { hasText: '2' }).waitFor()

  const office = backend.client('office')
  const { data: channel } = await office.rpc('chat_start_dm', { p_other: idOf('crew') })
  await office.rpc('chat_send', { p_channel: channel, p_body: 'Call me' })
  await page.locator('#ntf-toast', { hasText: 'Call me' }).waitFor()
  await page.locator('#ntf-badge', { hasText: '3' }).waitFor()
  await page.locator('#ntf-bell').click()
  await page.locator('#ntf-list button', { hasText: 'Call me' }).click()
  await page.locator('#chat-title', { hasText: 'Priya Nair' }).waitFor()
  // Postgres lets a select name no columns. The rows come back empty, and only their number
  // matters here.
  const unread = () => backend.sql('select from notifications where recipient = $1 and read_at is null', [idOf('crew')])
  // The message made it three, and opening it from the bell marked that one as read in the
  // database too.
  await expect.poll(unread).toHaveLength(2)
  // What is read in the chat is read in the bell.
  await page.evaluate(() => {
    // A toast goes away by itself, so looking for it later could miss it. The observer leaves a
    // class on the body if one ever appears; watching direct children is enough, as toasts are
    // appended to the body.
    const toasts = new MutationObserver(
      () => document.querySelector('#ntf-toast') && document.body.classList.add('told'),
    )
    toasts.observe(document.body, { childList: true })
  })
  await office.rpc('chat_send', { p_channel: channel, p_body: 'Before noon' })
  // The panel is closed by now, so the entry can only be awaited as attached, not as visible.
  await page.locator('#ntf-list', { hasText: 'Before noon' }).waitFor({ state: 'attached' })
  // The list is redrawn and a toast made in the same handler, so once the message is listed, a
  // toast would have been there already.
  expect(await page.locator('body.told').count()).toBe(0)
  await page.locator('#ntf-badge', { hasText: '2' }).waitFor({ state: 'attached' })
  await page.locator('#chat-x').click()
  await page.locator('#ntf-bell').click()
  await page.locator('#ntf-list button', { hasText: 'New task' }).click()
  await page.locator('#view-tasks.active').waitFor()
  await page.locator('#ntf-bell').click()
  await page.locator('#ntf-allread').click()
  await expect.poll(unread).toEqual([])

  await page.goto(`${backend.url}/app/worker.html?goto=view-messages/${idOf('channel everybody')}`)
  await page.locator('#chat-title', { hasText: 'Announcements' }).waitFor()
  await page.locator('#chat-foot', { hasText: 'Only the office' }).waitFor()
})

test('from an office app a notification leads to its tab, or on to the console of the business it is about', async () => {
  const backend = await backendForTest()
  await backend.sql(
    `insert into notifications (recipient, title, link) values ($1, 'Payment returned', 'view-invoices'), ($1, 'Gas leak', 'view-team-safety')`,
    [idOf('owner')],
  )
  const page = await openPage(backend, 'books-app.html', { as: 'owner' })
  // The panel closes when an entry is opened, so the bell is pressed anew for each notice, also on
  // a page just reached.
  const follow = async (title: string) => {
    await page.locator('#ntf-bell').click()
    await page.locator('#ntf-list button', { hasText: title }).click()
  }
  await follow('Payment returned')
  await page.locator('#bk-tabs .active', { hasText: 'Invoices' }).waitFor()
  // The books app has no tab for this view, so the way leads to the console.
  await follow('Gas leak')
  await page.waitForURL(/dashboard\.html#view-team-safety/)
  await backend.sql(`select wf.tell_owners($1, 'Missed check-in', null, 'view-team-safety')`, [secondFirm])
  await follow('Missed check-in')
  await page.waitForURL(`**/dashboard.html?as=${secondFirm}#view-team-safety`)
  // This notice names no business, so from the console of the second firm it leads back to the
  // owner's own, without the as in the address.
  await follow('Payment returned')
  await page.waitForURL('**/dashboard.html#view-invoices')
})

test('a tapped push opens the console and the business that it is about', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, `dashboard.html?as=${secondFirm}`, { as: 'owner' })
  const tap = async (url: string) => {
    // A tap may have loaded another page. The bell is built after followLinks was called, so its
    // presence tells that the page is ready for the message.
    await page.locator('#ntf-bell').waitFor()
    await page.evaluate((address) => {
      // A system notification can't be tapped from a page, so the message is dispatched as if the
      // service worker had sent it.
      const message = new MessageEvent('message', { data: { type: 'wf-push-nav', url: address } })
      navigator.serviceWorker.dispatchEvent(message)
    }, `${backend.url}/app/${url}`)
  }
  await tap('dashboard.html?goto=view-invoices')
  await page.waitForURL('**/dashboard.html#view-invoices')
  await tap(`dashboard.html?as=${secondFirm}#view-team-safety`)
  await page.waitForURL(`**/dashboard.html?as=${secondFirm}#view-team-safety`)
  // One without a word of where to leaves the page as it is.
  await tap('worker.html')
  // This differs from the current address only in its view, which has to become active without the
  // previous tap having led anywhere.
  await tap(`dashboard.html?as=${secondFirm}#view-estimates`)
  await page.locator('#view-estimates.active').waitFor()
  // Their menu's first entry begins a new project.
  const followed = page.evaluate(
    () =>
      new Promise((resolve) => {
        // The listener has to be in place before navTo is called, since the view is reached by a
        // click on a menu entry. The text of the clicked element tells which entry it was.
        const note = ({ target }: Event) => resolve((target as Element).textContent)
        document.addEventListener('click', note, { once: true })
        window.WF.navTo!('view-team-jobs')
      }),
  )
  expect(await followed).toBe('All projects')
})

test('a notice names the business to whoever has several, and the office has its tasks elsewhere than the crew', async () => {
  const { sql } = await backendForTest()
  const told = async (who: Demo, title: string) =>
    (await sql('select link from notifications where recipient = $1 and title = $2', [idOf(who), title])).map(
      ({ link }) => link,
    )
  for (const business of [firm, idOf('agent')])
    await sql(`select wf.tell_owners($1, 'Paid', null, 'view-x')`, [business])
  expect(await told('owner', 'Paid')).toEqual(['view-x'])
  expect(await told('agent', 'Paid')).toEqual([`/app/dashboard.html?as=${idOf('agent')}#view-x`])
  for (const who of ['office', 'crew', 'owner'] as const) {
    // The crew has a seeded notice with the same title, which would come back as a second link.
    await sql(`delete from notifications where recipient = $1`, [idOf(who)])
    await sql(`insert into worker_tasks (employer, worker, title, status) values ($1, $2, 'Call', 'open')`, [
      firm,
      idOf(who),
    ])
  }
  expect([await told('office', 'New task'), await told('crew', 'New task'), await told('owner', 'New task')]).toEqual([
    ['view-team-tasks'],
    ['view-tasks'],
    ['view-team-tasks'],
  ])
})

test('a device gets its person’s notices, also after the server has changed its key, until they log out', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'worker.html', { as: 'crew', ...PHONE })
  // The push functions may be published after the page has loaded, so they are awaited before use.
  await page.waitForFunction(() => window.WF.enablePush)
  const answer = await page.evaluate(() => {
    const made = (endpoint: string) => ({
      toJSON: () => ({ endpoint, keys: { p256dh: 'key', auth: 'secret' } }),
      unsubscribe: async () => void Object.assign(window, { subscription: null }),
    })
    Object.assign(window, { subscription: made('https://push.example/old') })
    const pushManager = {
      getSubscription: async () => (window as any).subscription,
      // Browsers refuse to subscribe with a new key while a subscription with another one exists.
      // The fake does the same as long as any is left, so turning push on succeeds only if the old
      // one is given up first.
      async subscribe() {
        if ((window as any).subscription) throw new DOMException('Another key', 'InvalidStateError')
        return ((window as any).subscription = made('https://push.example/new'))
      },
    }
    const registration = { pushManager }
    const serviceWorker = { ready: Promise.resolve(registration), getRegistration: async () => registration }
    // These are read-only properties of the browser, which a plain assignment wouldn't replace.
    Object.defineProperty(navigator, 'serviceWorker', { value: serviceWorker })
    Object.defineProperty(Notification, 'permission', { value: 'granted' })
    return window.WF.enablePush!()
  })
  expect(answer).toEqual({ ok: true, reason: 'enabled' })
  // Just the new endpoint is stored, under the person who is logged in.
  expect(await backend.sql('select endpoint, user_id from push_subscriptions')).toEqual([
    { endpoint: 'https://push.example/new', user_id: idOf('crew') },
  ])
  // Logging out has to give up the subscription of the device as well, or it would go on getting
  // notices.
  await page.evaluate(() => window.WF.supa!.auth.signOut({ scope: 'local' }))
  expect(await page.evaluate(() => (window as any).subscription)).toBe(null)
})
