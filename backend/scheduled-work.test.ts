/*
 * Checks against a running backend that a look which finds nothing to do still clears an earlier
 * failure and renews the last start.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../tests/backend'

test('work that looks and finds nothing to do is well, also after a failure', async () => {
  const { client, sql } = await backendForTest()
  await sql(
    `update wf.repeated_work set last_start = now() - interval '3 days', failure = 'No connection' where name = 'card_pages'`,
  )
  // For an idle look, comparing with null alone would never update the row, which is why `note`
  // asks for `last_start is null` too.
  await sql(`update wf.repeated_work set last_start = null where name = 'marketplace_mails'`)
  const health = async () => {
    const { data } = await client('boss').rpc('admin_cron_health')
    return ['card_pages', 'marketplace_mails'].map((name) => {
      const work = data!.find(({ jobname }) => jobname === name)!
      return [work.last_status, Date.now() - Date.parse(work.last_start ?? '') < 60_000]
    })
  }
  await expect.poll(health, { timeout: 20_000 }).toEqual([
    ['succeeded', true],
    ['succeeded', true],
  ])
})
