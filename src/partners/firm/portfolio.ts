/*
 * Fills the table of client businesses, the totals above it and the portfolio's part of the day's
 * summary. `startPortfolio` keeps the page's `Setting` and leaves the opening of the view to
 * `lazyView`. `read` turns clients into `Row`s, which `draw` hands to the totals, the table and
 * `tellToday`. The cells and the text for an empty list read the shared `setting` only when they
 * are called, so it has to be set before anything is drawn. A new stage goes through
 * `changeStage`, which updates the row object in place.
 */
import { moneyIn } from '../../business/locale/countries'
import { supa } from '../../core/client'
import { explain, isConnectionLost } from '../../core/failure'
import { money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { tellToday } from '../../shell/today'
import { type Client, nameOf, readClients, totalOwed } from './clients'

type Row = Client & { id: string; name: string; waits: number }

const STAGES = { setup: 'Setup', cleanup: 'Cleanup', live: 'Live' }

/** What waits for the office, with its icon and the words that say it. */
const EXCEPTIONS = [
  ['open_clockins', 'clock', 'Crews not clocked out (16h+)'],
  ['open_material', 'box', 'Open material orders'],
  ['pending_workorders', 'edit', 'Field tickets awaiting office'],
  ['uncat_expenses', 'receipt', 'Uncategorized receipts'],
] as const

/** How the page that holds the list shows it. */
interface Setting {
  /** Whether the person may say how far the firm has come with a client. */
  mayStage: boolean
  empty: string
  /** How somebody who is suspended is marked. */
  suspended: string
  /** Whether what waits says its name to whoever points at it. */
  hints?: boolean
  /** Says that a stage wasn't stored, and why if that is known. */
  refuse(why: string | false): void
}

let setting: Setting

const list = heldTable<Row>({
  body: 'agc-list',
  called: 'clients',
  columns: [
    { head: 'Business', text: ({ name }) => name, cell: nameCell, as: 'ac-title', sort: 'name' },
    { head: 'Stage', text: ({ onboarding_status }) => onboarding_status, cell: stageCell },
    { head: 'Needs attention', text: ({ waits }) => waits, cell: exceptionsCell, sort: 'waits' },
    {
      head: 'Outstanding',
      text: ({ currency, outstanding }) => moneyIn(currency, outstanding),
      as: 'num',
      sort: 'outstanding',
    },
    { head: '', cell: ({ id }) => html`<a class="mini" href="dashboard.html?as=${id}">Open ↗</a>` },
  ],
  search: 'Search clients…',
  // A function, because `setting` is still undefined when this table is built as the module loads.
  empty: () => setting.empty,
})

/** The businesses whose books the firm keeps, and what waits in them today. */
export const portfolio = view<Row[]>({
  id: 'view-clients',
  ofRecord: true,
  unread: 'Your clients could not be loaded.',
  async read() {
    const clients = await readClients()
    // `waits` adds up the kinds in `EXCEPTIONS`: 2 open clock-ins, no orders, 1 field ticket and 4
    // receipts make 7. A kind added there is counted here, in the pills and in the summary alike,
    // so `Client` needs a number under the same name.
    return clients.map((client) => ({
      ...client,
      id: client.client_id,
      name: nameOf(client),
      waits: EXCEPTIONS.reduce((sum, [kind]) => sum + client[kind], 0),
    }))
  },
  draw(clients) {
    $('agc-count')!.textContent = String(clients.length)
    // Counts clients, not things that wait: one client with 7 and one with 0 give 1.
    $('agc-attn')!.textContent = String(clients.filter(({ waits }) => waits > 0).length)
    // An empty total would leave a blank, so a zero amount stands in for it.
    $('agc-out')!.textContent = totalOwed(clients, 'outstanding') || money(0)
    list.show(clients)
    const address = '#view-clients'
    // These sums run per kind across the clients, while `waits` runs per client across the kinds.
    tellToday('portfolio', [
      { what: 'Overdue to your clients', address, count: totalOwed(clients, 'overdue'), late: true },
      ...EXCEPTIONS.map(([kind, , what]) => ({
        what,
        address,
        count: clients.reduce((sum, client) => sum + client[kind], 0),
      })),
    ])
  },
  blank: () => $('agc-list')!.replaceChildren(),
  respond: { stage: (id, clients, select) => changeStage(clients.find((client) => client.id === id)!, select) },
})

export function startPortfolio(given: Setting): void {
  setting = given
  lazyView('agc-list', () => portfolio.open(''))
}

function nameCell({ name, business_name, owner_name }: Row): Markup {
  return html`<b data-no-tr>${name}</b>${business_name && owner_name && html`<br><small data-no-tr>${owner_name}</small>`}`
}

function stageCell({ name, onboarding_status, client_active }: Row): Markup {
  // A suspended client gets no select, so its stage can't be changed from here.
  if (!client_active) return html`<span><span class="pill ${setting.suspended}">suspended</span></span>`
  return html`<select data-do="stage"${!setting.mayStage && html` disabled`} aria-label="Stage of ${name}">${Object.entries(
    STAGES,
  ).map(
    ([stage, label]) =>
      html`<option value="${stage}"${stage === onboarding_status && html` selected`}>${label}</option>`,
  )}</select>`
}

function exceptionsCell(client: Row): Markup {
  if (client.waits === 0) return html`<span class="note">— clear</span>`
  const waiting = EXCEPTIONS.filter(([kind]) => client[kind] > 0)
  return html`<span class="pills">${waiting.map(([kind, icon, words]) => html`<span class="pill plain"${setting.hints && html` title="${words}"`}><i data-ic="${icon}"></i><span class="sr">${words}: </span> ${client[kind]}</span>`)}</span>`
}

/**
 * The select already shows the new stage when this runs. The row takes it over only once the
 * backend has confirmed it; otherwise the select goes back to what the row still holds.
 */
async function changeStage(client: Row, control: HTMLElement): Promise<void> {
  const select = control as HTMLSelectElement
  const { data, error } = await supa.rpc('set_client_onboarding', { p_client: client.id, p_status: select.value })
  if (!error && data) {
    // Later failures fall back to this value: after "live" was stored, a failed change to
    // "cleanup" returns the select to "live".
    client.onboarding_status = select.value
    return
  }
  select.value = client.onboarding_status
  // An answer without an error but also without data counts as a refusal. The reason is passed on
  // only for a lost connection; in the other cases `refuse` gets false.
  setting.refuse(error !== null && isConnectionLost(error.message) && `Couldn't save: ${explain(error.message)}`)
}
