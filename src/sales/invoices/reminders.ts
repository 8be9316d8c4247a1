/*
 * Emails payment reminders, for one invoice or for a batch of overdue ones in turn. Both ways end
 * in the same send, which finds the customer's link, mails it and, once that worked, stamps the
 * invoice as reminded. The single way asks for an address when the invoice has none, while the
 * batch leaves such invoices out and asks once for a go-ahead. A toast tells how it went.
 */
import { notifyEmail, type SendResult } from '../../business/messages'
import { effStatus, isOwed } from '../../business/owed'
import { businessName } from '../../business/people/names'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { html } from '../../core/html'
import { pictured } from '../../core/label'
import { offerBeside } from '../../core/lists/tools'
import { toast } from '../../core/toast'
import { webAddress } from '../../core/web-address'
import type { Invoice, WholeInvoice } from './invoice'
import { invoiceLink } from './link'
import { reminderMail } from './messages'
import { lineFor } from './naming'
import { wholeInvoice } from './reading'
import type { Sums } from './sums'

/** Reminds one customer, who is asked for when the invoice names no address. False when nobody was named. */
export async function remind(invoice: WholeInvoice): Promise<boolean> {
  // An address of nothing but spaces counts as none, so the dialog opens; cancelling it gives an
  // empty text, which ends here without a mail or a toast.
  const email = invoice.customer_email?.trim() || (await askEmail(invoice))
  if (!email) return false
  const { ok, error } = await sendInvReminder(invoice, email)
  toast(ok ? `Reminder emailed to ${email} ✓` : `Couldn't send: ${error || 'check your email setup in Settings.'}`)
  // True even when the mail failed: it says that an address was there, not that anything was sent.
  return true
}

async function askEmail(invoice: Invoice): Promise<string> {
  const values = await openDialog({
    title: 'Send payment reminder',
    note: `${lineFor(invoice)}\nWhich customer email should the reminder go to?`,
    fields: [{ name: 'email', label: 'Customer email', type: 'email', required: true }],
    okText: 'Send reminder',
  })
  return values?.email.trim() ?? ''
}

/** `business` spares a batch reading its name each time. */
async function sendInvReminder(invoice: WholeInvoice, email: string, business?: string): Promise<SendResult> {
  if (!email) return { ok: false, error: 'no email on file' }
  // A usable pay address goes first. A failure to make a link becomes null, so that one invoice
  // ends in a refusal instead of an exception that would stop the whole batch.
  const link = webAddress(invoice.pay_url) ?? (await invoiceLink(invoice).catch(() => null))
  if (!link)
    return { ok: false, error: "the customer's link could not be saved. Check your connection, then try again." }
  const sender = business ?? (await businessName(invoice.owner))
  const message = () => reminderMail(invoice, sender, link)
  const result = await notifyEmail(email, `Payment reminder — Invoice ${invoice.number ?? ''}`, message)
  if (result.ok) {
    const reminded_at = new Date().toISOString()
    // Written after a successful send, so a failed one keeps the earlier reminder time; an address
    // typed into the dialog is stored along with it.
    await supa.from('invoices').update({ reminded_at, customer_email: email }).eq('id', invoice.id)
  }
  return result
}

/** Offers to remind everybody who is late, beside the list's filter. */
export function showReminders({ overdue, reachable }: Pick<Sums, 'overdue' | 'reachable'>): void {
  // With 5 overdue and 3 reachable, the button says 3 and the note beside it says that 2 have no
  // email on file.
  const unreachable = overdue.count - reachable
  const verb = unreachable === 1 ? 'has' : 'have'
  offerBeside(
    'inv-remind-all',
    reachable > 0 &&
      html`<button type="button" class="mini" data-do="remindAll">${pictured(`📧 Remind all overdue (${reachable})`)}</button>
        ${unreachable > 0 && html`<small class="muted">${unreachable} overdue ${verb} no email on file</small>`}`,
  )
}

/** Writes to every customer with an overdue invoice, one after the other. False when nothing was done. */
export async function remindAllOverdue(overdue: Invoice[], button: HTMLElement): Promise<boolean> {
  const late = overdue.filter(isRemindable)
  if (!late.length) return false
  const customers = late.length === 1 ? 'customer' : 'customers'
  const title = `Email a payment reminder to ${late.length} overdue ${customers}?`
  if (!(await openDialog({ title, okText: 'Send reminders' }))) return false
  button.textContent = 'Sending…'
  await remindEach(late)
  return true
}

/** Whether a customer is late and can be written to. */
function isRemindable(invoice: Invoice): boolean {
  return effStatus(invoice) === 'overdue' && isOwed(invoice) && Boolean(invoice.customer_email?.trim())
}

async function remindEach(rows: Invoice[]): Promise<void> {
  let business: string | undefined
  let sent = 0
  let failed = 0
  for (const listed of rows) {
    // Whoever paid since the list was read isn't asked again.
    const invoice = await wholeInvoice(listed.id).catch(() => null)
    // An invoice that no longer qualifies counts as neither sent nor failed, but one that couldn't
    // be read is a failure: of 5 rows with 1 paid meanwhile and 1 unreadable, 3 can be sent and 1
    // is told as failed.
    if (invoice && !isRemindable(invoice)) continue
    // Taken from the first invoice that loads and used for the rest, so the rows must all belong
    // to one business.
    if (invoice) business ??= await businessName(invoice.owner)
    const result = invoice && (await sendInvReminder(invoice, invoice.customer_email!.trim(), business))
    if (result?.ok) sent++
    else failed++
  }
  toast(`✓ Sent ${sent} reminder${sent === 1 ? '' : 's'}${failed ? ` · ${failed} couldn't send` : ''}.`)
}
