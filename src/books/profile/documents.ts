/*
 * Offers what can be done with one invoice or estimate of a customer, in a sheet of buttons that
 * depend on its status. Viewing, printing and editing first read the record again by its id, so
 * they work on what is stored now and not on the row that the sheet was opened with. KINDS holds
 * the names by which the two kinds differ, which lets the same functions serve both. Most other
 * actions are handed to other areas through run, and refresh follows those that change the
 * document.
 */
import { logAudit } from '../../business/audit'
import { workAddress } from '../../business/customers/customers'
import { agreedNet } from '../../business/estimate-options'
import { shownStatus } from '../../business/estimate-status'
import { effStatus } from '../../business/owed'
import { openShare } from '../../business/share/share'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { draw, html, safe } from '../../core/html'
import { showModal } from '../../core/modal'
import { WF } from '../../core/namespace'
import { $, showView } from '../../core/page'
import { pause } from '../../core/pause'
import { openSheet } from '../../core/sheet'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import type { Customer, Estimate, Invoice } from './account'

type Tables = Database['public']['Tables']

declare module '../../core/namespace' {
  interface Namespace {
    /** Plans a visit. It is there once the schedule has been opened. */
    newVisitDialog?: (prefill: Record<string, unknown>) => unknown
  }
}

/** How each kind of document is drawn, and the form in which it is written. */
const KINDS = {
  invoices: {
    paper: 'invoiceHTML',
    form: 'inv-builder',
    load: '_loadInvoice',
    reveal: '__invReveal',
    single: 'inv-detail',
  },
  estimates: {
    paper: 'estimateHTML',
    form: 'est-builder',
    load: '_loadEstimate',
    reveal: '__estReveal',
    single: 'est-detail',
  },
} as const
/**
 * The keys are also the names of the database tables, and whole passes them to supa.from as they
 * are.
 */
type Kind = keyof typeof KINDS

const UNREAD = "Couldn't load this record."
/** How long the form of a view that opens for the first time may take. */
const PATIENCE = 5000

/** What can be done with an invoice of a customer. `refresh` follows whatever changes it. */
export function openInvoiceActions(invoice: Invoice, refresh: () => unknown): void {
  const { id, number, amount } = invoice
  const status = effStatus(invoice)
  const isDraft = status === 'draft'
  const isOwed = !isDraft && status !== 'paid'
  const title = `Invoice ${number ?? ''}`
  // Returns a function, so nothing runs until the button is pressed. The refresh is passed on to
  // invRowAction and not called here.
  const act = (action: string) => () => run('invRowAction', action, invoice, refresh)
  // A condition that fails leaves a falsy entry in the array instead of a button.
  const sheet = openSheet(html`${title} · <span class="pill ${status}">${status}</span>`, [
    { label: '👁️ View', run: () => view('invoices', id) },
    { label: '⧉ Copy as new draft', run: act('copy') },
    // The operator's form only writes new ones, in a view of its own.
    $('view-invoices')?.contains($('inv-builder')) && { label: '✏️ Edit', run: () => edit('invoices', id) },
    isDraft ? { label: '📤 Mark sent', run: act('send') } : { label: '🔗 Share link', run: act('share') },
    isOwed && { label: '💵 Record payment', run: act('recpay'), apart: true },
    isOwed && { label: '📧 Send reminder', run: act('remind') },
    isOwed && { label: '✅ Mark paid', run: act('markpaid') },
    status === 'paid' && amount !== 0 && { label: '↩︎ Mark unpaid', run: act('unpay'), apart: true },
    { label: '🕓 Activity', run: () => run('activityTimeline', 'invoice', id, title), apart: true },
    { label: '🖨️ Print / Save PDF', run: () => print('invoices', id, title) },
    { label: '🗑️ Delete', run: act('del'), danger: true, apart: true },
  ])
  sheet.id = '__cactsheet'
}

/**
 * The conversions and the visit dialog are looked up when the sheet opens. One whose area hasn't
 * provided it yet simply gets no button, and opening the sheet again later looks anew.
 */
