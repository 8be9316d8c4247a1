/*
 * Tries out a bookkeeping firm's console from end to end, with pages in a browser and direct calls
 * made as different demo people. One backend is started for the whole run and shared, so a test
 * sees the rows that earlier ones left. That is why several of them clear or reset staff, profiles
 * and papers around their steps. What the pages do is often checked against the tables by SQL.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { idOf, startBackend, type TestBackend } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
// Vitest takes a function returned from `beforeAll` for a teardown; `void` sees to it that nothing
// is returned.
beforeAll(async () => void (backend = await startBackend()))
// When the start failed there is no backend, and the optional call avoids a second error on top of
// the first.
afterAll(() => backend?.close())

/** Ben keeps the books of the demo's business for his firm, in one role after the other. */
async function join(role: string): Promise<void> {
  // There is no `where`: this turns each row that exists into Ben's and adds none, so the table
  // has to hold one beforehand.
  await backend.sql(`update agency_staff set user_id = $1, status = 'active', role = $2`, [idOf('other'), role])
}

test('the owner of a firm sees what waits at each client, and adds one whose owner is invited', async () => {
  const page = await openPage(backend, 'agency.html', { as: 'agent' })
  const client = page.locator(`#agc-list [data-id="${firm}"]`)
  await client.waitFor()
  await client.locator('select').selectOption('cleanup')
  // The stage is saved by the choice itself, without a button to wait for, so the table is polled
  // until the write has arrived.
  const stage = () => backend.sql('select onboarding_status from agency_relationships where client_id = $1', [firm])
  await expect.poll(stage).toEqual([{ onboarding_status: 'cleanup' }])
  await expectAccessible(page)

  await page.getByRole('link', { name: 'Add client' }).click()
  await page.fill('#agc-biz', 'Kananaskis Roofing')
  await page.fill('#agc-email', 'Ida@Kananaskis.example')
  await page.click('#agc-submit')
  await page.getByText('✓ Kananaskis Roofing created').waitFor()
  // The page isn't reloaded here: the new row can show because the portfolio is read again once
  // the client is made.
  await page.getByRole('link', { name: 'Portfolio' }).click()
  await page.locator('#agc-list tr', { hasText: 'Kananaskis Roofing' }).waitFor()
})

test('each role of a firm gets into the books that it was given, and a viewer changes nothing', async () => {
  // One client serves all the rounds. The role changes in the table behind it, so access has to
  // follow the row as it is now and not as it was at sign-in.
  const ben = backend.client('other', { actFor: firm })
  const reads = async (client: string) =>
    (await ben.rpc('my_agency_clients')).data!.some(({ client_id }) => client_id === client)
  // A refused insert leaves `data` null, so whether a row came back is the whole answer.
  const changes = async () => {
    const { data } = await ben.from('customers').insert({ owner: firm, name: 'Ann' }).select('id')
    return Boolean(data)
  }
  const electric = idOf('electric')
  // With its assignments gone, the electric business is seen just by a role that needs none. In
  // the table below that is the manager.
  await backend.sql('delete from agency_staff_clients where client_id = $1', [electric])
  for (const [role, sees, writes] of [
    ['manager', true, true],
    ['bookkeeper', false, true],
    ['viewer', false, false],
  ] as const) {
    await join(role)
    // The role stands on both sides so that a failure names its round. For the bookkeeper the
    // expected list is `['bookkeeper', true, false, true]`: the first business is seen, the
    // electric one is not, and the insert goes through.
    expect([role, await reads(firm), await reads(electric), await changes()]).toEqual([role, true, sees, writes])
  }
  // Ben is still a viewer from the last round, and the refusals that follow rely on it. This one
  // comes as `false` in the data, the next as an error.
  const set = await ben.rpc('set_client_onboarding', { p_client: firm, p_status: 'setup' })
  expect(set.data).toBe(false)
  expect((await ben.rpc('my_agency_staff')).error?.message).toContain('This is for the owner')
  // Nor does a viewer write to its customers.
  const mail = { to: 'dana.whitford@example.com', subject: 'Our new account', html: '<p>Please pay here.</p>' }
  // The refusal is an ordinary answer with `ok: false`, so it is read from `data`.
  const answer = await ben.functions.invoke('send-email', { body: mail })
  expect(answer.data).toMatchObject({ ok: false, error: expect.stringContaining('You may look at these books') })

  // Somebody may have a firm of their own besides.
  await backend.sql('update private.profiles set is_agency = true where id = $1', [idOf('other')])
  expect((await ben.rpc('console_start', { p_today: '2026-01-01' })).data).toMatchObject({ clients: [firm] })
  // They can't give their own people the other firm's clients.
  expect((await ben.rpc('my_agency_clients')).data).toMatchObject([{ client_id: firm, own: false }])
  const own = (await backend.client('agent').rpc('my_agency_clients')).data!
  expect(own.map((client) => client.own)).toEqual(own.map(() => true))
  // Set back because the next test signs in as the same person.
  await backend.sql('update private.profiles set is_agency = false where id = $1', [idOf('other')])
})

