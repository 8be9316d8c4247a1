import { supa } from '../../core/client'
import { roundMoney } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { onlyLooks } from '../../core/looking'
import { publish, WF } from '../../core/namespace'
import { $, hasView, setBadge, showView } from '../../core/page'
import { pause } from '../../core/pause'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { readToday } from '../start'
import { type Entry, type Stock, type Today, takeStock } from './attention'
import { onTheClock } from './on-the-clock'

declare module '../../core/namespace' {
  interface Namespace {
    refreshCommandCenter?: typeof refreshCommandCenter
  }
}

const FOLD = '[data-do="fold"]'

/** What the console has read as it opened, until it is shown. */
let known: Partial<Today> | undefined

/** What the business that the console is open for has in hand today. */
const today = view<Partial<Today>>({
  id: 'command-center',
  unread: 'How your business stands now could not be loaded.',
  async read(business): Promise<Partial<Today>> {
    const given = known
    known = undefined
    const read = given ?? (await readToday(business))
    // Without a signal, what stood here before tells more than nothing.
    if (today.data && !Object.keys(read).length) throw new Error('The business could not be read again')
    return read
  },
  draw(read, panel) {
    const incomplete = !(read.invoices && read.jobs && read.requests && read.estimates)
    const crew = onTheClock(read.working ?? null)
    show(panel, content(takeStock(read), crew, WF.perm?.canMoney !== false, incomplete))
    countInMenu(read)
    followMoney(read)
  },
  respond: {
    follow(_id, _today, { dataset }) {
      showView(dataset.ccView!)
      // The invoices that stand here are the late ones.
      if (dataset.ccView === 'view-invoices') window.__invSetFilter?.('overdue')
      if (dataset.estimate) return run('offerEstimate', dataset.estimate)
    },
    fold: (_id, _today, fold) => turn(fold),
  },
})

function countInMenu({ papers }: Partial<Today>): void {
  if (!papers) return
  setBadge('badge-invoices', papers.invoices)
  setBadge('badge-estimates', papers.estimates)
}

let shownMoney = ''

/** Once money has moved, the panels below are read again: one page mustn't name two sums for the same. */
function followMoney({ invoices, expenses }: Partial<Today>): void {
  const money = JSON.stringify([invoices, expenses])
  if (shownMoney && money !== shownMoney) {
    void window.__reloadInvoices?.()
    void run('initOverviewCharts', { id: today.business })
  }
  shownMoney = money
}

/** Shows it as it is known already, or reads it anew. */
export async function refreshCommandCenter(read?: Partial<Today>): Promise<void> {
  const business = supa && (await businessShown())
  known = read
  if (business) await today.open(business)
}

/** The start of the console names the business; this looks for it for six seconds. */
async function businessShown(): Promise<string | undefined> {
  for (let looks = 0; looks < 60 && !window.__effTenant; looks++) await pause(100)
  return window.__effTenant ?? (await supa.auth.getSession()).data.session?.user.id
}

/** The list of what has been open too long moves in, and stays the same element whenever the rest is drawn anew. */
function show(panel: HTMLElement, markup: Markup): void {
  const open = $('action-needed')
  const hasAll = panel.querySelector(FOLD)?.ariaExpanded === 'true'
  draw(panel, markup)
  if (open) panel.querySelector('[data-an-slot]')?.append(open)
  if (hasAll) turn(panel.querySelector(FOLD)!)
}

/** At first the panel says each thing once; then it names all that both lists hold. */
function turn(fold: Element): void {
  const open = fold.ariaExpanded !== 'true'
  fold.ariaExpanded = String(open)
  fold.textContent = open ? 'Show fewer' : 'Show all'
}

