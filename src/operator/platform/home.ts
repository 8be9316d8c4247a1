/*
 * Builds the operator's start page from two remote calls, one for the figures and one for the
 * scheduled work. A draw also feeds two places outside its own section: the menu's review badge
 * and the list of today's tasks. The queues come from one function that serves both that list and
 * the "Needs me" section, so their texts, links and counts agree. The health section is left to
 * the machinery module, which gets the figures' own timestamp as its clock.
 */
import { supa } from '../../core/client'
import { fmtCount, fmtTime } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $, hasView, setBadge } from '../../core/page'
import { view } from '../../core/view'
import { tellToday } from '../../shell/today'
import { machinery, type Webhook, type Work } from './machinery'

/**
 * The keys under which the server counts what waits; queuesOf turns them into rows. Overdue
 * check-ins and account reviews are counted outside of it, in fields of their own.
 */
type Queue =
  | 'applications'
  | 'partner_checks'
  | 'agency_checks'
  | 'agency_applications'
  | 'industry_changes'
  | 'promotions'
  | 'reviews'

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
  /** Accounts that nobody has looked at yet. */
  reviews_due: number
  waiting: Record<Queue, number>
  webhooks: Webhook[]
}

/**
 * The work is null when the scheduled jobs couldn't be read, which differs from an empty list of
 * jobs.
 */
interface Home {
  figures: Figures
  work: Work[] | null
}

/** What needs a decision today, how many there are of whom, and whether the machinery runs. */
export const home = view<Home>({
  id: 'bh-home',
  ofRecord: true,
  unread: 'The operator home could not be loaded.',
  every: 120_000,
  async read() {
    const [figures, work] = await Promise.all([supa.rpc('admin_platform_kpis'), supa.rpc('admin_cron_health')])
    // Only a failure of the figures fails the whole view. One of the jobs leaves work null, and
    // the page still appears with a note in place of the table.
    if (figures.error) throw new Error(figures.error.message)
    return { figures: figures.data as unknown as Figures, work: work.data as Work[] | null }
  },
  draw({ figures, work }) {
    setBadge('badge-review', figures.reviews_due)
    const queues = queuesOf(figures).map(([what, address, count]) => ({ what, address, count }))
    // Accounts to review are added for this list alone. They aren't among the queues, so the
    // "Needs me" total leaves them out: 3 in the queues and 2 reviews show as 3 there.
    tellToday('home', [
      ...queues,
      { what: 'Accounts to review', address: '#view-platform', count: figures.reviews_due },
    ])
    draw($('bh-strips'), html`${needs(figures)}${platform(figures)}${machinery(figures.as_of, figures.webhooks, work)}`)
  },
  blank: () => $('bh-strips')!.replaceChildren(),
  respond: { refresh: () => true },
})

/** The queues, the view that each is decided in, and how many wait there. */
function queuesOf({
  overdue_checkins,
  overdue_at,
  waiting,
}: Figures): [text: Markup, address: string, count: number][] {
  const alone = html`Lone-worker check-ins <b>overdue</b> across all tenants — the tenant's owner was alerted; worth a call if it's still open`
  // The overdue check-ins must stay first, because needs gives the entry at index 0 a pill of its
  // own. Their address contains overdue_at, which may be null; needs draws a link only where the
  // count is above zero.
  return [
    [alone, `dashboard.html?as=${overdue_at}#view-team-safety`, overdue_checkins],
    [html`Affiliate applications pending`, '#view-affiliates', waiting.applications],
    [html`Affiliate KYC submitted — review`, '#view-kyc', waiting.partner_checks],
    [html`Agency KYC submitted — review`, '#view-agencies', waiting.agency_checks],
    [html`Bookkeeping-agency applications pending`, '#view-agencies', waiting.agency_applications],
    [html`Industry-change requests waiting for approval`, '#view-agencies', waiting.industry_changes],
    [html`Agent tier-promotion requests`, '#view-agencies', waiting.promotions],
    [html`Customer reviews awaiting approval`, '#view-reviews', waiting.reviews],
  ]
}

/** Whether there is something behind a link: a view of this page may be missing. */
const leads = (address: string) => !address.startsWith('#') || hasView(address.slice(1))

function needs(figures: Figures): Markup {
  const queues = queuesOf(figures)
  // Adds up the third element of the tuples, the counts, so the badge equals the sum of the pills
  // below it.
  const total = queues.reduce((sum, [, , count]) => sum + count, 0)
  const state =
    total > 0 ? html`<span class="badge red">${total}</span>` : html`<span class="pill paid">nothing waiting</span>`
  return html`<section class="needs ${total > 0 && 'some'}">
    <header><h2>Needs me</h2>${state}
      <p>as of ${fmtTime(figures.as_of)} · <button type="button" class="btn-pay" data-do="refresh">refresh</button></p></header>
    <ul>${queues.map(([text, address, count], at) => {
      const colour = !count ? 'paid' : at === 0 ? 'unpaid' : 'overdue'
      return html`<li${!count && html` class="muted"`}><span class="pill ${colour}">${count}</span>
        <p>${text}</p>${count > 0 && leads(address) && html`<a class="mini" href="${address}">Open</a>`}</li>`
    })}</ul>
  </section>`
}

function platform(figures: Figures): Markup {
  // Warning is off unless asked for; of the tiles below, just the one for missing invoices asks,
  // as soon as its count is above zero.
  const tile = (value: number, label: string, warns = false) =>
    html`<div${warns && html` class="warn"`}><dt>${label}</dt><dd>${fmtCount(value)}</dd></div>`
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
