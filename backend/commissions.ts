import type { Work } from './scheduled-work'

/** Takes up what businesses have paid for their subscriptions, and what partners earn from that. */
export const commissions: Work = {
  name: 'commission_run',
  schedule: '*/10 * * * *',
  every: 600_000,
  run: ({ database }) => database.query('select wf.run_subscriptions()'),
}
