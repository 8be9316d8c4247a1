/*
 * Runs the settings for homeowner work in a real browser page against a test backend, which the
 * tests share and don't reset between them. They cover choosing trades, work and towns, agreeing
 * to the terms and withdrawing, reads that fail, and saves that meet changes by a colleague or
 * break off halfway. Most checks go by the texts on the page; where it matters what was stored,
 * the database is asked directly. Tests that depend on a certain starting state write it
 * themselves first.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { loseNextAnswer, type OpenOptions, openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/**
 * `query` comes before the hash, as in `dashboard.html?as=…#view-settings`, because behind it the
 * page would not find it among its parameters.
 */
async function openWork(options: OpenOptions, query = ''): Promise<Page> {
  const page = await openPage(backend, `dashboard.html${query}#view-settings`, options)
  await showWork(page)
  return page
}
/**
 * An enabled fieldset in the form is the sign that the settings can be used. It may still be out
 * of sight, so being attached is enough. A reload needs this again, which is why it stands apart
 * from `openWork`.
 */
async function showWork(page: Page): Promise<void> {
  await page.locator('#pref-form fieldset:enabled').waitFor({ state: 'attached' })
  await page.locator('#settings-nav').getByRole('link', { name: 'Homeowner work' }).click()
}
const pane = (page: Page, name: string) => page.locator('[data-tabs="hw"]').getByRole('button', { name }).click()

test('a business says what it wants, agrees to the terms once it has read them, and sees what matches', async () => {
  // Without this an acceptance that is already stored would hide the button that the test is
  // about.
  await backend.sql('delete from marketplace_acceptances where client_id = $1', [otherFirm])
  const page = await openWork({ as: 'other' })
  await pane(page, 'Trades you want')
  // Those of its industry, until it says otherwise.
  expect(await page.locator('#mkt-trades :checked').evaluateAll((all) => all.map(({ value }: any) => value))).toEqual([
    'landscaping',
  ])
  await pane(page, 'Work you actually do')
  // The work list offers this because landscaping is ticked for the business by default, though it
  // was never saved.
  await page.getByLabel('Lawn mowing').check()
  await pane(page, 'Cities you cover')
  // The blank entry between the commas has to vanish and the spaces around the names too, while
  // `calgary` keeps its small letter. The message after saving shows both.
  await page.getByLabel('Cities and towns you work in').fill(' Red Deer, ,calgary')
  await page.getByText('Not saved yet — press Save trades & area').waitFor()
  await page.getByRole('button', { name: 'Save trades & area' }).click()
  await page
    .getByText('jobs in Red Deer, calgary for 1 trade — 1 open job match right now. Accept the marketplace terms')
    .waitFor()
  await pane(page, 'Fees, terms & status')
  const accept = page.getByRole('button', { name: 'Accept marketplace connections' })
  // The button is there but can't be pressed until the terms have been opened, which the next step
  // does.
  expect(await accept.isDisabled()).toBe(true)
  await page.getByText('Read the marketplace terms').click()
  await accept.click()
  await page.getByText('All set — 1 of 5 open jobs match you right now.').waitFor()
  await expectAccessible(page, '#s-homeowner')

  // A new price list leaves the choice to go on, to agree or to leave.
  await backend.sql(
    `insert into marketplace_fee_schedules (version, enabled, bands) select 9, true, jsonb_set(bands, '{0,fee}', '15')
     from marketplace_fee_schedules order by version desc limit 1`,
  )
  // The new list was put straight into the database, so the page learns of it by reading again. It
  // copies the latest list and changes the fee of its first band alone, to 15.
  await page.reload()
  await showWork(page)
  await page.getByText('The published fee schedule has changed to v9.').waitFor()
  // It pays by the old one until then.
  const prices = (await page.locator('#mkt-bands tr').allTextContents()).filter((text) => /v9|Under/.test(text))
  // Both lists stand below each other, the accepted one first. The first band shows the
  // difference: $0 by the old list, $15 by v9. The filter leaves out the other bands.
  expect(prices).toEqual(['What you pay until you accept v9', 'Under $500$0', 'What v9 asks for', 'Under $500$15'])
  expect(await accept.isVisible()).toBe(true)
  // Can be pressed although v9 was not accepted, since an older acceptance can be withdrawn as
  // well.
  await page.getByRole('button', { name: 'Withdraw', exact: true }).click()
  await page.getByText('homeowners can no longer choose you').waitFor()

  // The board leads back to them.
  await page.evaluate(() => (location.hash = 'view-mkt-jobs'))
  // Having withdrawn, the business meets a gate on the board, and its button has to end at the
  // terms again.
  await page.locator('#mkt-gate').getByRole('button').click()
  await page.getByText('Read the marketplace terms').waitFor()
})

