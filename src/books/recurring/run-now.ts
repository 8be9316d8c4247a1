import { customers } from '../../business/customers/customers'
import { notifyEmail } from '../../business/messages'
import { readSettingsOf } from '../../business/read-settings'
import { documentLink } from '../../business/share/link'
import { ownToken } from '../../business/share/share'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate, money, today10 } from '../../core/format'
import { html } from '../../core/html'
import { toast } from '../../core/toast'
import { moveOn, withCustomer, writeInvoice } from './billing'
import { chargedToday } from './charging'
import { chargeOf, type Template } from './template'

type Invoice = NonNullable<Awaited<ReturnType<typeof writeInvoice>>>

/** Bills the next period of a template today and mails the invoice. Answers true once there is something new to see. */
export async function runAndSend(listed: Template): Promise<boolean> {
  const title = `Create the invoice for “${listed.subject || 'recurring'}” now and email it to the customer? This bills them immediately and advances the next run date.`
  // The list may show what was charged this morning.
  await readSettingsOf(listed.owner, { anew: true })
  const [charged] = await chargedToday([listed])
  const note = [listed.customer_name, money(chargeOf(charged!).total)].filter(Boolean).join(' · ')
  if (!(await openDialog({ title, note, okText: 'Continue' }))) return false
  const today = today10()
  const period = listed.next_run ?? today
  try {
    const template = await withCustomer(listed)
    const invoice = await writeInvoice(template, period, today)
    await moveOn(template, period)
    toast(invoice ? `Invoice ${invoice.number} created${await mail(invoice, template)} ✓` : BILLED)
    window.__reloadInvoices?.()
  } catch (error) {
    toast(`Couldn't create the invoice: ${explain((error as Error).message)}`)
  }
  return true
}

const BILLED = 'This period has been billed by now, so nothing was created or emailed. Its invoice is under Invoices.'

/** Answers what became of the letter, as the end of a sentence. */
async function mail(invoice: Invoice, { customer_id, customer_name, subject }: Template): Promise<string> {
  const [customer] = await customers.byId([customer_id], ['email'])
  const to = customer?.email?.trim()
  if (!to) return ' (no email on file for this customer — send it from Invoices)'
  const { id, number, amount, due_on } = invoice
  const token = await ownToken('invoices', id).catch(() => null)
  if (!token) return " (created — but its link couldn't be made, so nothing was emailed; send it from Invoices)"
  const letter = () => html`<p>Hi ${customer_name || 'there'},</p>
<p>Please find your invoice <b>${number}</b>${subject && html` for <b>${subject}</b>`}.</p>
<p>Amount due: <b>${money(amount)}</b>${due_on && ` · Due ${fmtDate(due_on)}`}.</p>
<p><a href="${documentLink('invoice', token)}">View &amp; pay your invoice</a></p>
<p>Thank you for your business.</p>`
  const { ok } = await notifyEmail(to, subject ? `${subject} — ${number}` : `Invoice ${number}`, letter)
  if (!ok) return " (created — but the email didn't send; check Settings → email)"
  await supa.from('invoices').update({ sent_at: new Date().toISOString() }).eq('id', id)
  return ` and emailed to ${to}`
}
