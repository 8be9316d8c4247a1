/*
 * Shows a single invoice in the pane beside the list, opens it for editing, and supplies what the
 * invoice buttons do. An action that needs the invoice first reads it afresh through `open`, which
 * reports a failure itself and answers null, so callers just stop. Importing this module publishes
 * `showPreview` and fills the `actions` object that the list has already handed to its table.
 * Paying and deleting go through `leaveAfter`, which returns to the list if something may have
 * changed.
 */
import { effStatus } from '../../business/owed'
import { openShare } from '../../business/share/share'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { draw, html, type Markup, safe } from '../../core/html'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { openSheet } from '../../core/sheet'
import { openStored } from '../../core/stored-file'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { deleteInvoice } from './actions'
import type { Attachment } from './builder/attachments'
import { showPayments } from './history'
import type { Invoice, WholeInvoice } from './invoice'
import { actions, invoices } from './list'
import { called } from './naming'
import { panes, showForm } from './pane'
import { recordPayment } from './payments'
import { wholeInvoice } from './reading'
import { markSent, shareInvoice } from './sending'

declare module '../../core/namespace' {
  interface Namespace {
    previewInvoice?: typeof showPreview
  }
}
// Possible this far up because function declarations are hoisted.
publish({ previewInvoice: showPreview })

/** Shows one invoice as its customer gets it, with what was paid for it. */
export async function showPreview(id: string): Promise<void> {
  const invoice = await open(id)
  // The pane is switched only once the invoice has been read, so a failed read leaves the page as
  // it was.
  const pane = invoice && panes.showSingle()
  if (!pane) return
  const paper = await run('invoiceHTML', invoice)
  // The paper is markup already and goes in unescaped, unlike the values that `html` puts into its
  // templates. The empty section has to be on the page before `showPayments` is called.
  draw(
    pane,
    html`${actionBar(invoice)}${files(invoice)}${safe(String(paper ?? ''))}<section id="inv-payments"></section>`,
  )
  // The callback renews the invoice's row in the list and draws this preview again, so that both
  // show the same figures.
  await showPayments(invoice, () => Promise.all([invoices.renew(id), showPreview(id)]))
}

const CHANGES = "The customer's link shows the change at once. Payments stay recorded; what they don't cover is owed."

/** Opens an invoice in the form. What the customer already has is not changed unasked. */
export async function editInvoice(id: string): Promise<void> {
  const invoice = await open(id)
  if (!invoice) return
  // An invoice without a status counts as not sent, like a draft, and opens without the question.
  const sent = invoice.status && invoice.status !== 'draft'
  const title = `Edit ${called(invoice)}? It was already sent to the client.`
  if (sent && !(await openDialog({ title, note: CHANGES, okText: 'Edit invoice' }))) return
  showForm(invoice)
}

/**
 * `wholeInvoice` throws both when reading fails and when the invoice is gone. Here either becomes
 * a message and null.
 */
async function open(id: string): Promise<WholeInvoice | null> {
  try {
    return await wholeInvoice(id)
  } catch (error) {
    toast(`This invoice could not be opened: ${explain((error as Error).message)}`)
    return null
  }
}

/**
 * Null attachments count as none, and false draws nothing. Each button carries the file's path as
 * its `data-id`, which the `file` action takes.
 */
function files({ attachments }: WholeInvoice): Markup | false {
  const attached: Attachment[] = attachments ?? []
  return (
    attached.length > 0 &&
    html`<p class="acts no-print">${attached.map(
      ({ name, path }) =>
        html`<button type="button" class="btn quiet" data-do="file" data-id="${path}"><i data-ic=doc></i><span data-no-tr>${name}</span></button>`,
    )}</p>`
  )
}

/**
 * The names in `data-do` are keys of `actions`, filled below; renaming one means renaming the
 * other. A draft can be sent or marked sent, a paid invoice has a receipt, and any other can take
 * a payment.
 */
function actionBar(invoice: Invoice): Markup {
  const status = effStatus(invoice)
  const draft = status === 'draft'
  return html`<div class="acts no-print" data-id="${invoice.id}">
    <button type="button" class="cat-back" data-do="back">← Back to invoices</button>
    <button type="button" class="btn quiet" data-do="edit"><i data-ic=edit></i>Edit</button>
    ${
      draft
        ? html`<button type="button" class="btn" data-do="share"><i data-ic=mail></i>Send to customer</button>
          <button type="button" class="btn quiet" data-do="send"><i data-ic=send></i>Mark sent</button>`
        : html`<button type="button" class="btn quiet" data-do="share"><i data-ic=link></i>Share</button>`
    }
    ${!draft && status !== 'paid' && html`<button type="button" class="btn" data-do="pay"><i data-ic=money></i>Record payment</button>`}
    ${status === 'paid' && html`<button type="button" class="btn quiet" data-do="receipt"><i data-ic=doc></i>Receipt</button>`}
    <button type="button" class="btn danger end" data-do="delete"><i data-ic=trash></i>Delete</button>
  </div>`
}

// Adds to the existing object, because the table holds a reference to it; a new object would never
// reach the table.
Object.assign(actions, {
  back: panes.showList,
  file: (path) => openStored('documents', path),
  edit: editInvoice,
  async send(id) {
    const invoice = await open(id)
    // The list comes back only if `markSent` says it was done; otherwise the preview stays.
    if (invoice && (await markSent(invoice))) panes.showList()
  },
  // Only a draft can change its state by being shared, so only then is the preview drawn again
  // when the dialog closes. `once` removes the listener afterwards, or every further sharing would
  // add a drawing.
  async share(id) {
    const invoice = await open(id)
    if (!invoice) return
    shareInvoice(invoice)
    // Once it was sent from there it is no draft any more.
    if (invoice.status === 'draft') $('share-modal')?.addEventListener('close', () => showPreview(id), { once: true })
  },
  async receipt(id) {
    // `maybeSingle` gives null without an error when there is no row, which keeps "no receipt"
    // apart from a failed read.
    const { data, error } = await supa.from('sales_receipts').select('*').eq('source_invoice_id', id).maybeSingle()
    if (error) return toast('The receipt could not be opened. Check your connection, then try again.')
    if (!data) return toast('This invoice has no receipt.')
    openSheet(html`Receipt ${data.number}`, [
      { label: '🖨️ Print', run: () => run('_printSalesReceiptDoc', data) },
      { label: '🔗 Share link', run: () => openShare('receipt', data.id, data.number, data.customer_name) },
    ])
  },
  // `recordPayment` answers true for a try whose outcome is unknown, so the list is shown then,
  // too.
  pay: (id) => leaveAfter(recordPayment, id),
  delete: (id) => leaveAfter(deleteInvoice, id),
} satisfies typeof actions)

/** Shows the list again, with the invoice as it is now, once something was done to it. */
async function leaveAfter(act: (invoice: WholeInvoice) => Promise<boolean>, id: string): Promise<boolean> {
  const invoice = await open(id)
  // An invoice that couldn't be opened and a dialog that was closed both come out as false, and
  // the preview stays.
  const isDone = invoice !== null && (await act(invoice))
  if (isDone) panes.showList()
  return isDone
}