test('what could not be read can’t be saved over', async () => {
  const page = await openWork({ as: 'owner', expectedErrors: /503/ })
  // The pattern covers the reads of both panels, `my_business_profile` as well as
  // `my_marketplace_services`. The page was opened before this, so the failure shows after the
  // reload.
  await page.route('**/rpc/my_*', (route) => route.fulfill({ status: 503, json: { message: 'Busy' } }))
  await page.reload()
  await showWork(page)
  await page.getByText('Your towns and papers could not be loaded').waitFor()
  // An empty form with a button to save could wipe what is stored, so the button has to stay
  // hidden.
  expect(await page.locator('#biz-save').isVisible()).toBe(false)
  await pane(page, 'Trades you want')
  await page.getByText('What you told us about homeowner jobs could not be loaded').waitFor()
  expect(await page.locator('#mkt-save').isVisible()).toBe(false)
  await page.unroute('**/rpc/my_*')
  // One panel is tried again by itself, without a reload, and must come back with its choices.
  await page.locator('#mkt-panel').getByRole('button', { name: 'Try again' }).click()
  await page.getByLabel('Plumbing').waitFor()
})

test('towns and papers are corrected for the business that is open, beside what others correct meanwhile', async () => {
  const page = await openWork({ as: 'agent' }, `?as=${firm}`)
  await pane(page, 'Licences & insurance')
  // Typed before the towns are touched. Adding and removing towns draws the papers again, and the
  // number must outlive that.
  await page.locator('#biz-insurance').fill('FM-9')
  await pane(page, 'Towns you work in')
  const town = page.locator('#biz-area-add')
  const long = 'A'.repeat(100)
  // Two of the four are added: the second is the same place as the first, `…` has neither letter
  // nor digit, and the long one is cut to 80 characters.
  for (const name of ['Black Diamond', 'black-diamond', '…', long]) {
    await town.fill(name)
    await town.press('Enter')
  }
  // Four stored towns and the two new ones.
  expect(await page.locator('#biz-areas li').count()).toBe(6)
  await page.getByRole('button', { name: 'Remove Okotoks' }).click()
  const wcb = { p_kind: 'wcb', p_number: 'W-2', p_photo: null, p_note: null }
  // The owner stores these while the page still holds its older reading. `Banff` and the WCB
  // number are unknown to the page.
  const owner = backend.client('owner')
  await owner.rpc('save_business_credential', wcb)
  await owner.rpc('set_business_areas', { p_areas: ['Calgary', 'Airdrie', 'Okotoks', 'Banff'] })
  await page.locator('#biz-save').click()
  await page.getByText('Saved ✓').waitFor()
  const [kept] = await backend.sql(
    `select service_areas, (select json_object_agg(kind, number) from business_credentials where client_id = $1) as papers
     from client_settings where client_id = $1`,
    [firm],
  )
  // `Okotoks` is gone because it was removed here, though the owner's list still had it. `Banff`
  // stays and the towns added here follow it. `W-2` stays because the page sends just the
  // insurance, the one paper that was touched.
  expect(kept).toEqual({
    service_areas: ['Calgary', 'Airdrie', 'Banff', 'Black Diamond', long.slice(0, 80)],
    papers: { licence: 'Calgary 1180-44712', insurance: 'FM-9', wcb: 'W-2' },
  })
})

