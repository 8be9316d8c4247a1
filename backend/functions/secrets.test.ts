/*
 * Checks who can store the keys of outside services, that a stored key shows up neither in the
 * table nor in the audit trail, and that unusable keys are refused. The first test goes through
 * the functions of a test backend and looks into its database; the second calls readSettings
 * alone.
 */
import { expect, test } from 'vitest'
import { backendForTest, type TestBackend } from '../../tests/backend'
import { readSecrets } from '../providers/secrets'
import { readSettings } from '../settings'

const call = async (backend: TestBackend, who: 'owner' | 'boss', name: string, body: object = {}) =>
  (await backend.client(who).functions.invoke(name, { body })).data

test('the super-admin alone sets the keys of services, which nobody reads again', async () => {
  const backend = await backendForTest({ TWILIO_FROM: '+15550100', RESEND_API_KEY: 'from the environment' })
  // The spaces around the value are there to show further down that it is stored without them.
  const key = { name: 'RESEND_API_KEY', value: ' re_very_secret ' }
  // The first case fails for who asks, the others for their name or value. 'constructor' would get
  // through a lookup that counts inherited properties.
  for (const [who, body] of [
    ['owner', key],
    ['boss', { ...key, name: 'PATH' }],
    ['boss', { ...key, name: 'constructor' }],
    ['boss', { ...key, value: '  ' }],
    ['boss', { name: 'VAPID_PRIVATE_KEY', value: 'anything' }],
    ['boss', { name: 'STRIPE_SECRET_KEY', value: 'pk_live_1' }],
  ] as const) {
    expect(await call(backend, who, 'admin-set-secret', body)).toMatchObject({ ok: false, error: expect.any(String) })
  }
  expect(await call(backend, 'boss', 'admin-set-secret', key)).toEqual({ ok: true })
  // The environment has a value for this name as well, so this also shows that the stored one
  // wins.
  expect((await readSecrets(backend.context)).RESEND_API_KEY).toBe('re_very_secret')
  expect(await call(backend, 'owner', 'integrations-status')).toMatchObject({ ok: false })
  expect(await call(backend, 'boss', 'integrations-status')).toEqual({
    ok: true,
    integrations: expect.objectContaining({ resend: true, twilio_from: true, twilio_sid: false, vapid_private: true }),
  })
  // Whole rows are turned into text, so the search covers each column.
  const kept = await backend.sql(
    `select (select json_agg(s) from local.secrets s)::text as store, (select json_agg(a) from admin_audit a)::text as trail`,
  )
  expect(kept[0]!.trail).toContain('RESEND_API_KEY')
  expect(JSON.stringify(kept)).not.toContain('re_very_secret')
  // Moved under another name, it would be sent to another service.
  await backend.sql(`update local.secrets set name = 'GEMINI_API_KEY' where name = 'RESEND_API_KEY'`)
  expect(await readSecrets(backend.context)).not.toHaveProperty('GEMINI_API_KEY')
})

test.each([
  ['STRIPE_SECRET_KEY', 'pk_live_1'],
  ['VAPID_PRIVATE_KEY', 'BPublicKeysAreLonger'],
])('%s=%s ends the start with a word', (name, key) => {
  expect(() => readSettings({ [name]: key })).toThrow(`The setting ${name} can’t be used.`)
})
