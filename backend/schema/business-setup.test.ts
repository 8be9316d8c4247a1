/*
 * Checks who is asked to set up a business, what a setup stores, and how credentials and skipped
 * setups are handled. All tests share one backend, which is first brought into a state where both
 * firms still need a setup. The order of the tests matters: the first leaves the asked businesses
 * untouched, the second completes the setup of `other`, and the last skips that of `owner`.
 * `stateOf` reads what the app would be told, while direct queries check what the tables hold.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { type Demo, firm, otherFirm } from '../seed/world'

let backend: TestBackend

beforeAll(async () => {
  backend = await startBackend()
  // Removes payments, invoices and the city of both firms, the state in which the first test
  // expects them to be asked. Payments go before the invoices that they belong to.
  await backend.sql('delete from invoice_payments where owner = any ($1)', [[firm, otherFirm]])
  await backend.sql('delete from invoices where owner = any ($1)', [[firm, otherFirm]])
  await backend.sql('update client_settings set city = null where client_id = any ($1)', [[firm, otherFirm]])
})
afterAll(() => backend?.close())

/**
 * Some answers are meant to come back changed: the name has spaces around it, and the country
 * isn't the one that the test finds stored afterwards.
 */
const told = {
  business_name: ' Sorensen Plumbing ',
  contact_name: 'Bill',
  phone: '403 555 0199',
  city: 'Red Deer',
  trade_mode: 'single',
  primary_trade: 'plumbing',
  crew_size: '5000',
  years_in_business: null,
  licence_no: 'L-1',
  insurance_no: '',
  wcb_no: '',
  heard_from: '',
  lang: 'fr',
  country: 'Mexico',
  marketplace_interest: true,
  service_areas: ['Red Deer', 'Blackfalds'],
}

const stateOf = async (who: Demo, actFor?: string) =>
  (await backend.client(who, { actFor }).rpc('business_setup_state')).data as any

test.each([
  ['other', undefined, true],
  ['owner', undefined, true],
  ['owner', 'their second business', false],
  ['office', undefined, false],
  ['crew', undefined, false],
  ['agent', undefined, false],
  ['affiliate', undefined, false],
  ['boss', undefined, false],
  ['boss', 'a customer of the platform', false],
] as const)('%s, acting for %s, is asked to set up the business: %s', async (who, place, asked) => {
  // The text in the table only says which business is meant. The owner gets the id of the second
  // business, looked up here, and the boss gets `otherFirm`; without a text `actFor` stays
  // undefined and people act for themselves.
  const [second] = await backend.sql('select client_id from owner_accounts where owner_user = $1', [firm])
  const actFor = place && (who === 'owner' ? second!.client_id : otherFirm)
  expect(await stateOf(who, actFor)).toMatchObject({ eligible: asked, needs_setup: asked })
  // Nothing is saved for those who are asked, because the next test needs `other` without a setup.
  // For the rest it isn't enough that the question is hidden: saving must fail too.
  if (asked) return
  const { error } = await backend.client(who, { actFor }).rpc('save_business_setup', { p: told })
  expect(error).not.toBeNull()
})

