/*
 * Sets the firm up in the marketplace with accepted terms, offered services and credentials, then
 * hands over to homeownerJobs for the jobs. Labour signals follow for this firm and one other.
 */
import type { Connection } from '../database'
import { homeownerJobs } from './homeowner-jobs'
import { insert } from './insert'
import { at, firm, otherFirm } from './world'

export async function marketplace(connection: Connection): Promise<void> {
  // Read before the radiant floor service is added below, so the firm's offer is built from the
  // services that existed until then.
  const { rows: services } = await connection.query<Service>('select id, trade_key, key from trade_services')
  await insert(connection, 'trade_services', [
    { client_id: firm, trade_key: 'hvac', key: 'radiant', label_en: 'Radiant floor', label_fr: 'Plancher radiant' },
  ])
  await insert(connection, 'marketplace_acceptances', [
    {
      client_id: firm,
      accepted_by: firm,
      accepted_at: at(-60, 12),
      terms_version: 'mkt-v0-draft',
      fee_schedule_version: 1,
    },
  ])
  await insert(
    connection,
    'marketplace_services',
    services
      .filter(({ trade_key, key }) => ['plumbing', 'hvac'].includes(trade_key) && key !== 'other')
      .map(({ id }) => ({ client_id: firm, service_id: id })),
  )
  // Only the licence is marked verified; the other two leave that column unset.
  await insert(connection, 'business_credentials', [
    { client_id: firm, kind: 'licence', number: 'Calgary 1180-44712', verified_status: 'verified' },
    { client_id: firm, kind: 'insurance', number: 'FM-2203871' },
    { client_id: firm, kind: 'wcb', number: '7714302' },
  ])
  await homeownerJobs(connection)
  await insert(connection, 'contractor_labour_signals', [
    { client_id: firm, last_gap: 'this_month', gap_frequency: 'monthly', gap_cost: 'delayed_job', trade: 'Gasfitter' },
    { client_id: otherFirm, last_gap: 'last_3_months', gap_frequency: 'seasonal', gap_cost: 'overtime' },
  ])
}

/**
 * Must match the columns in the select above, since the type argument is not checked at run time.
 */
interface Service {
  id: string
  trade_key: string
  key: string
}
