/*
 * Sends two changes in a row through the same procedure and then reads the row by SQL, past the
 * procedure. What only the first change named must still be there after the second. A field left
 * out, or sent as null in the credential case, keeps its value, while an empty string clears it to
 * null. A new form can be covered by another row in the table.
 */
import { expect, test } from 'vitest'
import { backendForTest, idOf } from '../../tests/backend'
import { type Demo, firm } from '../seed/world'

/**
 * The state is the same before and after, so the second call can send the same p_was again and
 * differ only in the missing service date.
 */
const tool = { p_id: idOf('a rented lift'), p_was: 'available', p_status: 'available', p_action: 'service' }
/**
 * The nulls stand for fields that weren't touched: the second change sends a null number, and L-2
 * stays.
 */
const licence = { p_kind: 'licence', p_number: null, p_photo: null, p_note: null }
const photo = 'data:image/jpeg;base64,AAAA'

/** A form that has been open since morning sends what was changed in it; a colleague may have changed the rest. */
test.each<[string, Demo, string, changes: [object, object], kept: string, expected: object]>([
  [
    'a firm’s place in the directory',
    'agent',
    'set_my_directory_profile',
    [{ p_opt_in: true, p_region: 'Alberta', p_bio: 'Books' }, { p_region: '' }],
    `select dir_opt_in, dir_region, dir_bio from agency_accounts where user_id = '${idOf('agent')}'`,
    { dir_opt_in: true, dir_region: null, dir_bio: 'Books' },
  ],
  [
    'a firm’s brand',
    'agent',
    'set_agency_brand',
    [{ p_name: 'Calder', p_color: '#123456' }, { p_color: '#654321' }],
    `select brand_name, brand_color from agency_accounts where user_id = '${idOf('agent')}'`,
    { brand_name: 'Calder', brand_color: '#654321' },
  ],
  [
    'a partner’s brand',
    'affiliate',
    'set_affiliate_brand',
    [{ p_name: 'Delaney', p_color: '#123456' }, { p_name: '' }],
    `select brand_name, brand_color from affiliate_profiles where user_id = '${idOf('affiliate')}'`,
    { brand_name: null, brand_color: '#123456' },
  ],
  [
    'what a business wants to be sent',
    'owner',
    'set_marketplace_profile',
    [{ p_trades: ['plumbing'], p_region: 'Alberta', p_city: 'Olds' }, { p_city: '' }],
    `select marketplace_trades, marketplace_region, marketplace_city from client_settings where client_id = '${firm}'`,
    { marketplace_trades: ['plumbing'], marketplace_region: 'Alberta', marketplace_city: null },
  ],
  [
    'a credential',
    'owner',
    'save_business_credential',
    [
      { ...licence, p_number: 'L-2' },
      { ...licence, p_photo: photo },
    ],
    `select number, photo from business_credentials where client_id = '${firm}' and kind = 'licence'`,
    { number: 'L-2', photo },
  ],
  [
    'the next service of a tool',
    'office',
    'move_equipment',
    [{ ...tool, p_next_service: '2030-05-01' }, tool],
    `select next_service::text from equipment where id = '${tool.p_id}'`,
    { next_service: '2030-05-01' },
  ],
])('what a form doesn’t send stays: %s', async (_, who, procedure, changes, kept, expected) => {
  const backend = await backendForTest()
  // The tool is needed by one case only but is put in for each, so a repeated insert has to be
  // harmless.
  await backend.sql(
    `insert into private.equipment (id, employer, name) values ($1, $2, 'Lift') on conflict do nothing`,
    [tool.p_id, firm],
  )
  // One after the other, because the second must meet what the first has stored.
  for (const change of changes) {
    expect((await backend.client(who).rpc(procedure as 'move_equipment', change as typeof tool)).error).toBeNull()
  }
  expect(await backend.sql(kept)).toEqual([expected])
})
