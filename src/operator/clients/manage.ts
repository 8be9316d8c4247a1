import { localise } from '../../business/locale/countries'
import { readSettingsOf } from '../../business/read-settings'
import { put } from '../../core/controls'
import { today10 } from '../../core/format'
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

/** What tells of one client's crew, and is empty until that of the next has been read. */
const FILLED =
  'tbody, .strip, #jobs-banners, #m-job-worker, #m-invite-form-known, #wt-worker, #clt-list, #te-zone, #wh-pay-exc'

const MONTH = 30 * 86_400_000

/** The bar over the panel leads to each of its parts. */
export function wireParts(): void {
  $('m-parts')!.addEventListener('click', ({ target }) => {
    const part = (target as Element).closest<HTMLElement>('[data-part]')?.dataset.part
    if (part) $(part)!.scrollIntoView({ behavior: 'smooth' })
  })
}

/** Looks after a client's crew in place, without leaving for its console. */
export async function manageClient(id: string, name: string): Promise<void> {
  const panel = $('manage-panel')!
  // What stands there belongs to somebody else.
  if (panel.dataset.client !== id) {
    for (const place of panel.querySelectorAll(FILLED)) place.replaceChildren()
    for (const figure of panel.querySelectorAll('.tile b, #m-payroll-owing')) figure.textContent = '—'
  }
  panel.dataset.client = id
  $('manage-title')!.textContent = `Managing: ${name}`
  panel.hidden = false
  panel.scrollIntoView({ behavior: 'smooth' })
  $('manage-title')!.focus({ preventScroll: true })
  // The client's own console shows them behind a button or a tab.
  for (const part of ['si-form-panel', 'ot-panel']) $(part)!.hidden = false
  // Whoever needs older shifts asks for them.
  put('m-date-from', today10(new Date(Date.now() - MONTH)))
  // Hours are worth what the client's own rules say.
  const settings = await readSettingsOf(id)
  // Somebody may have gone on to another client.
  if (panel.dataset.client !== id) return
  localise(settings)
  await Promise.all([run('manageTeam', id, ADMIN_IDS), run('initTeamTasks', id), run('initTeamSafety', id)])
}
