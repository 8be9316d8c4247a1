/*
 * Plays the job marketplace from both sides: homeowners post, choose and hire through homeowner(),
 * while businesses see the board, show interest and agree to terms through their own clients. The
 * tests share one backend and build on each other, since published price lists, accepted terms and
 * the second business's sign-up carry over, so their order matters. Through all of it runs the
 * rule that a homeowner's contact details reach no business before the fee is settled.
 */
import { beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { homeowner } from '../../tests/homeowners'
import { writeJobMails } from '../marketplace-mails'
import { lookAfter } from '../providers/delivery'
import { firm, idOf, otherFirm } from '../seed/world'

let backend: TestBackend
let leak: string
beforeAll(async () => {
  backend = await startBackend()
  leak = (await backend.sql(`select id from trade_services where trade_key = 'plumbing' and key = 'leak'`))[0]!.id
  // Vitest runs a function returned from beforeAll as the teardown.
  return () => backend.close()
})

const person = { name: 'Vera Lindqvist', email: 'Vera@lindqvist.example', phone: '403 555 0177' }
const job = {
  title: 'Pipe under the sink leaks',
  trade_key: 'plumbing',
  city: 'Calgary',
  region: 'Alberta',
  country: 'Canada',
  budget_band: 'small',
  address: '8 Birch Row',
  homeowner: person,
}
/**
 * Counts the posted jobs, so that each gets an id of its own which a test can work out again from
 * the number.
 */
let posts = 0
/**
 * The change is spread last and can replace anything, even the id; the counter goes up all the
 * same.
 */
const post = (change: object = {}) =>
  homeowner(backend, 'posts_job', { p: { ...job, id: idOf(`job ${++posts}`), service_id: leak, ...change } })
const board = async (who: 'owner' | 'other' = 'owner') =>
  (await backend.client(who).rpc('marketplace_open_jobs')).data as any
const interest = (p_job: string, more = {}) =>
  backend
    .client('owner')
    .rpc('marketplace_show_interest', { p_job, p_message: null, p_quote_low: null, p_quote_high: null, ...more })
/**
 * Adds a price list one version above the highest, with a single band whose key matches the budget
 * band of the sample job. Publishing alone binds nobody to a higher fee: a business has to accept
 * the terms afterwards.
 */
const publishFee = (fee: number) =>
  backend.sql(
    `insert into marketplace_fee_schedules (version, enabled, bands)
     select max(version) + 1, true, jsonb_build_array(jsonb_build_object('key', 'small', 'label', 'Small', 'fee', $1::numeric)) from marketplace_fee_schedules`,
    [fee],
  )

// The sample job is in Calgary, Alberta, for a leak. Case, spaces around the name and a province's
// short form make no difference, but the region has to match as well as the town. The roofing case
// drops the service, because the leak belongs to plumbing.
test.each([
  ['the same town, written otherwise', { city: 'CALGARY ' }, true],
  ['another town', { city: 'Lethbridge' }, false],
  ['a town of that name elsewhere', { region: 'Ontario' }, false],
  ['an abbreviated province', { region: 'AB' }, true],
  ['no kind of work named', { service_id: null }, true],
  ['a trade that the business doesn’t want', { trade_key: 'roofing', service_id: null }, false],
])('%s: the job is on the board %s', async (_case, change, shown) => {
  const id = await post(change)
  // Looks for this job's id only, as jobs from earlier cases are still on the board.
  expect((await board()).jobs.some((one: any) => one.id === id)).toBe(shown)
})

test('a kind of work that nobody ticked reaches nobody, and empty lists never mean everything', async () => {
  const { data: ticked } = await backend.client('owner').rpc('my_marketplace_services')
  const all = ticked!.map(({ service_id }) => service_id!)
  const save = (p_service_ids: string[]) => backend.client('owner').rpc('set_marketplace_services', { p_service_ids })
  const id = await post()
  const isShown = async () => (await board()).jobs.some((one: any) => one.id === id)
  await save(all.filter((service) => service !== leak))
  expect(await isShown()).toBe(false)
  // With nothing ticked, even the job posted above without a kind of work disappears from the
  // board.
  await save([])
  expect((await board()).jobs).toEqual([])
  // Also puts the selection back for the tests that follow, which need leak jobs on the owner's
  // board.
  await save(all)
  expect(await isShown()).toBe(true)
})

test('a homeowner’s contact stays in the database until the fee is settled, by the price list that was agreed to', async () => {
  const owner = backend.client('owner')
  const free = await post()
  await interest(free)
  await publishFee(40)
  // Published since: it can't apply yet, nor can anybody agree to it by mistake who has read the one before.
  const unread = await owner.rpc('accept_marketplace_terms', { p_metadata: { read: 1 } })
  expect(unread.error?.message).toContain('Read the new one')
  // Chosen while the business is still bound by its earlier agreement, so the list with 40 doesn't
  // count: the fee is 0, waived, and the contact is open at once.
  const first = await homeowner(backend, 'chooses', { p_job: free, p_business: firm })
  await owner.rpc('accept_marketplace_terms', { p_metadata: {} })
  const paid = await post()
  await interest(paid)
  const second = await homeowner(backend, 'chooses', { p_job: paid, p_business: firm })
  // Comes after the second choice and must not change it: that connection stays at the 40 agreed
  // to, not 90.
  await publishFee(90)
  const { data } = (await owner.rpc('my_marketplace_connections')) as any
  const seen = (id: string) => data.find((one: any) => one.id === id)
  expect(seen(first)).toMatchObject({
    unlocked: true,
    fee_amount: 0,
    fee_status: 'waived',
    homeowner_phone: person.phone,
  })
  // The same homeowner had already chosen this business for the first job, hence one repeat.
  expect(seen(second)).toMatchObject({ unlocked: false, fee_amount: 40, fee_status: 'due', repeat_with_you: 1 })
  // Searches the whole answer as text, so a contact detail in any field would show up, the phone
  // number with or without its space.
  expect(JSON.stringify([seen(second), await board()])).not.toMatch(/Vera|lindqvist|555.?0177|Birch/)

  // They can talk all the same, and a message that was sent twice is one.
  const words = { p_connection: second, p_body: 'When can you come?', p_id: idOf('words') }
  for (const _ of [1, 2]) await homeowner(backend, 'writes', words)
  expect((await owner.rpc('marketplace_thread', { p_connection: second })).data).toMatchObject([
    { sender: 'homeowner', body: words.p_body },
  ])
  // A business outside the connection can neither read the thread nor, below, write to it.
  expect((await backend.client('other').rpc('marketplace_thread', { p_connection: second })).error).not.toBeNull()
  expect(
    (await backend.client('other').rpc('marketplace_send', { p_connection: second, p_body: 'Hello' })).error,
  ).not.toBeNull()
})

test('who agreed in the first setup, which knows of no fees, owes none', async () => {
  const other = backend.client('other')
  const marketplace = {
    opt_in: true,
    accept_terms: true,
    trades: ['plumbing'],
    service_ids: [leak],
    cities: ['Calgary'],
  }
  expect((await other.rpc('save_business_setup', { p: { lang: 'en', marketplace } })).error).toBeNull()
  // Version 1 is recorded although newer lists with 40 and 90 have been published by now.
  expect((await other.rpc('marketplace_acceptance', { p_client: otherFirm })).data).toMatchObject({
    fee_schedule_version: 1,
  })
  const id = await post()
  const feeNow = async () => (await board('other')).jobs.find((one: any) => one.id === id).fee_if_chosen
  expect(await feeNow()).toBe(0)
  await other.rpc('accept_marketplace_terms', { p_metadata: {} })
  // The 90 comes from the list that the test before published last, so this test can't run on its
  // own.
  expect(await feeNow()).toBe(90)
  // Nor does a second setup take back what they agreed to since.
  expect((await other.rpc('save_business_setup', { p: { lang: 'en', marketplace } })).error).toBeNull()
  expect(await feeNow()).toBe(90)
})

test('only a business that agreed and still offers can be chosen, once', async () => {
  const id = await post()
  const choose = () => homeowner(backend, 'chooses', { p_job: id, p_business: firm })
  // Nobody has shown interest yet, so there is no offer to choose.
  await expect(choose()).rejects.toThrow('no longer offers')
  expect((await interest(id, { p_quote_low: 900, p_quote_high: 400 })).error?.message).toContain('lower to the higher')
  // One end of the range is enough. This interest outlasts the withdrawal and the change of towns
  // below, and it counts again once both are undone.
  await interest(id, { p_quote_low: 400 })
  await backend.client('owner').rpc('withdraw_marketplace_terms')
  await expect(choose()).rejects.toThrow('no longer offers')
  expect((await interest(id)).error?.message).toContain('Accept the marketplace terms first')
  await backend.client('owner').rpc('accept_marketplace_terms', { p_metadata: {} })
  // Nor does it owe a fee for a town that it has given up since.
  const cover = (p_cities: string[]) => backend.client('owner').rpc('set_marketplace_cities', { p_cities })
  await cover(['Lethbridge'])
  await expect(choose()).rejects.toThrow('no longer offers')
  await cover(['Calgary'])
  // Two choices at the same moment, as from a double click, must end in one connection with one
  // id.
  const [one, other] = await Promise.all([choose(), choose()])
  expect(one).toBe(other)
  // Once chosen, the business can't back out by withdrawing its interest.
  expect((await backend.client('owner').rpc('marketplace_withdraw_interest', { p_job: id })).error).not.toBeNull()
  // Hiring a second time changes nothing and raises no error.
  for (const _ of [1, 2]) await homeowner(backend, 'hires', { p_connection: one })
  const lost = await backend
    .client('owner')
    .rpc('marketplace_set_outcome', { p_connection: one, p_outcome: 'lost', p_note: null })
  expect(lost.error?.message).toContain('This job is hired')
  // The ledger entry has the connection's id, and there is exactly one despite the repeated calls.
  const ledger = await backend.sql('select channel, client_id, status from acquisition_ledger where id = $1', [one])
  expect(ledger).toEqual([{ channel: 'marketplace', client_id: firm, status: 'hired' }])
})

test('a customer who keeps a home file asks the business first, unless it has withdrawn from that', async () => {
  const customer = 'dana.whitford@example.com'
  const owner = backend.client('owner')
  // The address is linked in capitals and used in small letters below, so the match must not
  // depend on case.
  const link = () => homeowner(backend, 'links_home', { p_email: customer.toUpperCase(), p_business: firm })
  const due = {
    p_email: customer,
    p_business: firm,
    p_service: 'Furnace tune-up',
    p_message: 'Last done a year ago',
    p_id: idOf('due'),
  }
  const ask = () => homeowner(backend, 'asks_business', due)
  await owner.rpc('set_home_share', { p_enabled: false })
  // While sharing is off, linking answers false without an error; only asking the business fails.
  expect(await link()).toBe(false)
  await expect(ask()).rejects.toThrow("isn't linked")
  await owner.rpc('set_home_share', { p_enabled: true })
  expect(await link()).toBe(true)
  // Both requests carry the same id, so they count as one in the status below.
  for (const _ of [1, 2]) await ask()
  const { data } = await owner.rpc('home_share_status')
  expect(data).toEqual({ enabled: true, linked_homes: 2, requests_from_home_file: 1 })
})

test('what is wrong at a home stands on the board as far as it can be read', async () => {
  // Entries that aren't objects with a label are dropped one by one, and a value that isn't a list
  // reads as empty. Neither may keep the board from loading.
  const id = await post({ issues: [null, 'Drips', { label: 'Smells' }] })
  const none = await post({ issues: { label: null } })
  const issuesOf = async (job: string) => (await board()).jobs.find((one: any) => one.id === job).issues
  expect([await issuesOf(id), await issuesOf(none)]).toEqual([[{ label: 'Smells' }], []])
})

test('a job runs out, and nobody without the service key tells of homeowners', async () => {
  const id = await post()
  // The next query runs later than this now(), so the job has run out without any waiting.
  await backend.sql(`update marketplace_jobs set expires_at = now() where id = $1`, [id])
  expect((await board()).jobs.some((one: any) => one.id === id)).toBe(false)
  expect((await interest(id)).error?.message).toContain('no longer open')
  for (const caller of [backend.client(), backend.client('owner'), backend.client('boss')]) {
    // 42501 is PostgreSQL's code for missing privileges. Visitors, businesses and the platform's
    // owner all get it.
    expect((await caller.rpc('homeowner_chooses', { p_job: id, p_business: otherFirm })).error?.code).toBe('42501')
  }
})

test('a business gets at most ten mails a day about jobs, each once and without the homeowner', async () => {
  // Some of what earlier jobs gave rise to may have been handed over by now.
  await backend.sql('delete from marketplace_outbox')
  await backend.sql('delete from local.outbox')
  // Another mail on its way to both businesses holds these back.
  await backend.sql(
    `insert into local.outbox (kind, recipient, body, state, due_at)
     select 'mail', wf.reply_address(id), '', 'sending', now() + interval '1 hour' from unnest($1::uuid[]) id`,
    [[firm, otherFirm]],
  )
  for (let at = 0; at < 12; at++) await post()
  // The id of the twelfth job, posted once more below: a repeated post must not bring a second
  // mail.
  const id = idOf(`job ${posts}`)
  await post({ id })
  await writeJobMails(backend.context)
  // As long as none could be handed over, the platform's owner may press for it as often as they like.
  for (const _ of [1, 2]) {
    // Twelve jobs for two businesses would make 24 mails; ten a day for each leaves 20. Pressing
    // again gives the same number and doesn't add any.
    expect((await backend.client('boss').rpc('admin_marketplace_outbox_redispatch')).data).toBe(20)
    await writeJobMails(backend.context)
  }
  // With the blocking mails gone, the next round can hand over what was held back.
  await backend.sql(`delete from local.outbox where state = 'sending'`)
  await lookAfter(backend.context)
  // All the jobs share one title, so this subject finds every mail about them.
  const mails = await backend.sql(`select recipient, body from local.outbox where subject = $1`, [
    `New homeowner job: ${job.title}`,
  ])
  // Both businesses want it.
  const recipients = mails.map(({ recipient }) => recipient)
  expect([...new Set(recipients)].map((one) => recipients.filter((other) => one === other).length)).toEqual([10, 10])
  expect(JSON.stringify(mails)).not.toMatch(/Vera|lindqvist|555.?0177|Birch/)
  // A single distinct status means that no entry is left waiting or failed.
  expect(await backend.sql('select distinct status from marketplace_outbox')).toEqual([{ status: 'sent' }])
})

test('a job that the platform closes costs nobody anything, nor does one while the latest price list asks for nothing', async () => {
  await publishFee(90)
  await backend.client('owner').rpc('accept_marketplace_terms', { p_metadata: {} })
  const chosenFor = async () => {
    const id = await post()
    await interest(id)
    const met = await homeowner(backend, 'chooses', { p_job: id, p_business: firm })
    // Reads afresh on each call, so the same connection can be compared before and after the job
    // is closed.
    const fee = async () =>
      (
        await backend.sql(
          `select fee_amount::float as asked, fee_status as status, fee_accrued::float as owed
           from marketplace_connections join acquisition_ledger using (id) where id = $1`,
          [met],
        )
      )[0]
    return { id, fee }
  }
  const { id, fee } = await chosenFor()
  expect(await fee()).toEqual({ asked: 90, status: 'due', owed: 90 })
  await backend.client('boss').rpc('admin_close_marketplace_job', { p_job: id, p_reason: 'closed by Wrenfold' })
  // The amount asked stays on record; only the status and what is owed change.
  expect(await fee()).toEqual({ asked: 90, status: 'waived', owed: 0 })
  await publishFee(0)
  // The business never accepted this list and is still bound to the one with 90. A dearer list
  // waits for consent, but a free one applies at once.
  expect(await (await chosenFor()).fee()).toEqual({ asked: 0, status: 'waived', owed: 0 })
})
