/*
 * Lists the invoices of all businesses, shows one as its customer gets it, and carries out steps
 * such as sending, recording a payment or deleting. Clicks reach `respond` of the table by their
 * `data-do` names, and every step goes through `act`, which reads the invoice before and after and
 * logs a change. `answerOthers` sends steps taken in customers' profiles the same way. The totals
 * are a view of their own, reloaded when the list changes. List and preview share one place on the
 * page, and `show` switches between them.
 */
import { logAdmin } from '../../business/audit'
import { donut } from '../../business/donut'
import { localise, moneyIn } from '../../business/locale/countries'
import { readSettingsOf } from '../../business/read-settings'
import { openShare } from '../../business/share/share'
import { supa } from '../../core/client'
import { textIn } from '../../core/controls'
import { explain } from '../../core/failure'
import { fmtDate, today10 } from '../../core/format'
import { draw, html, type Markup, safe } from '../../core/html'
import { type Source, stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { money2 } from '../../core/money'
import { publish, WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { actionsButton, chooseAction } from '../../core/sheet'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { run } from '../../shell/areas'
import { showSum } from '../currencies'

/**
 * `status` is what is stored and decides which steps are offered; `state` is for display. Several
 * fields may be null, so texts built from them need a fallback.
 */
interface Invoice {
  id: string
  number: string | null
  owner: string
  /** The business that it is of. */
  client: string | null
  customer_name: string | null
  amount: number
  amount_paid: number | null
  status: string | null
  payment_method: string | null
  currency: string
  issued_on: string | null
  /** The status as people see it: overdue is a matter of the day. */
  state: string | null
}

/** What was billed in one currency. */
interface Sums {
  currency: string
  billed: number
  paid: number
  unpaid: number
  overdue: number
  /** How many invoices are overdue, and how many others wait for their money. */
  late: number
  waiting: number
}

const all = stored<Invoice>('list_all_invoices')
/**
 * Asks for one invoice by id with an empty search, so the client filter can't hide it. It gives
 * undefined when the invoice is gone, which `act` relies on.
 */
const readNow = async (id: string) => (await all('', { id })).rows[0]
/**
 * Ignores the text it is handed and reads the filter field at each request, so a change of the
 * filter needs nothing more than a new load.
 */
const ofClient: Source<Invoice> = (_all, asked) => all(textIn('filter-client'), asked)

const invoices = table<Invoice>({
  id: 'view-invoices',
  ofRecord: true,
  body: 'recent-invoices',
  called: 'invoices',
  source: ofClient,
  columns: [
    {
      head: 'Invoice',
      text: ({ number }) => number,
      cell: ({ number }) => html`<b>${number || '—'}</b>`,
      as: 'id',
      sort: 'number',
    },
    { head: 'Client', text: ({ client }) => client, typed: true, as: 'ac-lead' },
    { head: 'Amount', text: ({ amount, currency }) => moneyIn(currency, amount), as: 'num ac-third', sort: 'amount' },
    {
      head: 'Status',
      text: ({ state }) => state,
      cell: ({ state }) => html`<span class="pill ${state}">${state}</span>`,
    },
    { head: 'Issued', text: ({ issued_on }) => fmtDate(issued_on), as: 'date ac-off', sort: 'issued_on' },
    {
      head: 'Actions',
      cell: (invoice) =>
        html`<div class="acts">${nextStep(invoice)}${actionsButton(invoice.number || 'this invoice')}</div>`,
      as: 'num',
    },
  ],
  search: 'Search invoices — number, customer, client…',
  empty: 'No invoices.',
  respond: {
    // The menu opens from a row that is drawn, so the invoice is found among the loaded rows.
    actions: (id, { rows }) => offerMore(rows.find((invoice) => invoice.id === id)!),
    async share(id) {
      // Read anew, because this button also stands above the preview, and the invoice may have
      // gone since it was drawn.
      const invoice = await readNow(id)
      return invoice ? share(invoice) : toast(GONE)
    },
    back: showList,
    send: (id) => act('send', id),
    pay: (id) => act('pay', id),
    markPaid: (id) => act('markPaid', id),
    markUnpaid: (id) => act('markUnpaid', id),
    delete: (id) => act('delete', id),
  },
  // Totals that nobody has opened yet are not fetched; they load when their lazy view opens.
  changed: () => sums.data && sums.load(),
})

/** What all businesses together have billed. */
export const sums = view<Sums[]>({
  id: 'view-overview',
  ofRecord: true,
  unread: 'The totals could not be loaded.',
  async read() {
    // What is overdue depends on the day, so the day is sent along with the request.
    const { data, error } = await supa.rpc('platform_invoice_sums', { p_today: today10() })
    if (error) throw new Error(error.message)
    return data as unknown as Sums[]
  },
  draw(all) {
    showSum('k-billed', all, ({ billed }) => billed)
    showSum('k-collected', all, ({ paid }) => paid)
    // `unpaid` leaves out what is overdue, so the two together are what is outstanding: 300 unpaid
    // and 200 overdue make 500.
    showSum('k-outstanding', all, ({ unpaid, overdue }) => unpaid + overdue)
    // Amounts in different currencies can't share one chart, so it shows the first entry and names
    // its currency if there are others. With no entries at all it gets zeros.
    const { currency, paid, unpaid, overdue } = all[0] ?? { currency: '', paid: 0, unpaid: 0, overdue: 0 }
    $('admin-chart-of')!.textContent = all.length > 1 ? `in ${currency}` : ''
    $('client-count-2')!.nextElementSibling!.textContent = all.length > 1 ? 'businesses' : ''
    void donut('admin-chart', paid, unpaid, overdue)
    tellOwed(all)
  },
  blank() {
    for (const figure of ['billed', 'collected', 'outstanding']) $(`k-${figure}`)!.textContent = '—'
  },
})

/** The Today panel asks the database nothing, and the list draws only the latest. */
function tellOwed(sums: Sums[]): void {
  // Adds nothing across currencies: each amount is formatted in its own and joined by " + ".
  // Currencies with a zero amount are left out, so nothing owed gives an empty text.
  const total = (amountOf: (sum: Sums) => number) =>
    sums.flatMap((sum) => (amountOf(sum) ? moneyIn(sum.currency, amountOf(sum)) : [])).join(' + ')
  const owed = {
    unpaid: { count: sums.reduce((count, { waiting }) => count + waiting, 0), total: total(({ unpaid }) => unpaid) },
    overdue: { count: sums.reduce((count, { late }) => count + late, 0), total: total(({ overdue }) => overdue) },
  }
  // Left on the list's element as JSON, where other code of the page can read it without a query.
  $('recent-invoices')!.dataset.owed = JSON.stringify(owed)
}

/** The invoices of every business, what they add up to, and the form for a new one. */
export function startInvoices(accounts: Promise<string>): void {
  answerOthers()
  // Does nothing until the list has been opened; the first opening reads current rows anyway.
  const reload = () => invoices.data && invoices.load()
  window.__reloadInvoices = reload
  $('filter-client')!.addEventListener('change', () => invoices.load())
  lazyView('recent-invoices', () => invoices.open(''))
  lazyView('k-billed', () => sums.open(''))
  lazyView('inv-builder', async () =>
    run('invoiceBuilder', {
      mount: 'inv-builder',
      isAdmin: true,
      clientOptionsHTML: await accounts,
      onSaved: reload,
    }),
  )
}

function nextStep({ status }: Invoice): Markup | false {
  // One button per row: a draft can be sent, a paid invoice has no next step, and all others, a
  // missing status included, can take a payment.
  if (status === 'draft') return html`<button type="button" class="mini" data-do="send">Send</button>`
  return status !== 'paid' && html`<button type="button" class="mini" data-do="pay">Record payment</button>`
}

function offerMore(invoice: Invoice): Promise<unknown> {
  const { id, number, status, amount } = invoice
  // Recording a payment is listed for drafts alone, because other unpaid invoices have that button
  // in their row. A paid invoice over 0 can't be marked unpaid. Conditions that don't hold leave
  // `false` in the list instead of an entry.
  return chooseAction(html`Invoice ${number}`, [
    { label: '👁️ View', run: () => preview(id) },
    { label: '🔗 Share link', run: () => share(invoice) },
    status === 'draft' && { label: '💵 Record payment', run: () => act('pay', id) },
    status !== 'paid' && { label: '✅ Mark paid', run: () => act('markPaid', id) },
    status === 'paid' && amount !== 0 && { label: '↩︎ Mark unpaid', run: () => act('markUnpaid', id) },
    { label: '🗑️ Delete', run: () => act('delete', id), danger: true, apart: true },
  ])
}

/** What can be done next follows from the stored status. */
function steps({ status, amount }: Pick<Invoice, 'status' | 'amount'>): Markup {
  // The buttons above the preview use the same `data-do` names as the rows, so the same handlers
  // answer them.
  return html`${status === 'draft' && html`<button type="button" class="mini" data-do="send">Mark sent</button>`}
    ${status !== 'paid' && html`<button type="button" class="mini" data-do="pay">Record payment</button><button type="button" class="mini" data-do="markPaid">Mark paid</button>`}
    ${status === 'paid' && amount !== 0 && html`<button type="button" class="mini" data-do="markUnpaid">Mark unpaid</button>`}
    <button type="button" class="mini danger end" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>`
}

function share({ id, number, customer_name }: Invoice): void {
  void openShare('invoice', id, number, customer_name)
}

const GONE = 'This invoice no longer exists. Reload the page.'

/** Shows the invoice as its customer gets it, with what was paid for it. */
async function preview(id: string): Promise<void> {
  // `maybeSingle` gives null without an error when no row matches, which keeps an invoice that is
  // gone apart from a request that failed.
  const { data, error } = await supa.from('invoices').select('*').eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  if (!data) return toast(GONE)
  // The document names the business and is in its currency.
  localise(await readSettingsOf(data.owner))
  // Must follow `localise`, since the document is built with the settings in force at that moment.
  const paper = await run('invoiceHTML', data)
  const pane = $('inv-detail')!
  // The document is markup already, and `safe` keeps `html` from escaping it. The `data-id` on the
  // bar tells the handlers which invoice its buttons mean.
  draw(
    pane,
    html`<div class="acts no-print" data-id="${id}"><button type="button" class="cat-back" data-do="back">← Back to invoices</button>
      <button type="button" class="mini" data-do="share">Share</button>${steps(data)}</div>${safe(String(paper ?? ''))}<section id="inv-payments"></section>`,
  )
  show(pane)
  // Comes after `draw`, which puts the `inv-payments` section on the page. The callback renews the
  // row in the list and draws the preview again, so that both show the same payments.
  await run('invoicePayments', data, () => Promise.all([invoices.renew(id), preview(id)]))
}

function showList(): void {
  // Steps started from the list end here as well; without this return the page would jump to the
  // top after each of them.
  if ($('inv-detail')!.hidden) return
  // Emptied so that no buttons of an old preview stay behind in the hidden pane.
  $('inv-detail')!.replaceChildren()
  show($('recent-invoices')!.closest<HTMLElement>('.panel')!)
}

function show(part: HTMLElement): void {
  const list = $('recent-invoices')!.closest<HTMLElement>('.panel')!
  // Exactly one of the two is visible afterwards, provided that `part` is one of them.
  for (const one of [list, $('inv-detail')!]) one.hidden = one !== part
  window.scrollTo(0, 0)
}

/**
 * Names of the steps in the log. `delete` is absent, and the type of `step` in `act` adds it
 * separately.
 */
const RECORDED = {
  send: 'send_invoice',
  pay: 'record_payment',
  markPaid: 'mark_paid',
  markUnpaid: 'mark_unpaid',
} as const

/** Does it the way the business itself does, and puts on record what became of it. Deleting does so by itself. */
async function act(step: keyof typeof RECORDED | 'delete', id: string): Promise<boolean> {
  // The state before the step is needed twice: to tell whether anything changed, and for the
  // amount in `detail`.
  const before = await readNow(id)
  if (!before) {
    toast(GONE)
    showList()
    // An invoice that is already gone counts as dealt with, so the caller gets true as after a
    // step that was tried.
    return true
  }
  localise(await readSettingsOf(before.owner))
  // "Mark paid" is offered for drafts, too, but stops here with a message and without calling the
  // step.
  const isEarly = step === 'markPaid' && before.status === 'draft'
  if (isEarly) toast('Send the invoice before marking it paid.')
  // Without `invoiceStep` in the namespace this is undefined, and `act` then reports false.
  const isTried = !isEarly && (await WF.invoiceStep?.(step, id))
  showList()
  if (!isTried) return false
  const now = await readNow(id)
  // Both fields are compared, because a part payment can leave the status alone: going from 100 to
  // 150 paid is a change, while a step that altered neither is not logged.
  const isChanged = !now || now.status !== before.status || now.amount_paid !== before.amount_paid
  if (isChanged && step !== 'delete') {
    void logAdmin(RECORDED[step], 'invoice', id, before.number, detail(step, before, now), before.owner)
  }
  return true
}

/** What customers' profiles call these. */
const STEPS: Record<string, keyof typeof RECORDED> = {
  send: 'send',
  recpay: 'pay',
  markpaid: 'markPaid',
  unpay: 'markUnpaid',
}

/** What is done with an invoice elsewhere on this page goes on record, too, and a new one is looked at here. */
function answerOthers(): void {
  // The earlier handler has to be picked up before `publish` replaces it; read later, it would be
  // the new one, calling itself.
  const { invRowAction } = WF
  const tell = ({ message }: Error) => toast(`That didn't work: ${explain(message)}`)
  publish({
    previewInvoice: (id) => preview(id).catch(tell),
    async invRowAction(action, invoice, after) {
      const step = STEPS[action]
      // Actions without an entry in `STEPS`, and calls without an invoice, go on to the earlier
      // handler unchanged.
      if (!step || !invoice) return invRowAction?.(action, invoice, after)
      const isTried = await act(step, invoice.id).catch(tell)
      if (isTried) await after?.()
    },
  })
}

function detail(step: keyof typeof RECORDED, before: Invoice, now: Invoice | undefined) {
  const method = now?.payment_method
  // Logs this payment, not the total: 100 paid before and 150 after gives 50. A missing amount
  // counts as 0.
  if (step === 'pay') return { amount: money2(Number(now?.amount_paid ?? 0) - Number(before.amount_paid ?? 0)), method }
  return step === 'markPaid' ? { method } : undefined
}
