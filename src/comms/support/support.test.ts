/*
 * Runs support through real pages and a backend made anew for each test. Businesses and operators
 * act in pages or clients of their own, and what they cause is checked on the other side's page or
 * by SQL in the tables for replies, notifications and outgoing mail. The tests cover the way of a
 * request and its answer, visitors without a portal, lost connections, long lists and how often
 * operators are notified. What happens after a press is waited for or polled, as it may take a
 * moment.
 */
import { expect, test } from 'vitest'
import { type Demo, firm } from '../../../backend/seed/world'
import { backendForTest, idOf } from '../../../tests/backend'
import { loseNextAnswer, openPage } from '../../../tests/browser'

// Two pages stay open throughout: `page` is the business and `desk` the operator. The steps build
// on each other, so their order matters.
test('a business asks for support and reads the answer', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-support', { as: 'owner' })
  // The list has to be there before the form is opened; this request comes with the seeded data.
  await page.locator('#support-list', { hasText: 'Price list from a spreadsheet' }).waitFor()
  await page.locator('#view-support .cat-add').click()
  await page.locator('#sup-subject').fill('Invoices in French')
  // The tags and the line break are typed on purpose: further down the thread has to show the tags
  // as text.
  await page.locator('#sup-body').fill('Can we <b>translate</b> them?\nThanks')
  await page.locator('#sup-new-form .btn').click()
  await page.locator('#support-msg', { hasText: 'Sent ✓' }).waitFor()

  const operator = backend.client('admin')
  // `single` gives no data unless exactly one row fits, so a request stored twice would fail here
  // too.
  const { data: ticket } = await operator.from('messages').select().eq('subject', 'Invoices in French').single()
  expect(ticket).toMatchObject({ type: 'support', status: 'open', from_admin: false, email: 'owner@demo.test' })
  const desk = await openPage(backend, 'admin.html#view-support', { as: 'admin' })
  await desk.locator('#support-list tr', { hasText: 'Invoices in French' }).click()
  const answer = desk.locator('#support-detail')
  await answer.locator('textarea').fill('Yes, in the settings.')
  // Closed while a reply is still being written, to see that the text outlives the change of
  // status.
  await answer.getByText('Mark closed').click()
  await answer.getByText('Reopen').waitFor()
  // What was begun is still there, also after a look at another request.
  await desk.locator('#support-list tr', { hasText: 'Your first week' }).click()
  await answer.getByRole('heading', { name: 'Your first week' }).waitFor()
  await desk.locator('#support-list tr', { hasText: 'Invoices in French' }).click()
  await answer.getByRole('heading', { name: 'Invoices in French' }).waitFor()
  // Nothing is typed again before this press, so the reply that arrives can only come from the
  // text kept since before the closing.
  await answer.getByRole('button', { name: 'Send reply' }).click()
  await answer.locator('li.mine', { hasText: 'Yes, in the settings.' }).waitFor()
  expect(await answer.locator('textarea').inputValue()).toBe('')
  const mails = () => backend.sql(`select body from local.outbox where subject = 'Re: Invoices in French'`)
  // Exactly one mail is expected, with a link that leads the business to its support view.
  await expect
    .poll(mails)
    .toEqual([{ body: expect.stringContaining(`/app/dashboard.html?as=${ticket!.client_id}#view-support`) }])

  await page.locator('#view-support .cat-back:visible').click()
  await page.locator('#support-list tr', { hasText: 'Invoices in French' }).click()
  const thread = page.locator('#sup-detail')
  // The same answer that was `mine` for the operator must not be `mine` for the business.
  await thread.locator('li:not(.mine)', { hasText: 'Yes, in the settings.' }).waitFor()
  await thread.locator('textarea').fill('Found it')
  await thread.getByRole('button', { name: 'Send reply' }).click()
  await thread.locator('li.mine', { hasText: 'Found it' }).waitFor()
  // The first entry of one's own is the request itself. Had the tags become markup, `textContent`
  // would lack them.
  expect(await thread.locator('li.mine').first().textContent()).toContain('<b>translate</b>')
  // The line about the sender has to follow a change of language while the thread is open.
  await page.evaluate(() => window.WrenfoldI18n!.setLang('de'))
  await thread.getByText('Von Maren Holt <owner@demo.test>').waitFor()
  // Whoever answered last hears of it, though the request is closed.
  const rung = await backend.sql(`select recipient, body from notifications where title like 'Reply from %'`)
  // One row and no more: the admin who answered is told, and other operators aren't.
  expect(rung).toEqual([{ recipient: idOf('admin'), body: 'Invoices in French' }])
  // Starts from another view, so that the press in the bell has to bring the support view up by
  // itself.
  await desk.goto(`${backend.url}/app/admin.html#view-clients`)
  await desk.locator('#ntf-bell').click()
  await desk.locator('#ntf-list button', { hasText: 'Reply from Bow & Elbow' }).click()
  await desk.locator('#view-support.active').waitFor()
})

test('a visitor of the website, who has no portal, reads how to answer, and reaches whoever wrote', async () => {
  const backend = await backendForTest()
  // There is no `client_id`: whoever writes through the website belongs to no business and can
  // only be reached by mail.
  await backend.sql(
    `insert into messages (type, name, email, subject) values ('contact', 'Ida', 'ida@web.test', 'Prices')`,
  )
  const desk = await openPage(backend, 'admin.html#view-contact', { as: 'admin' })
  await desk.locator('#contact-list tr', { hasText: 'Ida' }).click()
  await desk.locator('#contact-detail textarea').fill('From $29.')
  await desk.getByRole('button', { name: 'Send reply' }).click()
  // The mail has to ask for an answer by mail and carry an address to answer to, as there is no
  // thread the visitor could open.
  await expect
    .poll(() => backend.sql(`select body, reply_to from local.outbox where recipient = 'ida@web.test'`))
    .toEqual([
      { body: expect.stringContaining('Reply to this email to answer.'), reply_to: expect.stringContaining('@') },
    ])
})