test('a setup is kept whole, also when it is sent twice', async () => {
  const { data: services } = await backend
    .client('other')
    .from('trade_services')
    .select('id')
    .eq('trade_key', 'plumbing')
  const ids = services!.map(({ id }) => id)
  const marketplace = {
    opt_in: true,
    accept_terms: true,
    trades: ['plumbing', 'hvac'],
    service_ids: ids,
    cities: ['Red Deer'],
  }
  const save = (more: object) => backend.client('other').rpc('save_business_setup', { p: { ...told, ...more } as any })

  // `cities` is a text where a list belongs. The city from `told` must not be stored either, which
  // shows that the answers and the marketplace part are saved together or not at all.
  expect((await save({ marketplace: { ...marketplace, cities: 'none' } })).error).not.toBeNull()
  expect(await stateOf('other')).toMatchObject({ needs_setup: true, business: { city: null } })

  // The second round repeats the first. The counts further down, one acceptance and each service
  // once, would double if a repeat added rows.
  for (const _ of [1, 2]) expect((await save({ marketplace })).error).toBeNull()
  const { business_name, country, ...answers } = await stateOf('other').then(({ business }) => business)
  expect(answers).toMatchObject({
    ...{ contact_name: 'Bill', phone: told.phone, city: 'Red Deer', trade_mode: 'single', primary_trade: 'plumbing' },
    ...{ crew_size: '5000', licence_no: 'L-1', service_areas: told.service_areas },
  })
  // The name was trimmed, and Canada stands although the request said Mexico.
  expect([business_name, country]).toEqual(['Sorensen Plumbing', 'Canada'])
  expect(await stateOf('other')).toMatchObject({ needs_setup: false, lang: 'fr' })
  const [stored] = await backend.sql(
    `select primary_trade, currency, industry_pack, marketplace_trades, marketplace_cities,
       (select count(*)::int from marketplace_services where client_id = s.client_id) as services,
       (select count(*)::int from marketplace_acceptances where client_id = s.client_id) as acceptances
     from client_settings s where client_id = $1`,
    [otherFirm],
  )
  // The settings hold the trade as `Plumber`, while the setup state above gives the key `plumbing`
  // back. Both forms have to stay in step when either side changes.
  expect(stored).toEqual({
    ...{
      primary_trade: 'Plumber',
      currency: 'CAD',
      industry_pack: 'landscaping',
      marketplace_trades: ['plumbing', 'hvac'],
    },
    ...{ marketplace_cities: ['Red Deer'], services: ids.length, acceptances: 1 },
  })
})

test('a credential is checked again when its number or photo changes, and no photo leaves the database', async () => {
  const save = (p_number: string, p_photo: string | null = null, who: Demo = 'owner') =>
    backend.client(who).rpc('save_business_credential', { p_kind: 'licence', p_number, p_photo, p_note: null })
  const kept = () =>
    backend.sql(
      `select number, photo, verified_status from business_credentials where client_id = $1 and kind = 'licence'`,
      [firm],
    )
  const photo = 'data:image/jpeg;base64,AAAA'
  // Sends the number again under which the licence is verified, and the verification survives. The
  // two calls after it change the photo and then the number.
  await save('Calgary 1180-44712')
  expect(await kept()).toMatchObject([{ verified_status: 'verified' }])
  await save('Calgary 1180-44712', photo)
  await save('Calgary 2')
  // The last call sent null as its photo and the earlier photo is still there, so null means
  // unchanged and not removed. The verification is gone.
  expect(await kept()).toEqual([{ number: 'Calgary 2', photo, verified_status: null }])
  // A photo has to be image data. Neither this address nor the attempt by the crew may change the
  // stored number, which the next check confirms.
  expect((await save('3', 'javascript:alert(1)')).error).not.toBeNull()
  expect((await save('3', null, 'crew')).error).not.toBeNull()
  expect(await kept()).toMatchObject([{ number: 'Calgary 2' }])
  // The test photo contains the word `base64`, so finding it in the state would mean that the
  // picture was sent along.
  expect(JSON.stringify(await stateOf('owner'))).not.toContain('base64')
})

test('whoever could not save goes on to work and is asked no more, and support is asked once to follow up', async () => {
  // The long notes below are made of the letter x, so this pattern finds the messages that they
  // caused and no others.
  const asked = () => backend.sql(`select name, status from messages where client_id = $1 and body ~ 'xxx'`, [firm])
  const goOn = (p_note: string) => backend.client('owner').rpc('business_setup_bypass', { p_note })
  const known = await backend.sql('select from messages where client_id = $1', [firm])
  await goOn('later')
  // A short note such as `later` asks for nothing, so the number of messages stays the same. The
  // queries select no columns because only the number of rows counts.
  expect(await backend.sql('select from messages where client_id = $1', [firm])).toHaveLength(known.length)
  // Both calls run at once, as after a double tap, and must end in one open message.
  await Promise.all([goOn('x'.repeat(300)), goOn('x'.repeat(300))])
  expect(await asked()).toEqual([{ name: 'Maren Holt', status: 'open' }])
  expect(await stateOf('owner')).toMatchObject({ eligible: true, needs_setup: false })
  const [kept] = await backend.sql(
    'select finished_at, length(bypass_note) as note from business_setups where client_id = $1',
    [firm],
  )
  // The 300 letters are cut to 200. `finished_at` stays null because skipping isn't finishing,
  // even though `needs_setup` is false by now.
  expect(kept).toEqual({ finished_at: null, note: 200 })
})
