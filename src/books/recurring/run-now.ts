import { custIdFor } from '../../business/customers/customers'
import { notifyEmail } from '../../business/messages'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate, money, today10 } from '../../core/format'
import { html } from '../../core/html'
import { toast } from '../../core/toast'
import { moveOn, writeInvoice } from './billing'
import { periodAfter, type Template } from './template'

type Invoice = NonNullable<Awaited<ReturnType<typeof writeInvoice>>>

/** Bills the next period of a template today and mails the invoice. Answers true once there is something new to see. */
export async function runAndSend(template: Template): Promise<boolean> {
  const title = `Create the invoice for “${template.subject || 'recurring'}” now and email it to the customer? This bills them immediately and advances the next run date.`
  if (!(await openDialog({ title, okText: 'Continue' }))) return false
  const today = today10()
  const period = template.next_run ?? today
  try {
    const { email, ...recipient } = await recipientOf(template)
    const invoice = await writeInvoice(template, period, today, recipient)
    await moveOn(template, periodAfter(period, template.frequency))
    toast(invoice ? `Invoice ${invoice.number} created${await mail(invoice, template, email)} ✓` : BILLED)
    window.__reloadInvoices?.()
  } catch (error) {
    toast(`Couldn't create the invoice: ${explain((error as Error).message)}`)
  }
  return true
}

const BILLED = 'This period has been billed by now, so nothing was created or emailed. Its invoice is under Invoices.'

/** How the customer's record says to reach them today. It throws when nobody could look. */
async function recipientOf({ owner, customer_name }: Template) {
  const customer_id = await custIdFor(owner, customer_name)
  if (!customer_id) return { customer_id }
  const record = supa.from('customers').select('address, phone, email').eq('id', customer_id)
  const { data, error } = await record.maybeSingle()
  if (error) throw new Error(error.message)
  return {
    customer_id,
    customer_address: data?.address || null,
    customer_phone: data?.phone || null,
    email: data?.email?.trim(),
  }
}

/** Answers what became of the letter, as the end of a sentence. */
async function mail(invoice: Invoice, { subject, customer_name }: Template, to?: string): Promise<string> {
  if (!to) return ' (no email on file for this customer — send it from Invoices)'
  const { number, amount, due_on } = invoice
  const letter = html`<p>Hi ${customer_name || 'there'},</p>
<p>Please find your invoice <b>${number}</b>${subject && html` for <b>${subject}</b>`}.</p>
<p>Amount due: <b>${money(amount)}</b> · Due ${fmtDate(due_on)}.</p>
<p>Thank you for your business.</p>`
  const { ok } = await notifyEmail(to, subject ? `${subject} — ${number}` : `Invoice ${number}`, letter)
  return ok ? ` and emailed to ${to}` : " (created — but the email didn't send; check Settings → email)"
}
