import { supa } from '../../core/client'
import { fmtTime } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $, setBadge } from '../../core/page'
import { view } from '../../core/view'
import { ago } from './ago'

interface Figures {
  as_of: string
  clients_total: number
  clients_7d: number
  clients_30d: number
  no_invoice_14d: number
  workers_total: number
  agencies_active: number
  active_checkins: number
  overdue_checkins: number
  /** The business whose worker has been overdue the longest. */
  overdue_at: string | null
  waiting: Record<string, number> | null
  webhooks: { source: string | null; last_at: string | null; n7: number }[] | null
  push_configured?: boolean
}

interface Work {
  jobname: string
  schedule: string
  active: boolean
  last_start: string | null
  last_status: string | null
  last_msg: string | null
}

interface Home {
  figures: Figures
  work: Work[] | null
}

const DAY = 86_400_000

/** What needs a decision today, how many there are of whom, and whether the machinery runs. */
export const home = view<Home>({
  id: 'bh-home',
  ofRecord: true,
  unread: 'The operator home could not be loaded.',
  every: 120_000,
  async read() {
    const [figures, work] = await Promise.all([supa.rpc('admin_platform_kpis'), supa.rpc('admin_cron_health')])
    if (figures.error) throw new Error(figures.error.message)
    return { figures: figures.data as unknown as Figures, work: work.data as Work[] | null }
  },
  draw({ figures, work }) {
    setBadge('badge-review', figures.waiting?.accounts)
    draw($('bh-strips'), html`${needs(figures)}${platform(figures)}${machinery(figures, work)}`)
  },
  blank: () => $('bh-strips')!.replaceChildren(),
})

/** The queues, the view that each is decided in, and how many wait there. */
function queuesOf({
  overdue_checkins,
  overdue_at,
  waiting,
}: Figures): [text: Markup, address: string, count?: number][] {
  const alone = html`Lone-worker check-ins <b>overdue</b> across all tenants — the tenant's owner was alerted; worth a call if it's still open`
  return [
    [alone, `dashboard.html?as=${overdue_at}#view-team-safety`, overdue_checkins],
    [html`Affiliate applications pending`, '#view-affiliates', waiting?.applications],
    [html`Affiliate KYC submitted — review`, '#view-kyc', waiting?.partner_checks],
    [html`Agency KYC submitted — review`, '#view-agencies', waiting?.agency_checks],
    [html`Bookkeeping-agency applications pending`, '#view-agencies', waiting?.agency_applications],
    [html`Industry-change requests waiting for approval`, '#view-agencies', waiting?.industry_changes],
    [html`Agent tier-promotion requests`, '#view-agencies', waiting?.promotions],
    [html`Customer reviews awaiting approval`, '#view-reviews', waiting?.reviews],
  ]
}

function needs(figures: Figures): Markup {
  const queues = queuesOf(figures)
  const total = queues.reduce((sum, [, , count = 0]) => sum + count, 0)
  const state =
    total > 0 ? html`<span class="badge red">${total}</span>` : html`<span class="pill paid">nothing waiting</span>`
  return html`<section class="needs ${total > 0 && 'some'}">
    <header><h2>Needs me</h2>${state}
      <p>as of ${fmtTime(figures.as_of)} · <button type="button" class="btn-pay" data-read-again>refresh</button></p></header>
    <ul>${queues.map(([text, address, count], at) => {
      const colour = !count ? 'paid' : at === 0 ? 'unpaid' : 'overdue'
      return html`<li${!count && html` class="muted"`}><span class="pill ${count === undefined ? 'draft' : colour}">${count ?? '—'}</span>
        <p>${text}</p>${count ? html`<a class="mini" href="${address}">Open</a>` : ''}</li>`
    })}</ul>
  </section>`
}

function platform(figures: Figures): Markup {
  const tile = (value: number, label: string, warns = false) =>
    html`<div${warns && html` class="warn"`}><dt>${label}</dt><dd>${value.toLocaleString()}</dd></div>`
  return html`<section>
    <header><h2>Platform</h2></header>
    <dl>${[
      tile(figures.clients_total, 'client accounts'),
      tile(figures.clients_7d, 'new · 7 d'),
      tile(figures.clients_30d, 'new · 30 d'),
      tile(figures.no_invoice_14d, 'no invoice after 14 d', figures.no_invoice_14d > 0),
      tile(figures.workers_total, 'workers / staff'),
      tile(figures.agencies_active, 'agencies approved'),
      tile(figures.active_checkins, 'lone workers on timer'),
    ]}</dl>
    <p class="note">Counts from client_settings / profiles / invoices. “No invoice after 14 d” is onboarding that never landed: worth a call.</p>
  </section>`
}

function machinery({ as_of, webhooks, push_configured }: Figures, work: Work[] | null): Markup {
  const now = Date.parse(as_of)
  const isPushing = push_configured ?? Boolean(window.WRENFOLD_CONFIG?.VAPID_PUBLIC_KEY)
  return html`<section>
    <header><h2>Health</h2></header>
    <p class="pills">${
      !webhooks
        ? html`<span class="pill draft">webhook log n/a</span>`
        : webhooks.length === 0
          ? html`<span class="pill draft">no webhook events yet</span>`
          : webhooks.map(({ source, last_at, n7 }) => {
              const isStale = !last_at || now - Date.parse(last_at) > 14 * DAY
              return html`<span class="pill ${isStale ? 'draft' : 'paid'}" title="${last_at}">${source || 'webhook'} · last ${ago(last_at, now)} · ${n7} in 7 d</span>`
            })
    } <span class="pill ${isPushing ? 'paid' : 'unpaid'}">${isPushing ? 'push configured' : 'push NOT configured'}</span></p>
    ${
      work?.length
        ? html`<table class="ac"><thead><tr><th>Cron job</th><th>Schedule</th><th>Last run</th><th>Status</th></tr></thead>
          <tbody>${work.map((job) => workRow(job, now))}</tbody></table>`
        : html`<p class="note">${work ? 'No pg_cron jobs visible (pg_cron not enabled).' : 'The scheduled work could not be read.'}</p>`
    }
  </section>`
}

function workRow({ jobname, schedule, active, last_start, last_status, last_msg }: Work, now: number): Markup {
  const isFailing = Boolean(last_status) && last_status !== 'succeeded'
  const isFrequent = /\*\/\d|^\d+ \*|\* \* \*/.test(schedule)
  const isStale = isFrequent && now - Date.parse(last_start ?? '') > 2 * DAY
  return html`<tr>
    <td class="ac-title"><b>${jobname}</b>${!active && html` <span class="pill draft">inactive</span>`}</td>
    <td data-label="Schedule"><code>${schedule}</code></td>
    <td data-label="Last run" title="${last_start}">${ago(last_start, now)}</td>
    <td data-label="Status">${
      last_start
        ? html`<span class="pill ${isFailing ? 'unpaid' : isStale ? 'overdue' : 'paid'}">${last_status || '—'}</span>${isFailing && html`<small>${last_msg}</small>`}`
        : html`<span class="pill draft">never</span>`
    }</td></tr>`
}
