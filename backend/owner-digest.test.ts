/*
 * Calls writeDigest directly, then asks for a digest as the boss, and reads from local.outbox and
 * the reported last run what came of it.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../tests/backend'
import { writeDigest } from './owner-digest'

test('the board goes to the owner once a Monday, also when nobody ran the server then, and whenever they ask', async () => {
  const { client, context, sql } = await backendForTest()
  const mails = () => sql(`select recipient, body from local.outbox where subject like 'The first ten%'`)
  const lastRun = async () =>
    (await client('boss').rpc('admin_cron_health')).data!.find(({ jobname }) => jobname === 'owner_digest')!.last_start
  expect(await writeDigest(context)).toBe(false)
  expect(await lastRun(), 'none was sent').toBeNull()

  // Without its row the latest Monday counts as missed. Of two runs at once, one marks it and
  // files the mail; the other must file nothing.
  await sql('delete from wf.owner_digests')
  await Promise.all([writeDigest(context), writeDigest(context)])
  const [mail, ...more] = await mails()
  expect(mail).toMatchObject({ recipient: 'boss@demo.test', body: expect.stringContaining('Chinook Spark Electric') })
  expect(more).toEqual([])
  const [{ due }] = (await sql(
    `select to_char(max(due_at) at time zone 'America/Vancouver', 'FMDay HH24:MI') as due from wf.owner_digests`,
  )) as [any]
  expect(due).toBe('Monday 06:00')
  await sql(`update wf.owner_digests set sent_at = now() - interval '3 days'`)
  // The reported run has to follow sent_at, now three days back; two days leave room for the
  // clock.
  expect(Date.now() - Date.parse((await lastRun())!)).toBeGreaterThan(2 * 86_400_000)

  expect((await client('boss').rpc('admin_send_owner_digest')).data).toBe(1)
  expect((await client('admin').rpc('admin_send_owner_digest')).error).not.toBeNull()
  // Monday's mail and the one asked for.
  await expect.poll(async () => (await mails()).length, { timeout: 20_000 }).toBe(2)
})