// The button is pressed six times and five replies must be stored: "No 3" is sent twice and counts
// once.
test('every reply is stored once, whatever gets lost on the way', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-support', { as: 'owner', expectedErrors: /Failed to load/ })
  await page.locator('#support-list tr[data-id]').first().click()
  const thread = page.locator('#sup-detail')
  const reply = async (text: string) => {
    await thread.locator('textarea').fill(text)
    await thread.getByRole('button', { name: 'Send reply' }).click()
  }
  const stored = async () =>
    (await backend.sql(`select body from message_replies where body like 'No %' order by created_at`)).map(
      ({ body }) => body,
    )
  // The thread can't be drawn anew, so that its form stays.
  await page.route('**/rest/v1/messages?*id=eq.*', (route) => route.abort())
  // The reply itself gets through; only reading the request afterwards fails. The input has to be
  // empty all the same, or a second press would send the text again.
  await reply('No 1')
  await page.getByText('This request could not be opened').waitFor()
  expect(await thread.locator('textarea').inputValue()).toBe('')
  await reply('No 2')
  // Both come from the same form, which wasn't drawn anew, and yet the second mustn't be taken for
  // a repetition of the first.
  await expect.poll(stored).toEqual(['No 1', 'No 2'])
  await page.unrouteAll()

  // The reply reaches the backend but its answer doesn't come back, so the page reports as unsaved
  // what is in fact stored.
  await loseNextAnswer(page, '**/rest/v1/message_replies*')
  await reply('No 3')
  await thread.getByText("The reply wasn't saved").waitFor()
  // The same text once more after such a failure must end up as the row that is already there.
  await reply('No 3')
  await thread.locator('li.mine', { hasText: 'No 3' }).waitFor()
  await page.unrouteAll()
  await loseNextAnswer(page, '**/rest/v1/message_replies*')
  await reply('No 4, but')
  await thread.getByText("The reply wasn't saved").waitFor()
  // Another text after such a failure is a new reply. It may neither replace "No 4, but" nor be
  // dropped as its repetition.
  await reply('No 5')
  await thread.locator('li.mine', { hasText: 'No 5' }).waitFor()
  // "No 4, but" belongs here although the page called it unsaved and it wasn't sent again.
  expect(await stored()).toEqual(['No 1', 'No 2', 'No 3', 'No 4, but', 'No 5'])
})

test('the oldest request is found among more than a thousand', async () => {
  const backend = await backendForTest()
  // Question n is n hours older than a year, so "Question 1100" is the oldest. The list reads the
  // newest first, and this one would be missing if reading stopped after a thousand.
  await backend.sql(`insert into messages (type, subject, created_at)
    select 'support', 'Question ' || n, now() - interval '1 year' - make_interval(hours => n) from generate_series(1, 1100) n`)
  const desk = await openPage(backend, 'admin.html#view-support', { as: 'admin' })
  await desk.locator('#support-list tr[data-id]').first().waitFor()
  // The search can find only what has been read, so a hit shows that the last rows arrived too.
  await desk.locator('#view-support').getByPlaceholder('Search…').fill('Question 1100')
  await desk.locator('#support-list tr', { hasText: 'Question 1100' }).waitFor()
})

test('what a business writes into a request that was closed unanswered rings for all operators, once an hour until they look', async () => {
  const { client, sql } = await backendForTest()
  const asked = `insert into messages (type, client_id, subject, status) values ('support', $1, 'Help', $2) returning id`
  const ask = async (status: string) => (await sql<{ id: string }>(asked, [firm, status]))[0]!.id
  const [closed, another, open] = [await ask('closed'), await ask('closed'), await ask('open')]
  // Writes a reply as the business, then counts the notifications for that request so far, for
  // admin and boss in this order. The numbers add up from call to call: an unchanged count means
  // that this reply rang for nobody.
  const rung = async (message_id: string) => {
    const reply = { message_id, author_id: idOf('office'), body: 'It still fails.' }
    expect((await client('office').from('message_replies').insert(reply)).error).toBeNull()
    const told = await sql('select recipient from notifications where message_id = $1', [message_id])
    return ['admin', 'boss'].map((who) => told.filter(({ recipient }) => recipient === idOf(who as Demo)).length)
  }
  // A request that is still open rings for neither of them.
  expect(await rung(open)).toEqual([0, 0])
  expect(await rung(closed)).toEqual([1, 1])
  // The second reply within the hour adds nothing, as both still have the first notification
  // unread.
  expect(await rung(closed)).toEqual([1, 1])
  // The limit holds for each request by itself, so another closed one rings at once.
  expect(await rung(another)).toEqual([1, 1])
  await sql('update notifications set read_at = now() where recipient = $1', [idOf('boss')])
  // Boss has looked and is told again, from 1 to 2. Admin hasn't, and stays at 1.
  expect(await rung(closed)).toEqual([1, 2])
  // Makes all notifications 61 minutes older instead of waiting. With the hour over, both are told
  // again though their last ones are unread: 1 becomes 2 and 2 becomes 3.
  await sql(`update notifications set created_at = created_at - interval '61 minutes'`)
  expect(await rung(closed)).toEqual([2, 3])
})
