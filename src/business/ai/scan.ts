/*
 * Takes a photo of a bill through the AI service to an expense or a draft invoice. `scanBill`
 * opens the file chooser, `read` sends the shrunken picture, and `review` shows the result with a
 * button for each outcome. The expense is only filled into the form and left to the person to
 * save, while the invoice is stored at once as a draft. `window.__aiScanBusy` lets one photo be
 * read at a time and is cleared before the person has decided anything.
 */
import { busy } from '../../core/busy'
import { chooseFile } from '../../core/choose-file'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { callFunction } from '../../core/functions'
import { html } from '../../core/html'
import { makeButton, pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { $, say, showView } from '../../core/page'
import { toast } from '../../core/toast'
import { type Bill, expenseFields, invoiceLines } from './bill'
import { aiPicture } from './picture'
import { reviewMarkup } from './review'

declare global {
  interface Window {
    __aiScanBusy?: boolean
  }
}

export function offerBillScan(view: HTMLElement | null): void {
  // The caller repeats this whenever the page changes, so a view that has its button is left
  // alone.
  if (!view || view.querySelector('[data-ai-scan]')) return
  const button = makeButton('📷 Scan a bill / receipt', 'mini ai-scan')
  button.dataset.aiScan = '1'
  const heading = view.querySelector('h1, h2')
  // Beside the heading, or beside the block that it forms with its note.
  if (heading) (heading.closest('.hello > div') ?? heading).after(button)
  else view.prepend(button)
}

/** Photographs a bill, has it read and offers what can be made of it. */
export function scanBill(): void {
  // No new photo is asked for while one is being read.
  if (window.__aiScanBusy) return
  const input = $<HTMLInputElement>('ai-scan-input') ?? pictureInput()
  // Without this, choosing the same file again would fire no change event.
  input.value = ''
  // The input is reused, so the handler is assigned and replaces the last one; added listeners
  // would pile up and read a photo several times.
  input.onchange = () => input.files?.[0] && read(input.files[0])
  input.click()
}

function pictureInput(): HTMLInputElement {
  const input = document.createElement('input')
  input.type = 'file'
  input.id = 'ai-scan-input'
  input.accept = 'image/*'
  // Asks phones for the camera that faces away from the person.
  input.setAttribute('capture', 'environment')
  input.hidden = true
  document.body.append(input)
  return input
}

async function read(photo: File): Promise<void> {
  if (window.__aiScanBusy) return
  window.__aiScanBusy = true
  const reading = showModal(html`<section class="dlg ai-scan-panel">
    <h2>${pictured('📷 Reading the invoice…')}</h2>
    <p class="note" role="status">Extracting vendor, line items and totals — a few seconds.</p>
  </section>`)
  try {
    const { dataUrl, mime } = await aiPicture(photo, 1600)
    const { answer, failure } = await callFunction('ai-assist', { task: 'extract_invoice', image: dataUrl, mime })
    // The waiting dialog goes before the next one opens. The same call in `finally` serves the
    // path where something threw, and does nothing to a dialog already closed.
    reading.close()
    // Both are needed: an `ok` without data is shown as unreadable.
    if (answer?.ok === true && answer.data) review(answer.data, photo, answer.notice)
    else showUnreadable(answer?.error || failure || 'Try a clearer, flatter photo.')
  } catch (error) {
    toast(`Scan failed: ${(error as Error).message}`)
  } finally {
    reading.close()
    window.__aiScanBusy = false
  }
}

function showUnreadable(reason: string): void {
  showModal(html`<section class="dlg ai-scan-panel">
    <h2>Couldn’t read it</h2>
    <p class="msg err" role="alert">${reason}</p>
    <footer><button type="button" class="btn" data-cancel>OK</button></footer>
  </section>`)
}

function review(bill: Bill, photo: File, notice?: string): void {
  const dialog = showModal(reviewMarkup(bill, notice))
  dialog.id = 'ai-scan-modal'
  dialog.querySelector('[data-make="expense"]')!.addEventListener('click', () => {
    dialog.close()
    fillExpense(bill, photo)
  })
  // Made once for each review and not for each click, so another try after a failure sends the
  // same id.
  const id = uuid()
  const button = dialog.querySelector<HTMLElement>('[data-make="invoice"]')!
  button.addEventListener('click', () => busy(button, () => makeInvoice(bill, id, dialog)))
}

/** Fills the expense form from the bill and its photo. The person checks it and saves. */
function fillExpense(bill: Bill, photo: File): void {
  // The view and its form have to be visible first, as a hidden field can neither be scrolled to
  // nor take the focus.
  showView('view-expenses')
  window.__expenseReveal?.()
  const vendor = $('c-exp-vendor')
  if (!vendor) {
    toast("Expenses can't be entered here yet, so nothing was filled in.")
    return
  }
  // What the form was busy with is another expense.
  vendor.closest('form')?.reset()
  // Only values that the bill has are listed; the other fields stay as the reset left them.
  for (const [id, value] of Object.entries(expenseFields(bill))) {
    const field = $<HTMLInputElement>(id)
    if (!field) continue
    field.value = value
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  // The phone may have no copy of it.
  const receipt = $<HTMLInputElement>('c-exp-file')
  if (receipt) chooseFile(receipt, photo)
  const categories = $<HTMLSelectElement>('c-exp-cat')
  // Finds for instance "Job materials", whatever the case of its letters. Without such an option
  // the category stays as it is.
  const material = [...(categories?.options ?? [])].find((option) => /material/i.test(option.value))
  if (categories && material) categories.value = material.value
  vendor.scrollIntoView({ behavior: 'smooth', block: 'center' })
  vendor.focus({ preventScroll: true })
  toast('Expense pre-filled from the photo — review the amount & category, then tap Add expense.')
}

/** Saves the bill's lines as a draft invoice without a customer. */
async function makeInvoice(bill: Bill, id: string, dialog: HTMLDialogElement): Promise<void> {
  const message = dialog.querySelector('[role="status"]')
  const owner = window.__shareOwner || window.__auditActor
  // This and an empty list of lines end before any request, with the reason shown in the dialog
  // that stays open.
  if (!owner) return say(message, "Couldn't determine your account.", 'err')
  const lines = invoiceLines(bill)
  if (lines.length === 0) return say(message, 'No line items to invoice.', 'err')
  say(message, 'Creating draft invoice…')
  const { data, error } = await supa.rpc('make_invoice', {
    p_invoice: {
      id,
      owner,
      issued_on: bill.date || today10(),
      subject: `From scanned invoice${bill.invoice_no ? ` #${bill.invoice_no}` : ''}`,
      line_items: lines,
    },
  })
  // The dialog stays open here too, so the person can press the button again.
  if (error) return say(message, `Couldn't create invoice: ${explain(error.message)}`, 'err')
  dialog.close()
  showView('view-invoices')
  // The list may have been loaded before this invoice existed, so it is asked to load again.
  window.__reloadInvoices?.()
  toast(`Draft invoice ${data.number} created from the photo — open it in Invoices to set the customer & send.`)
}