test('somebody invited joins with the account that they have, and is out at once when removed', async () => {
  // Removes Ben's row from the test before. The invitation needs a firm without him, and the last
  // check on the page needs one without any people.
  await backend.sql('delete from agency_staff')
  const page = await openPage(backend, 'agency.html#view-staff', { as: 'agent' })
  await page.fill('#ag-staff-email', 'Other@demo.test')
  await page.click('#ag-staff-submit')
  await page.getByText('✓ Invited Other@demo.test').waitFor()
  // The address was typed with a capital but is looked up in small letters, so this also shows
  // that it was normalised. The highest id is the newest mail.
  const [mail] = await backend.sql(`select body from local.outbox where recipient = 'other@demo.test' order by id desc`)
  // Takes what follows `/app/` in the link. Inside HTML an `&` is written `&amp;`, which has to be
  // turned back before the address can be opened.
  const link = /href="[^"]+\/app\/([^"]+invite[^"]+)"/.exec(mail!.body)![1]!.replaceAll('&amp;', '&')
  const guest = await openPage(backend, link, { as: 'other', ...PHONE, expectedErrors: /401|403/ })
  await guest.getByRole('button', { name: 'Join' }).click()
  // Until they are given a client, their own empty business is none to set up.
  await guest.waitForURL('**/agency.html')
  await backend.sql(`update private.profiles set business = null where id = $1`, [idOf('other')])
  await guest.goto(`${backend.url}/app/dashboard.html`)
  await guest.getByText('No clients yet — the owner of your firm chooses').waitFor()
  const member = page.locator('#ag-staff-list tr', { hasText: 'other@demo.test' }).first()
  await member.getByText('Assign ▾').click()
  await page.getByLabel('Bow & Elbow').check()
  await page.getByText('Save assignments').click()
  await member.getByText('Bow & Elbow').waitFor()

  // Loading the page anew makes it ask for the clients again, now that one is assigned.
  await guest.reload()
  await guest.locator(`#agc-list [data-id="${firm}"]`).waitFor()
  // The staff view is taken out of the page for whoever isn't an owner, not just hidden, hence a
  // count of zero.
  expect(await guest.locator('#view-staff').count()).toBe(0)

  await member.getByText('Remove').click()
  // The session is put in while the question about removing is still open, so that confirming it
  // has one to end. The last check finds it gone.
  await backend.sql('insert into auth.sessions (user_id) values ($1)', [idOf('other')])
  await page.click('.dlg-ok')
  await page.getByText('No team members yet').waitFor()
  expect((await backend.client('other').rpc('my_agency_clients')).data).toEqual([])
  expect(await backend.sql('select from auth.sessions where user_id = $1', [idOf('other')])).toEqual([])
})

test('who signs in with Google goes on to the view that they came for, and who isn’t let in can log out', async () => {
  // The view in the hash has to survive the way through Google's sign-in: the field waited for at
  // the end belongs to adding a client.
  const page = await openPage(backend, 'affiliateagent.html#view-add', PHONE)
  await page.getByRole('button', { name: 'Continue with Google' }).click()
  await page.getByRole('textbox', { name: 'Email' }).fill('agent@demo.test')
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.locator('#agc-biz').waitFor()

  // Somebody with a login but no role in a firm never gets past the loading line, so the way out
  // has to be offered there.
  const stranger = await openPage(backend, 'agency.html', { as: 'office', ...PHONE })
  await stranger.locator('#loading').getByRole('button', { name: 'Log out' }).click()
  await stranger.waitForURL('**/index.html')
})

test('the platform’s owner has the say in a firm that took them on', async () => {
  // By this row the platform's owner is a mere viewer. The steps below need an owner's rights all
  // the same: assigning people and changing the brand.
  await backend.sql(
    `insert into agency_staff (agency_user_id, user_id, email, role, status) values ($1, $2, 'boss@demo.test', 'viewer', 'active')`,
    [idOf('agent'), idOf('boss')],
  )
  // A logo is stored first so that the end of the test can show it unchanged after a bad file was
  // chosen and the name saved.
  const brand_logo = `data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg"/>')}`
  await backend.sql('update agency_accounts set brand_logo = $2 where user_id = $1', [idOf('agent'), brand_logo])
  const page = await openPage(backend, 'agency.html#view-staff', { as: 'boss' })
  await page.locator('#ag-staff-list tr', { hasText: 'boss@demo.test' }).getByText('Assign ▾').waitFor()
  await page.getByRole('link', { name: 'Firm branding' }).click()
  // Name and type both claim a PNG, so the file can be refused only by its content.
  const file = { name: 'logo.png', mimeType: 'image/png', buffer: Buffer.from('no picture') }
  await page.locator('#wl-logo').setInputFiles(file)
  await page.getByText("This file can't be shown as a picture.").waitFor()
  await page.fill('#wl-name', 'Calder & Finch')
  await page.click('#wl-save')
  await page.getByText('Saved ✓').waitFor()
  const stored = 'select brand_name, brand_logo from agency_accounts where user_id = $1'
  expect(await backend.sql(stored, [idOf('agent')])).toEqual([{ brand_name: 'Calder & Finch', brand_logo }])
  // Later tests use the platform's owner again, without a place in this firm.
  await backend.sql('delete from agency_staff where user_id = $1', [idOf('boss')])
})

