import { localise } from '../../business/locale/countries'
import { readSettingsOf } from '../../business/read-settings'
import { put } from '../../core/controls'
import { today10 } from '../../core/format'
import { $, say } from '../../core/page'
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
  'tbody, .strip, #jobs-banners, #m-job-worker, #m-invite-form-known, #wt-worker, #si-job, #clt-list, #te-zone, #wh-pay-exc'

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
  if (panel.dataset.client !== id) {
    // Until the next one's settings are there, it acts on the last client.
    panel.hidden = true
    clear(panel)
  }
  panel.dataset.client = id
  // Hours are worth what the client's own rules say.
  const settings = await readSettingsOf(id)
  // Somebody may have gone on to another client.
  if (panel.dataset.client !== id) return
  $('manage-title')!.textContent = `Managing: ${name}`
  panel.hidden = false
  panel.scrollIntoView({ behavior: 'smooth' })
  $('manage-title')!.focus({ preventScroll: true })
  // The client's own console shows them behind a button or a tab.
  for (const part of ['si-form-panel', 'ot-panel']) $(part)!.hidden = false
  // Whoever needs older shifts asks for them.
  put('m-date-from', today10(new Date(Date.now() - MONTH)))
  put('m-date-to', '')
  localise(settings)
  await Promise.all([run('manageTeam', id, ADMIN_IDS), run('initTeamTasks', id), run('initTeamSafety', id)])
}

/** What was read, typed, chosen, looked for and answered there is about somebody else. */
function clear(panel: HTMLElement): void {
  for (const search of panel.querySelectorAll<HTMLInputElement>('[type=search]')) {
    search.value = ''
    search.dispatchEvent(new Event('input'))
  }
  window.__jobFilter = 'all'
  for (const form of panel.querySelectorAll('form')) form.reset()
  for (const line of panel.querySelectorAll('.msg:not(.unread)')) say(line)
  for (const rule of panel.querySelectorAll<HTMLInputElement>('#ot-panel :is(input, select)')) rule.disabled = true
  for (const place of panel.querySelectorAll(FILLED)) place.replaceChildren()
  for (const figure of panel.querySelectorAll('.tile b, #m-payroll-owing')) figure.textContent = '—'
  $('txtinv')?.remove()
  delete $('m-rate')!.dataset.offered
}
