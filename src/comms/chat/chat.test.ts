/*
 * Tests the chat from both ends: the first two tests drive pages in a browser, the others mostly
 * call the backend's functions as different people and compare what each is told. Each test asks
 * for a backend of its own and changes its rows directly where a situation has no button. Where
 * timing matters, a request is held or answered by the test itself, so that the order of events is
 * fixed and not left to chance.
 */
import type { Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { firm, known, otherFirm, secondFirm } from '../../../backend/seed/world'
import { backendForTest, idOf } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

test('office and crew write to each other, and only what is stored counts as sent', async () => {
  const backend = await backendForTest()
  const office = await openPage(backend, 'dashboard.html', { as: 'office', expectedErrors: /500/ })
  const crew = await openPage(backend, 'worker.html', { as: 'crew', ...PHONE })
  // Both open the same direct conversation from their own side. It has to stay open on the crew's
  // page, because only a watched conversation is marked as read.
  for (const [page, other] of [
    [office, 'Sam Okafor'],
    [crew, 'Priya Nair'],
  ] as const) {
    await page.locator('#chat-fab').click()
    await page.locator('#chat-body button', { hasText: other }).click()
    await page.locator('#chat-input').waitFor()
  }
  const isWithin = (button: HTMLElement) => button.getBoundingClientRect().right <= window.innerWidth
  // The crew's page has the size of a phone, where a row that is too wide would push the send
  // button out of sight.
  expect(await crew.locator('#chat-send').evaluate(isWithin)).toBe(true)
  const mine = (text: string) => office.locator('#chat-body li', { hasText: text })
  const write = async (text: string) => {
    await office.locator('#chat-input').fill(text)
    await office.locator('#chat-input').press('Enter')
  }
  await write('Bring the ladder')
  await crew.locator('#chat-body', { hasText: 'Bring the ladder' }).waitFor()
  // This takes the whole way round: the crew's page marks the channel as read, and the live feed
  // brings that time back to the office as `readAt`.
  await mine('Bring the ladder').getByText('✓✓ Read').waitFor()
  await mine('Bring the ladder').getByLabel('Edit message').click()
  await office.locator('#dlg-body').fill('Bring the drill')
  await office.locator('.dlg-ok').click()
  await crew.locator('#chat-body', { hasText: 'Bring the drill' }).waitFor()
  await mine('Bring the drill').getByLabel('Delete message').click()
  await crew.locator('#chat-body li', { hasText: 'Bring the drill' }).waitFor({ state: 'detached' })

  // Answered by the test, so the message never reaches the backend and is stored nowhere but on
  // the device.
  await office.route('**/rpc/chat_send', (route) => route.fulfill({ status: 500, json: { message: 'Down' } }))
  await write('Gate code is 4411')
  await mine('Gate code').getByText('Not sent').waitFor()
  expect(await mine('Gate code').textContent()).not.toContain('✓')
  // A reload empties `unsent`, so the message can only come back through `waitingIn`, which reads
  // what the device has kept.
  await office.reload()
  await office.locator('#chat-fab').click()
  await office.locator('#chat-body button', { hasText: 'Sam Okafor' }).click()
  await mine('Gate code').getByText('Not sent yet').waitFor()
  await office.unroute('**/rpc/chat_send')
  await mine('Gate code').getByText('Try again').click()
  await crew.locator('#chat-body', { hasText: 'Gate code' }).waitFor()
  await mine('Gate code').getByText('✓').waitFor()

  // Going back and opening the conversation again forces a new read, which now fails.
  await office.route('**/rpc/chat_thread', (route) => route.fulfill({ status: 500, json: { message: 'Down' } }))
  await office.locator('#chat-back').click()
  await office.locator('#chat-body button', { hasText: 'Sam Okafor' }).click()
  await office.locator('#chat-body', { hasText: 'could not be loaded' }).waitFor()
  // Sending doesn't depend on the thread: `keep` adds the stored message although the state is
  // still 'unread'.
  await write('On my way')
  await mine('On my way').getByText('✓').waitFor()
})

test('what arrives while a conversation is still being read stays in it, and a photo in the one that it was taken for', async () => {
  const backend = await backendForTest()
  const office = backend.client('office')
  const { data: channel } = await office.rpc('chat_start_dm', { p_other: idOf('crew') })
  const crew = await openPage(backend, 'worker.html', { as: 'crew', ...PHONE })
  // The answer is fetched first and the message sent after it, so the thread that the page
  // receives lacks the message. It can appear only if `news` is replayed on top of that answer.
  await crew.route('**/rpc/chat_thread', async (route) => {
    const response = await route.fetch()
    // Listened for before the message is sent, or the request could pass unnoticed. It serves as
    // the sign that the page has heard of the message.
    const counted = crew.waitForRequest('**/rpc/chat_my_overview')
    await office.rpc('chat_send', { p_channel: channel, p_body: 'Gas leak: stay outside' })
    await counted
    await route.fulfill({ response })
  })
  const open = (name: string) => crew.locator('#chat-body button', { hasText: name }).click()
  await crew.locator('#chat-fab').click()
  await open('Priya Nair')
  await crew.locator('#chat-body li', { hasText: 'Gas leak' }).waitFor()
  // Otherwise opening the next conversation would send the message once more.
  await crew.unroute('**/rpc/chat_thread')

  // A phone takes a moment for a photo.
  await crew.evaluate(() => {
    // Decoding hangs until the test calls `ready`, which leaves time to change the conversation
    // while the photo is being prepared.
    const taken = new Promise<void>((resolve) => Object.assign(window, { ready: resolve }))
    HTMLImageElement.prototype.decode = () => taken
  })
  const buffer = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64')
  await crew.setInputFiles('#chat-file', { name: 'valve.gif', mimeType: 'image/gif', buffer })
  await crew.locator('#chat-back').click()
  await open('Kensington')
  // Kensington is open by now, and `send` falls back on the open conversation, so the photo
  // arrives rightly only if its channel was noted when it was chosen.
  await crew.evaluate(() => (window as any).ready())
  // Who waits for a conversation that is slow to open may go on in another.
  const asked = new Promise<Route>((resolve) => void crew.route('**/rpc/chat_start_dm', resolve))
  await crew.evaluate((person) => window.WF.openChatDM!(person), idOf('office'))
  const held = await asked
  // Moving on raises `steps` in the drawer, so the answer that is still held finds that nobody
  // waits for it.
  await open('Kensington')
  const answered = crew.waitForResponse('**/rpc/chat_start_dm')
  await held.fallback()
  await answered
  // When all is well nothing happens on the page, so there is no event to wait for, only a moment
  // in which it could have jumped.
  await crew.waitForTimeout(300)
  expect(await crew.locator('#chat-title').textContent()).toContain('Kensington')
  const photos = () =>
    backend.sql('select channel_id from chat_messages where media_url is not null and sender = $1', [idOf('crew')])
  await expect.poll(photos).toEqual([{ channel_id: channel }])
})

test('a conversation is for its members, and a message sent twice is one', async () => {
  const backend = await backendForTest()
  const [office, crew, lead, other] = (['office', 'crew', 'lead', 'other'] as const).map((who) => backend.client(who))
  const { data: channel } = await office!.rpc('chat_start_dm', { p_other: idOf('crew') })
  // Both tries carry the same `p_id`, which is what makes the second a repeat and not a new
  // message.
  const message = { p_channel: channel, p_body: 'Once', p_id: idOf('message') }
  // The repeat has to succeed too: a device that lost the first answer sends again and must not be
  // told of a failure.
  for (const _try of [1, 2]) expect((await crew!.rpc('chat_send', message)).error).toBeNull()
  const read = async (client = office!) =>
    (await client.rpc('chat_thread', { p_channel: channel, p_limit: 80 })).data?.filter(({ body }) => body === 'Once')
  expect(await read()).toHaveLength(1)
  // Reading as a stranger gives an empty list and no error, while writing and deleting are
  // refused.
  expect(await read(lead)).toEqual([])
  // A fresh id, so that the refusal can't come from the id being taken.
  expect((await lead!.rpc('chat_send', { ...message, p_id: idOf('foreign') })).error).toBeTruthy()
  expect((await lead!.rpc('chat_delete_message', { p_id: message.p_id })).error).toBeTruthy()
  expect((await other!.rpc('chat_start_dm', { p_other: idOf('crew') })).error).toBeTruthy()
  const announcements = (await crew!.rpc('chat_my_overview')).data!.find(({ type }) => type === 'announce')!
  expect((await crew!.rpc('chat_send', { p_channel: announcements.id, p_body: 'Hi' })).error?.message).toContain(
    'office',
  )
  // Whoever left the business reads no more of it, and no notice tells them of it.
  await backend.sql('update private.profiles set employer = null where id = $1', [idOf('office')])
  expect(await read()).toEqual([])
  const rung = () =>
    backend.sql('select body from notifications where recipient = $1 and link like $2', [
      idOf('office'),
      `%${channel}%`,
    ])
  expect((await crew!.rpc('chat_send', { p_channel: channel, p_body: 'Twice' })).error).toBeNull()
  // One notice although 'Once' was sent twice, and none for 'Twice', which was written after the
  // office person had left.
  expect(await rung()).toEqual([{ body: 'Once' }])
  // What was deleted isn't told any more either.
  expect((await crew!.rpc('chat_delete_message', { p_id: message.p_id })).error).toBeNull()
  expect(await rung()).toEqual([])
})

test('an owner of two businesses announces to the people of each', async () => {
  const backend = await backendForTest()
  const own = backend.client('owner')
  const second = backend.client('owner', { actFor: secondFirm })
  expect((await second.rpc('chat_ensure_announce', { p_emp: secondFirm })).error).toBeNull()
  // Without `actFor` the owner speaks for their own business, and `otherFirm` isn't theirs.
  expect((await own.rpc('chat_ensure_announce', { p_emp: otherFirm })).error).toBeTruthy()
  const called = async (client = own) =>
    (await client.rpc('chat_my_overview'))
      .data!.filter(({ type }) => type === 'announce')
      .map((one) => one.display_name)
  // The plain name is a prefix of the longer one, so sorting puts it first whatever order the
  // backend answers in.
  expect((await called()).sort()).toEqual(['Announcements', expect.stringMatching(/^Announcements · \w/)])
  expect((await called(second)).sort()).toEqual(['Announcements', 'Announcements · Bow & Elbow Plumbing and Heating'])
})

test('a contractor can announce before the first hire; who keeps books for others hires no crew', async () => {
  const backend = await backendForTest()
  // Leaves the business without active staff, as before a first hire.
  await backend.sql('update private.profiles set active = false where employer = $1', [otherFirm])
  const opensWith = async (changes: string) => {
    // Each case starts without channels. Otherwise the one made for `is_agency = false` would
    // still be there in the affiliate case, which expects none.
    await backend.sql('delete from chat_channels where employer = $1', [otherFirm])
    await backend.sql(`update private.profiles set ${changes} where id = $1`, [otherFirm])
    const { data } = await backend.client('other').rpc('chat_start')
    return (data as { channels: { type: string }[] }).channels.map(({ type }) => type)
  }
  expect(await opensWith('is_agency = true')).toEqual([])
  expect(await opensWith('is_agency = false')).toEqual(['announce'])
  // `is_agency` is still false from the case before, so the role alone makes the difference.
  expect(await opensWith(`role = 'affiliate'`)).toEqual([])
})

test('a message to a job reaches who is on it by now', async () => {
  const backend = await backendForTest()
  const message = { p_channel: idOf('channel Kensington'), p_body: 'Gate code is 4411' }
  // Sends a new message each time and looks only at the latest one that this person can read.
  // Whoever is shut out gets no row, which compares as false.
  const hears = async (who: 'lead' | 'crew') => {
    await backend.client('office').rpc('chat_send', message)
    const { data } = await backend.client(who).rpc('chat_thread', { p_channel: message.p_channel, p_limit: 1 })
    return data?.[0]?.body === message.p_body
  }
  const isOffered = async () =>
    (await backend.client('crew').rpc('chat_jobs')).data?.some(({ id }) => id === known.project.id)
  // After a day's work the project goes on.
  await backend.sql('update private.jobs set work_done_at = now() where id = $1', [known.project.id])
  expect(await isOffered()).toBe(true)
  await backend.sql('delete from job_crew')
  // Without a crew row the same person neither reads the channel nor is offered the job.
  expect([await hears('crew'), await isOffered()]).toEqual([false, false])
  // The office may name people by records from before they had a login.
  await backend.sql(
    `insert into private.profiles (id, role, employer, managed, email) values ($1, 'worker', $2, true, 'crew@demo.test')`,
    [idOf('older record'), firm],
  )
  await backend.sql('update private.jobs set lead_worker = $1 where id = $2', [idOf('older record'), known.project.id])
  // The lead is now the older record, which shares its email and not its id with a login. The crew
  // member hears again through it, and the `lead` client doesn't.
  expect([await hears('crew'), await hears('lead')]).toEqual([true, false])
})
