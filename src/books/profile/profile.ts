/*
 * Runs the profile of one customer, which takes the place of the list it was opened from. Opening
 * stores the customer and the list, draws a frame with placeholders, and then lets the view read
 * the account and draw it in full. Clicks on buttons arrive in the respond table by their data-do
 * value, with the row's id and the account. The customer, list and chosen pane are shared by
 * everything here, so there is one profile at a time. Closing only hides the panel and shows the
 * list again.
 */
import { meansThem } from '../../business/customers/customers'
import { explain } from '../../core/failure'
import { draw, html } from '../../core/html'
import { pictured } from '../../core/label'
import { publish, WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { chooseAction } from '../../core/sheet'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { run } from '../../shell/areas'
import { type Account, type Customer, type Job, statementOf } from './account'
import { openEstimateActions, openInvoiceActions } from './documents'
import { profileHead, tiles } from './head'
import { panes } from './panes'
import { openPortalLink } from './portal'
import { readAccount, renewed } from './reading'
import { followSelectAll, linkStrays, showStrays } from './strays'

declare module '../../core/namespace' {
  interface Namespace {
    /** Shows all that the business has with a customer, in the place of the list. */
    openCustomerView?: typeof openCustomerView
    openPortalLink?: typeof openPortalLink
  }
}

const PANEL = 'cust-detail-panel'

/** Whose profile it is, and the list that it was opened from. */
let customer: Customer
let listId = ''
/** The pane that is shown, by its place. */
let chosen = 0

const profile: View<Account> = view<Account>({
  id: PANEL,
  unread: 'What you have with this customer could not be loaded.',
  // Once there is data, this is a reload, and the customer's row is fetched again so that
  // corrected details show. The first time, the customer handed over is used as it is.
  read: async () => readAccount(profile.data ? await renewed(customer) : customer),
  draw: drawProfile,
  wire(element) {
    element.addEventListener('click', ({ target }) => {
      if ((target as Element).closest('.cat-back')) closeProfile()
      // A tab's place among its siblings is the number of its pane.
      const tab = (target as Element).closest('[role="tab"]')
      if (tab) choose([...tab.parentElement!.children].indexOf(tab))
    })
    element.addEventListener('change', followSelectAll)
    // The toggle event of a details element does not bubble, so only a capturing listener hears it
    // from up here. It also comes on closing, which showStrays bears by stopping when rows are
    // there.
    element.addEventListener('toggle', () => showStrays(customer), { capture: true })
  },
  respond: {
    change: editCustomer,
    statement: (_id, account) => printStatement(account),
    portal: () => openPortalLink(customer),
    history: () => run('activityTimeline', 'customer', customer.id, customer.name),
    'invoice-actions': (id, { invoices }) => openInvoiceActions(named(id, invoices), profile.load),
    'estimate-actions': (id, { estimates }) => openEstimateActions(named(id, estimates), customer, profile.load),
    link: () => linkStrays(customer),
    bill: (id, { jobs }) => billVisit(named(id, jobs)),
    'write-report': (id, { jobs }) => run('editJobReport', named(id, jobs), customer.owner, profile.load),
    'print-report': (id, { jobs }) => run('printJobReport', named(id, jobs), customer.owner),
    'mail-report': (id, { jobs }) => run('emailJobReport', named(id, jobs), customer.owner),
    'job-record': (id, { jobs }) => run('openVisitRecord', named(id, jobs), customer.owner),
    'job-photo': (id, { jobs }) => {
      // The picture taken afterwards is preferred, and the caption follows the one that was
      // picked.
      const { photo_after, photo_before } = named(id, jobs)
      return WF.openPhoto?.(photo_after || photo_before, photo_after ? 'After' : 'Before')
    },
    'service-record': (id, { visits, schedules }) => {
      const visit = named(id, visits)
      return run(
        '_printVisitDoc',
        visit,
        schedules.find((schedule) => schedule.id === visit.schedule_id),
      )
    },
    'service-photo': (id, { visits }) => {
      const { photo, photo_before } = named(id, visits)
      // With both photos the caption ends in (after), with only photo it has no ending, and with
      // only photo_before it ends in (before).
      const which = photo ? photo_before && ' (after)' : ' (before)'
      return WF.openPhoto?.(photo || photo_before, `Visit photo${which || ''}`)
    },
  },
})

/**
 * The id must belong to a row of the same account. For any other id this answers undefined,
 * whatever the type says.
 */
const named = <Row extends { id: string }>(id: string, rows: Row[]) => rows.find((row) => row.id === id)!
/**
 * Looked up each time from listId, so it follows whichever list the profile was last opened from.
 */
const listPanel = () => $(listId)?.closest<HTMLElement>('.panel')

async function openCustomerView(shown: Customer, list: string): Promise<void> {
  // These three come first, since the frame is drawn from customer and the list's panel is found
  // through listId.
  customer = shown
  listId = list
  chosen = 0
  const panel = $(PANEL) ?? makePanel()
  if (!panel) return
  // Name and contact details are known already and show at once; the buttons stay disabled until
  // drawProfile replaces this.
  draw(
    panel,
    html`${frame(false)}<div class="panel loading"><b class="sk"></b><b class="sk"></b><b class="sk"></b></div>`,
  )
  listPanel()!.hidden = true
  // Shown before the focus is set, because a hidden heading cannot take it. Focus without
  // scrolling leaves the page at the top.
  panel.hidden = false
  window.scrollTo(0, 0)
  panel.querySelector('h1')!.focus({ preventScroll: true })
  await profile.open(shown.id)
}

/** It stands behind the list. Whoever leaves the view, or chooses another business above, finds the list again. */
function makePanel(): HTMLElement | undefined {
  const list = listPanel()
  if (!list) return
  const panel = document.createElement('section')
  panel.id = PANEL
  list.after(panel)
  const around = list.closest('.view')
  // Does nothing while the panel is hidden, so a list that is merely left is not touched.
  const leave = () => panel.hidden || closeProfile()
  // The panel is made once and then found by its id, so these two listeners are not added again on
  // later openings.
  if (around) {
    // Losing the class active means that the area was left, and the profile closes so that the
    // list is there on return.
    new MutationObserver(() => around.classList.contains('active') || leave()).observe(around, {
      attributeFilter: ['class'],
    })
    // A change inside the panel, such as ticking an invoice, must not close it; one elsewhere in
    // the same view does.
    around.addEventListener('change', ({ target }) => panel.contains(target as Node) || leave())
  }
  return panel
}

function closeProfile(): void {
  $(PANEL)!.hidden = true
  listPanel()!.hidden = false
  window.scrollTo(0, 0)
}

const frame = (isRead: boolean) => html`
  <div class="page-backbar"><button type="button" class="cat-back">← Back to customers</button></div>
  <header class="hello">${profileHead(customer, isRead)}</header>`

function drawProfile(account: Account, element: HTMLElement): void {
  // From here on, the handlers work with the customer as just read, not the one handed over at
  // opening.
  customer = account.customer
  const all = panes(customer, account)
  // Asked before drawing, which replaces the focused element. If the focus was inside, it moves to
  // the new heading; if it was elsewhere, it is left alone.
  const held = element.contains(document.activeElement)
  draw(
    element,
    html`${frame(true)}<div class="cards">${tiles(account)}</div>
      <div class="panel">
        <div class="stabs" role="tablist" aria-label="What you have with ${customer.name}">${all.map(
          ({ label, count }, at) =>
            html`<button type="button" role="tab" id="cust-tab-${at}" aria-controls="cust-pane-${at}">${pictured(label)}${count !== undefined && html` <span class="badge">${count}</span>`}</button>`,
        )}</div>
        ${all.map(({ content }, at) => html`<div class="pane" role="tabpanel" id="cust-pane-${at}" aria-labelledby="cust-tab-${at}">${content}</div>`)}
      </div>`,
  )
  // The fresh markup marks no tab and hides no pane, so this must follow each drawing. It also
  // keeps the same pane open after a reload.
  choose(chosen)
  window.WFAutoCard?.(element)
  if (held) element.querySelector('h1')!.focus({ preventScroll: true })
}

/**
 * Tabs and panes are paired by position: choose(2) selects the third tab and hides all panes but
 * the third.
 */
function choose(at: number): void {
  chosen = at
  const panel = $(PANEL)!
  for (const [place, tab] of panel.querySelectorAll('[role="tab"]').entries()) {
    tab.setAttribute('aria-selected', String(place === at))
  }
  for (const [place, pane] of panel.querySelectorAll<HTMLElement>('.pane').entries()) pane.hidden = place !== at
}

function editCustomer(): void {
  // The edit function is looked up on window under the id of the list. Without one the profile
  // stays open and a message says where to edit.
  const edit = window[`__catEdit_${listId}`]
  if (!edit) return void toast('Open the Customers list and use Edit there.')
  closeProfile()
  edit(customer)
}

/** The customer reads it. What may be a namesake's, who is on file no more, is theirs only if the office says so. */
async function printStatement(account: Account): Promise<void> {
  // A record linked by customer_id is theirs without question; one that only carries the name is
  // judged by when it was made.
  const isTheirs = ({ customer_id, created_at }: { customer_id: string | null; created_at: string }) =>
    Boolean(customer_id) || meansThem(customer, created_at)
  const [invoices, estimates] = [account.invoices.filter(isTheirs), account.estimates.filter(isTheirs)]
  // Counts what the filter took out: 4 of 5 invoices and 1 of 2 estimates kept leave 2 in doubt.
  const unsure = account.invoices.length - invoices.length + account.estimates.length - estimates.length
  const title = html`${unsure} document(s) may be for somebody else who had this name.`
  // With nothing in doubt no question is asked. Leaving them out swaps only the two lists in a
  // copy, so the account on screen keeps all its rows. No choice means no statement.
  const shown = unsure
    ? await chooseAction(title, [
        { label: 'Put them on the statement', run: () => account },
        { label: 'Leave them out', run: () => ({ ...account, invoices, estimates }), apart: true },
      ])
    : account
  if (shown) await run('_printStatementDoc', customer, statementOf(shown as Account), customer.owner)
}

async function billVisit(job: Job): Promise<boolean> {
  try {
    const made = await WF.invoiceVisitJob!(job)
    // False stands for no invoice made, whether nothing came back or the call failed; only a
    // failure shows a message.
    if (!made) return false
    toast(`Draft invoice ${made.number} created — review it under Invoices, then send.`)
    window.__reloadInvoices?.()
    return true
  } catch (error) {
    toast(`Couldn't invoice: ${explain((error as Error).message)}`)
    return false
  }
}

publish({ openCustomerView, openPortalLink })
