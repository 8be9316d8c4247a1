/*
 * Wires two buttons that create and remove a demonstration business through database functions,
 * and tells the outcome in `demo-msg`. Seeding takes two calls in turn, first the business and
 * then its material costs, whose counts are joined into one message. Success is noted in the audit
 * trail without waiting for it.
 */
import { logAdmin } from '../../business/audit'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { $, say } from '../../core/page'

/** A made-up business to record the product with. */
export function startDemo(): void {
  const seeds = $('demo-seed')
  const drops = $('demo-drop')
  seeds?.addEventListener('click', () => busy(seeds, seed, 'Seeding…'))
  drops?.addEventListener('click', () => busy(drops, drop, 'Removing…'))
}

type Counts = Record<string, number | undefined>

async function seed(): Promise<void> {
  say('demo-msg', 'Writing demonstration data…')
  const seeded = await supa.rpc('seed_demo_tenant')
  if (seeded.error) return say('demo-msg', `Couldn't seed: ${explain(seeded.error.message)}`, 'err')
  const costs = await supa.rpc('demo_seed_expenses')
  // The business from the first call stays, so the message says so; this way out writes no audit
  // entry.
  if (costs.error) {
    return say('demo-msg', `Seeded, but material costs failed: ${explain(costs.error.message)}`, 'err')
  }
  const { client_id, ...counts } = seeded.data as { client_id?: string } & Counts
  // The order here is the order in the message, as in "4 workers · 3 customers · 3 jobs".
  const made: [count: number | undefined, what: string][] = [
    ...['workers', 'customers', 'jobs', 'shifts', 'materials'].map((what): [number | undefined, string] => [
      counts[what],
      what,
    ]),
    [(costs.data as Counts).expenses, 'material costs'],
    [counts.invoices, 'invoices'],
  ]
  // A count that the answer lacks is shown as 0.
  say('demo-msg', `Seeded. ${made.map(([count = 0, what]) => `${count} ${what}`).join(' · ')}.`, 'ok')
  void logAdmin('demo_tenant_seed', 'client_settings', client_id, 'seeded demonstration tenant')
}

async function drop(): Promise<void> {
  const { error } = await supa.rpc('drop_demo_tenant')
  if (error) return say('demo-msg', `Couldn't remove: ${explain(error.message)}`, 'err')
  say('demo-msg', 'Demonstration tenant removed.', 'ok')
  void logAdmin('demo_tenant_drop', 'client_settings', null, 'removed demonstration tenant')
}
