/*
 * Checks who may attach a referral code to which business, and what is recorded of it. Each test
 * gets its backend, writes the codes it needs with plain SQL, and then calls the procedures as a
 * signed-in person or a visitor. The calls build on each other: once a code is attached later ones
 * are refused, so the order of the expectations matters.
 */
import { expect, test } from 'vitest'
import { backendForTest, idOf } from '../../tests/backend'
import { secondFirm } from '../seed/world'

// The refusals come first, while no business has a code yet. So they can't be put down to one that
// is attached already.
test('a code is attached once, by the procedure of its kind, and never to its own business', async () => {
  const backend = await backendForTest()
  // The insert also works where the profile exists already: its code is replaced and it is made
  // active.
  await backend.sql(
    `insert into affiliate_profiles (user_id, code) values ($1, 'RHYS7')
     on conflict (user_id) do update set code = excluded.code, is_active = true`,
    [idOf('affiliate')],
  )
  await backend.sql(`insert into homeowner_referrers (code) values ('HM123456') on conflict do nothing`)
  for (const [who, code] of [
    ['owner', 'HOLT24'],
    ['other', 'BILL9'],
  ] as const) {
    // Clears `referred_by_code` where the row exists, so that both businesses start without a
    // referrer.
    await backend.sql(
      `insert into client_settings (client_id, referral_code) values ($1, $2)
       on conflict (client_id) do update set referral_code = excluded.referral_code, referred_by_code = null`,
      [idOf(who), code],
    )
  }
  // Makes the businesses new, because age counts: the next test has a firm of 13 months refused.
  await backend.sql('update private.profiles set created_at = now() where id = any ($1)', [
    [idOf('owner'), idOf('other'), secondFirm],
  ])
  // Only `data` is handed on. A call that fails has null there, so `toBe(false)` tells a proper no
  // from an error.
  const attach = async (
    who: 'owner' | 'other' | 'crew' | 'office',
    kind: 'referral' | `${'client' | 'homeowner'}_referral`,
    p_code: string,
  ) => (await backend.client(who).rpc(`attach_${kind}`, { p_code, p_source: 'app-signin' })).data

  // HOLT24 is the code of a client and not of a partner, so the procedure for partners refuses it.
  expect(await attach('other', 'referral', 'HOLT24')).toBe(false)
  expect(await attach('other', 'client_referral', 'BILL9')).toBe(false)
  // BILL9 belongs to neither of these two, so it is not for being their own code that they get a
  // no.
  expect(await attach('crew', 'client_referral', 'BILL9')).toBe(false)
  expect(await attach('office', 'client_referral', 'BILL9')).toBe(false)
  // A further business of the same owner is their own, too.
  await backend.sql(`insert into affiliate_profiles (user_id, code) values ($1, 'HOLT25')`, [idOf('owner')])
  // The same login, now acting for the second business.
  const second = backend.client('owner', { actFor: secondFirm })
  expect((await second.rpc('attach_referral', { p_code: 'HOLT25' })).data).toBe(false)
  expect((await second.rpc('attach_client_referral', { p_code: 'HOLT24' })).data).toBe(false)
  // The same person and code as in the first refusal, but by the right procedure.
  expect(await attach('other', 'client_referral', 'HOLT24')).toBe(true)
  // A valid partner code with the right procedure, refused because HOLT24 is attached by now.
  expect(await attach('other', 'referral', 'RHYS7')).toBe(false)
  expect(await attach('owner', 'homeowner_referral', 'HM123456')).toBe(true)
  // Sorted by time, so the rows come as they were attached. None of the refused calls may have
  // left a row with these codes.
  expect(
    await backend.sql(
      `select channel, source_code from acquisition_ledger where source_code in ('HOLT24', 'HM123456') order by attributed_at`,
    ),
  ).toEqual([
    { channel: 'client_referral', source_code: 'HOLT24' },
    { channel: 'homeowner_stage1', source_code: 'HM123456' },
  ])
  expect((await backend.client('other').from('client_settings').select('referred_by_code')).data).toEqual([
    { referred_by_code: 'HOLT24' },
  ])
})

test('the first partner is credited for a firm that came lately, and it can name no other in its own settings', async () => {
  const backend = await backendForTest()
  const firm = idOf('agent')
  await backend.sql(
    `insert into affiliate_profiles (user_id, code) values ($1, 'RHYS7'), ($2, 'TESSA9')
     on conflict (user_id) do update set code = excluded.code, is_active = true`,
    [idOf('affiliate'), idOf('recruit')],
  )
  const attach = async (kind: 'referral' | 'agency_referral', p_code: string) =>
    (await backend.client('agent').rpc(`attach_${kind}`, { p_code })).data
  // Puts the firm back to a state without any referrer and makes it as old as asked. Without this
  // the credit of one round would stand in the way of the next. Where the settings were deleted,
  // the update after it finds no row and does nothing.
  const joined = async (age: string, hasSettings = true) => {
    await backend.sql('delete from affiliate_referrals where subject_id = $1', [firm])
    if (!hasSettings) await backend.sql('delete from client_settings where client_id = $1', [firm])
    await backend.sql('update client_settings set referred_by_code = null where client_id = $1', [firm])
    await backend.sql('update private.profiles set created_at = now() - $2::interval where id = $1', [firm, age])
  }
  await joined('13 months')
  // Too old to be credited to anybody, although the code itself is valid.
  expect(await attach('agency_referral', 'RHYS7')).toBe(false)
  // A firm may not have saved any settings yet. Attaching must work then, too, and the query below
  // finds a row only if there are settings afterwards.
  for (const hasSettings of [true, false]) {
    await joined('80 days', hasSettings)
    // The calls run one after another in the order written, so the first partner wins and the
    // second gets a no.
    expect([await attach('agency_referral', 'RHYS7'), await attach('referral', 'TESSA9')]).toEqual([true, false])
    expect(
      await backend.sql(
        `select referred_by_code, channel, referrer_id from client_settings s join acquisition_ledger l on l.id = s.client_id
         where l.id = $1`,
        [firm],
      ),
    ).toEqual([{ referred_by_code: 'RHYS7', channel: 'affiliate', referrer_id: idOf('affiliate') }])
  }
  // The other way round.
  await joined('80 days')
  expect([await attach('referral', 'TESSA9'), await attach('agency_referral', 'RHYS7')]).toEqual([true, false])
})

test('visits are counted for known codes only', async () => {
  const backend = await backendForTest()
  await backend.sql(
    `insert into affiliate_profiles (user_id, code) values ($1, 'RHYS7')
     on conflict (user_id) do update set code = excluded.code, is_active = true`,
    [idOf('affiliate')],
  )
  const visitor = backend.client()
  for (const p_code of ['RHYS7', 'NOBODY']) {
    // An unknown code brings no error either. That it isn't counted shows only in the table.
    expect((await visitor.rpc('log_referral_click', { p_code, p_path: '/', p_source: 'site' })).error).toBeNull()
  }
  expect(await backend.sql(`select code, source from referral_clicks where code in ('RHYS7', 'NOBODY')`)).toEqual([
    { code: 'RHYS7', source: 'site' },
  ])
  expect((await backend.client('affiliate').rpc('my_agent_promotion')).data).toMatchObject({ is_affiliate: true })
  // The counterpart: somebody without a partner profile gets an answer as well, but with false.
  expect((await backend.client('owner').rpc('my_agent_promotion')).data).toMatchObject({ is_affiliate: false })
})