test('a trade that is taken back after only a part was saved is gone', async () => {
  const trades = () =>
    backend.sql('select marketplace_trades as kept from client_settings where client_id = $1', [firm])
  // Gives the form a known beginning, so that landscaping can come from nowhere but this test.
  await backend.sql(`update client_settings set marketplace_trades = '{plumbing}' where client_id = $1`, [firm])
  const page = await openWork({ as: 'owner', expectedErrors: /503/ })
  const busy = { status: 503, json: { message: 'Busy' } }
  // Fails once, at the second step of the save. By then the trades are stored, and the next press
  // goes through.
  await page.route('**/rpc/set_marketplace_services', (route) => route.fulfill(busy), { times: 1 })
  await pane(page, 'Trades you want')
  const trade = page.locator('#mkt-trades [value=landscaping]')
  await trade.check()
  await pane(page, 'Work you actually do')
  await page.getByLabel('Lawn mowing').check()
  const save = page.getByRole('button', { name: 'Save trades & area' })
  await save.click()
  await page.getByText('but the work list was not').waitFor()
  expect(await trades()).toEqual([{ kept: expect.arrayContaining(['landscaping']) }])
  await pane(page, 'Trades you want')
  // The form now says `plumbing` again, as at the beginning, but `landscaping` is stored. It must
  // be known as the page's own earlier try, or it would be taken for a colleague's entry and kept.
  await trade.uncheck()
  await save.click()
  await page.locator('#mkt-msg', { hasText: 'Saved.' }).waitFor()
  expect(await trades()).toEqual([{ kept: ['plumbing'] }])
})

test('trades, kinds of work and towns that a colleague has changed meanwhile stay as they are now', async () => {
  const owner = backend.client('owner')
  // Entries without a client belong to the catalogue that is offered to every business. The
  // procedure wants their ids, the test speaks of their labels.
  const services = await backend.sql('select id, label_en from trade_services where client_id is null')
  const idOf = (label: string) => services.find(({ label_en }) => label_en === label)!.id
  const store = async (trades: string[], work: string[], towns: string[]) => {
    await owner.rpc('set_marketplace_profile', { p_trades: trades }).throwOnError()
    await owner.rpc('set_marketplace_services', { p_service_ids: work.map(idOf) }).throwOnError()
    await owner.rpc('set_marketplace_cities', { p_cities: towns }).throwOnError()
  }
  // What the form begins with. Everything below is judged against these three lists.
  await store(['plumbing', 'hvac'], ['Leak repair', 'Boiler'], ['Calgary', 'Airdrie'])
  const page = await openWork({ as: 'owner', expectedErrors: /ERR_FAILED/ })
  await pane(page, 'Trades you want')
  await page.locator('#mkt-trades [value=landscaping]').check()
  await pane(page, 'Work you actually do')
  await page.getByLabel('Lawn mowing').check()
  await page.getByLabel('Boiler').uncheck()
  await pane(page, 'Cities you cover')
  const towns = page.getByLabel('Cities and towns you work in')
  await towns.fill('Calgary, Airdrie, Okotoks')
  // The colleague drops `hvac` and `Airdrie` and adds `roofing`, `New roof` and `Banff`, after the
  // form was filled and before it is saved.
  await store(['plumbing', 'roofing'], ['Leak repair', 'Boiler', 'New roof'], ['Calgary', 'Banff'])
  // The answer to the last step gets lost, and one of its towns is taken back before it is sent again.
  await loseNextAnswer(page, '**/set_marketplace_cities')
  const save = page.getByRole('button', { name: 'Save trades & area' })
  await save.click()
  await page.getByText('but the city list was not').waitFor()
  // The lost try had stored `Calgary, Banff, Okotoks`. Leaving out `Okotoks` now must remove it,
  // while `Banff`, which this form never named, must stay.
  await towns.fill('Calgary, Cochrane')
  await save.click()
  await page.locator('#mkt-msg', { hasText: 'Saved.' }).waitFor()
  const [kept] = await backend.sql(
    `select marketplace_trades as trades, marketplace_cities as towns, array(select label_en from marketplace_services c
       join trade_services t on t.id = c.service_id where c.client_id = s.client_id order by 1) as work
     from client_settings s where client_id = $1`,
    [firm],
  )
  // `hvac` and `Airdrie` don't come back, although the form still had them at the first save: they
  // were there at the beginning, so they are no change of this page. `Boiler` goes because it was
  // unticked here. The work is sorted by label in the query; the other two show the stored order.
  expect(kept).toEqual({
    trades: ['plumbing', 'roofing', 'landscaping'],
    work: ['Lawn mowing', 'Leak repair', 'New roof'],
    towns: ['Calgary', 'Banff', 'Cochrane'],
  })
})
