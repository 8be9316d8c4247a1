import { readSettingsOf } from '../../business/read-settings'
import { $ } from '../../core/page'
import { run } from '../../shell/areas'

/** Where this page shows a client's team and pay. */
const ADMIN_IDS = {
  workers: 'm-workers',
  time: 'm-time',
  count: 'm-count',
  onclock: 'm-onclock',
  hours: 'm-hours',
  cost: 'm-cost',
  ratePrefix: 'm-rate-',
  ratesForm: 'm-rates-form',
  ratesMsg: 'm-rates-msg',
  ratesPreset: 'm-rates-preset',
  ratesTrade: 'm-rates-trade',
  ratesSummary: 'm-rates-summary',
  inviteForm: 'm-invite-form',
  email: 'm-email',
  trade: 'm-trade',
  level: 'm-level',
  rate: 'm-rate',
  inviteMsg: 'm-invite-msg',
  jobsList: 'm-jobs-list',
  jobForm: 'm-job-form',
  jobName: 'm-job-name',
  jobAddr: 'm-job-addr',
  jobBudget: 'm-job-budget',
  jobRadius: 'm-job-radius',
  jobWorker: 'm-job-worker',
  jobMsg: 'm-job-msg',
  csvBtn: 'm-csv-btn',
  dateFrom: 'm-date-from',
  dateTo: 'm-date-to',
  payroll: 'm-payroll-list',
  payrollOwing: 'm-payroll-owing',
  payHist: 'm-payhist-list',
  payCsv: 'm-paycsv-btn',
}

/** Looks after a client's crew in place, without leaving for its console. */
export async function manageClient(id: string, name: string): Promise<void> {
  const panel = $('manage-panel')!
  $('manage-title')!.textContent = `Managing: ${name}`
  panel.hidden = false
  panel.scrollIntoView({ behavior: 'smooth' })
  $('manage-title')!.focus({ preventScroll: true })
  // Hours are worth what the client's own rules say.
  await readSettingsOf(id)
  await run('manageTeam', id, ADMIN_IDS)
}