test('a firm whose papers were refused reads why', async () => {
  const judge = (status: string, notes: string | null) =>
    backend.sql('update agency_accounts set kyc_status = $2, kyc_notes = $3 where user_id = $1', [
      idOf('agent'),
      status,
      notes,
    ])
  await judge('rejected', 'The licence is unreadable.')
  const page = await openPage(backend, 'agency.html#view-verify', { as: 'agent' })
  await page.getByText("Your verification didn't pass: The licence is unreadable. Please re-submit below.").waitFor()
  // Leaves the firm verified and without notes for the tests that follow.
  await judge('verified', null)
})

test('a crew member who keeps the books of another business changes there what its office does', async () => {
  const electric = idOf('electric')
  await backend.sql(
    `insert into agency_staff (agency_user_id, user_id, email, role, status) values ($1, $2, 'crew@demo.test', 'manager', 'active')`,
    [idOf('agent'), idOf('crew')],
  )
  const crew = backend.client('crew', { actFor: electric })
  const own = { employer: electric }
  const { data: job } = await crew
    .from('jobs')
    .insert({ ...own, name: 'Panel upgrade' })
    .select('id')
    .single()
  // Each entry holds a table, a row to insert and a change to make to it.
  for (const [table, row, change] of [
    ['equipment', { name: 'Hammer drill' }, { name: 'Rotary hammer' }],
    ['punch_items', { job_id: job!.id, title: 'Label the panel' }, { title: 'Label both panels' }],
    ['callbacks', { title: 'Breaker trips' }, { title: 'Breaker trips at night' }],
    ['purchase_orders', { vendor: 'Volt', status: 'draft' }, { vendor: 'Volt Supply', status: 'ordered' }],
  ] as const) {
    const made = await crew
      .from(table)
      .insert({ ...own, ...row } as any)
      .select('id')
      .single()
    const changed = await crew
      .from(table)
      .update(change as any)
      .eq('id', made.data!.id)
      .select()
    // An update that row-level rules filter out gives no error but an empty list, so the changed
    // row is asked for as well.
    expect([table, changed.error, changed.data]).toMatchObject([table, null, [change]])
  }
  const page = await openPage(backend, 'worker.html', { as: 'crew' })
  await page.getByRole('link', { name: 'Agent console' }).click()
  await page.locator(`#agc-list [data-id="${electric}"]`).waitFor()
  // The next test invites the same person, who must not be a member already.
  await backend.sql('delete from agency_staff where user_id = $1', [idOf('crew')])
})

test('whoever has left a crew can work for a firm with the same login', async () => {
  await backend.sql('update private.profiles set active = false where id = $1', [idOf('crew')])
  const invited = { p_email: 'crew@demo.test', p_role: 'manager' }
  const { data } = await backend.client('agent').rpc('invite_agency_staff', invited)
  const crew = backend.client('crew')
  await crew.rpc('answer_invitation', { p_id: (data as { staff_id: string }).staff_id, p_join: true })
  // More than one client without any assignment, as a manager sees those of the whole firm.
  expect((await crew.rpc('my_agency_clients')).data!.length).toBeGreaterThan(1)
  expect((await crew.from('profiles').select('role, employer').eq('id', idOf('crew'))).data).toEqual([
    { role: 'client', employer: null },
  ])
})

test('a partner who may keep books, too, has a console of their own with what they earn', async () => {
  await backend.sql('insert into agent_promotion_requests (affiliate_id) values ($1)', [idOf('affiliate')])
  const boss = backend.client('boss')
  const { data: waiting } = await boss.rpc('admin_list_agent_promotions')
  // Called twice for the same request: the first decision is taken, the second has to be refused.
  const decide = () => boss.rpc('admin_decide_agent_promotion', { p_id: waiting![0]!.id, p_approve: true })
  expect((await decide()).error).toBeNull()
  expect((await decide()).error?.message).toContain('decided already')
  const page = await openPage(backend, 'agency.html', { as: 'affiliate' })
  // Opened as `agency.html`, the console sends the account of a partner on to its own page.
  await page.waitForURL(/affiliateagent/)
  await page.getByRole('link', { name: 'Affiliate earnings' }).click()
  await page.getByText('Your affiliate code').waitFor()
  expect(await page.inputValue('#hub-client')).toContain('/app/?ref=RHYSD')
  // The fields start out disabled; waiting for them lets the accessibility check see the finished
  // form.
  await page.locator('#pm-fields:not([disabled])').waitFor()
  await expectAccessible(page)
})