export function openEstimateActions(estimate: Estimate, customer: Customer, refresh: () => unknown): void {
  const { id, number, customer_name } = estimate
  const status = shownStatus(estimate)
  const isOpen = status !== 'invoiced'
  const title = `Estimate ${number ?? ''}`
  const { estConvert, estToWorkOrder, newVisitDialog } = WF
  const convert = (into: NonNullable<typeof estConvert>) => async () => {
    try {
      await into(estimate)
    } catch (error) {
      toast(`Convert failed: ${explain((error as Error).message)}`)
    }
    // The error is caught above, so this runs after a failed conversion as well as after a
    // successful one.
    await refresh()
  }
  const sheet = openSheet(html`${title} · <span class="pill plain">${status}</span>`, [
    { label: '👁️ View', run: () => view('estimates', id) },
    { label: '✏️ Edit', run: () => edit('estimates', id) },
    isOpen && estConvert && { label: '🧾 Convert to invoice', run: convert(estConvert), apart: true },
    isOpen && estToWorkOrder && { label: '🔧 Convert to work order', run: convert(estToWorkOrder) },
    newVisitDialog && { label: '📅 Schedule visit', run: () => planVisit(id, customer) },
    { label: '🔗 Share link', run: () => openShare('estimate', id, number, customer_name) },
    { label: '🕓 Activity', run: () => run('activityTimeline', 'estimate', id, title), apart: true },
    { label: '🖨️ Print / Save PDF', run: () => print('estimates', id, title) },
    { label: '🗑️ Delete', run: () => run('estDelete', estimate).then(refresh), danger: true, apart: true },
  ])
  sheet.id = '__cactsheet'
}

/** With the price of now: an older one would count as typed. */
async function planVisit(id: string, customer: Customer): Promise<void> {
  const estimate = await whole('estimates', id)
  // The button exists only if newVisitDialog was there when the sheet opened, hence the "!". A
  // missing record was already reported by whole.
  if (estimate) await WF.newVisitDialog!(visitFor(estimate as Estimate, customer))
}

/**
 * Fills in the visit form from both records. Missing texts become empty strings, and an empty
 * phone gives way to the mobile number just as a null one does.
 */
function visitFor(estimate: Estimate, customer: Customer) {
  const { id, subject, number } = estimate
  return {
    custId: customer.id,
    name: customer.name,
    phone: customer.phone || customer.mobile || '',
    address: workAddress(customer),
    sourceEstimateId: id,
    title: subject ?? '',
    price: agreedNet(estimate),
    note: `From estimate ${number ?? ''}`,
  }
}

/** The record as it is stored now. It says so when it can't be had. */
async function whole(kind: Kind, id: string) {
  // Only data is looked at: a failed read and a deleted record both leave it null and bring the
  // same message.
  const { data } = await supa.from(kind).select('*').eq('id', id).maybeSingle()
  if (!data) toast(UNREAD)
  return data
}

/**
 * Gives undefined when there is no record. The message has been shown by then, so callers just
 * stop. The casts only settle on one signature for TypeScript; at run time an estimate is still
 * drawn by estimateHTML.
 */
async function paperOf(kind: Kind, id: string): Promise<string | undefined> {
  const record = await whole(kind, id)
  return record ? run(KINDS[kind].paper as 'invoiceHTML', record as Tables['invoices']['Row']) : undefined
}

async function view(kind: Kind, id: string): Promise<void> {
  const paper = await paperOf(kind, id)
  if (!paper) return
  const modal = showModal(html`<section class="sight" aria-label="Document">
    <button type="button" class="btn quiet" data-cancel><i data-ic=close></i>Close</button>${safe(paper)}</section>`)
  modal.id = '__cdocmodal'
}

async function print(kind: Kind, id: string, title: string): Promise<void> {
  const paper = await paperOf(kind, id)
  if (!paper) return
  // Comes after the paper has been made, so a record that can't be read leaves no entry.
  logAudit(kind === 'invoices' ? 'invoice' : 'estimate', 'printed', id, title)
  const holder = document.createElement('div')
  // The copy has to be in the document to be translated, but nobody should see it there.
  holder.hidden = true
  document.body.append(holder)
  draw(holder, safe(paper))
  // On the page it gets the language of the office.
  await pause(0)
  window.__printInv?.(holder.querySelector('[data-print]')!)
  // The copy goes as soon as __printInv returns, without waiting for anything, so that function
  // must have taken what it needs by then.
  holder.remove()
}

/** Opens a document in the form of its own view, which may still have to be set up. */
async function edit(kind: Kind, id: string): Promise<void> {
  // Read before the view changes, so that a record that can't be had leaves the user where they
  // were.
  const record = await whole(kind, id)
  if (!record) return
  const { form, load, reveal, single } = KINDS[kind]
  showView(`view-${kind}`)
  // Looks the form up anew at each call, because the element or its load function may appear only
  // while the view is being set up.
  const loader = () => ($(form) as Record<string, any> | null)?.[load]
  // Checks every 100 ms, for at most 50 pauses, and doesn't wait at all if the form is ready.
  for (let waited = 0; !loader() && waited < PATIENCE; waited += 100) await pause(100)
  if (!loader()) return void toast(UNREAD)
  // Another document may lie open there.
  const shown = $(single)
  if (shown) shown.hidden = true
  loader()(record)
  // Revealed after loading, so the form opens with this record in it.
  window[reveal]?.openForm?.()
}