function loading(): Markup {
  const tile = html`<div class="tile"><span>&nbsp;</span><b>0</b><small>&nbsp;</small></div>`
  return html`<div class="cards" aria-busy="true">${[tile, tile, tile, tile]}</div>
    ${onTheClock()}
    <section class="panel attention" aria-busy="true">
      <header><h2>Needs attention</h2></header>
      <ul class="rows">${Array(8).fill(html`<li><div><b class="sk"></b><small class="sk"></small></div></li>`)}</ul>
      <div data-an-slot></div>
    </section>`
}

function content(stock: Stock, crew: Markup, seesMoney: boolean, incomplete: boolean): Markup {
  const { outstanding, unpaid, paidThisMonth, jobs, unassigned, need, entries } = stock
  return html`<div class="cards">
      ${seesMoney && tile('Outstanding', outstanding == null ? '—' : roundMoney(outstanding), unpaid == null ? 'could not be loaded' : `${unpaid} unpaid ${unpaid === 1 ? 'invoice' : 'invoices'}`)}
      ${tile('Jobs today', jobs ?? '—', unassigned == null ? 'could not be loaded' : unassigned ? `${unassigned} unassigned` : 'all assigned')}
      ${tile('Need attention', incomplete ? (need ? `${need}+` : '—') : need, need ? 'below' : incomplete ? 'could not be loaded' : 'nothing waiting', need > 0)}
      ${seesMoney && tile('This month', paidThisMonth == null ? '—' : roundMoney(paidThisMonth), 'invoices paid so far')}
    </div>
    ${crew}
    <section class="panel attention">
      <header><h2>Needs attention</h2></header>
      ${incomplete && html`<p class="msg err">Not everything could be loaded, so something may be missing here. Reload to try again.</p>`}
      <ul class="rows">${entries.map(row)}</ul>
      <div data-an-slot></div>
      <button type="button" class="btn bare" data-do="fold" aria-expanded="false">Show all</button>
      ${!incomplete && html`<p class="calm"><i data-ic=check></i>Nothing needs you right now.${seesMoney && " Invoices are current, today's jobs are assigned, and no request is waiting."}</p>`}
    </section>
    <div class="cards">
      ${hasView('view-schedule') && html`<a class="tile" href="#view-schedule" data-do="follow" data-cc-view="view-schedule"><span>Today's operation</span><b data-term-scope>Schedule and crews →</b><small>${jobs == null ? 'jobs could not be loaded' : `${jobs} ${jobs === 1 ? 'job' : 'jobs'} on the board`}</small></a>`}
      ${seesMoney && hasView('view-reports') && html`<a class="tile" href="#view-reports" data-do="follow" data-cc-view="view-reports"><span>Business pulse</span><b>Revenue, labour, margin →</b><small>reports and job costing</small></a>`}
    </div>`
}

function tile(label: string, figure: string | number, note: string, warn = false): Markup {
  return html`<div class="tile${warn && ' warn'}"><span>${label}</span><b>${figure}</b><small>${note}</small></div>`
}

function row({ urgent, further, title, detail, view, estimate, action }: Entry): Markup {
  return html`<li${further && html` class="further"`}><i class="dot${urgent && ' red'}"></i><div><b>${title}</b><small>${detail.map((part, at) => html`${at > 0 && ' · '}<span${at === 0 && html` data-no-tr`}>${part}</span>`)}</small></div>
    ${hasView(view) && html`<button type="button" class="mini" data-do="follow" data-cc-view="${view}"${estimate && html` data-estimate="${estimate}"`}>${onlyLooks() ? 'Open' : action}</button>`}</li>`
}

/** The panel fills itself wherever it turns up. */
async function buildWhereMissing(): Promise<void> {
  const panel = $('command-center')
  if (!panel || panel.dataset.built) return
  panel.dataset.built = '1'
  show(panel, loading())
  await businessShown()
  // The console may have filled it by now.
  if (panel.querySelector(':scope > .cards[aria-busy]')) await refreshCommandCenter()
}

publish({ refreshCommandCenter })
new MutationObserver(buildWhereMissing).observe(document.documentElement, { childList: true, subtree: true })
buildWhereMissing()
