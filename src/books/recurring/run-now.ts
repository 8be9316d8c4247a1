import { customers } from '../../business/customers/customers'
import { notifyEmail } from '../../business/messages'
import { readSettingsOf } from '../../business/read-settings'
import { documentLink } from '../../business/share/link'
import { ownToken } from '../../business/share/share'
import { isSame } from '../../core/changes'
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

/** Bills the next period of a template today, as the list shows it, and mails the invoice. Answers true once there is something new to see. */
export async function runAndSend(read: () => Promise<Template>, shown: string | null): Promise<boolean> {
  try {
    let stored = await read()
    let question = await questionFor(stored)
    // Somebody may change it while the question stands there: only what was agreed to is billed.
    for (let agreed: object | undefined; !isSame(question, agreed); question = await questionFor(stored)) {
      if (!(await openDialog({ ...question, okText: 'Continue' }))) return false
      agreed = question
      stored = await read()
    }
    const today = today10()
    const period = shown ?? today
    const template = await withCustomer(stored)
    // Another date may mean that a colleague has billed this period, also where they have deleted its invoice since.
    const invoice = stored.next_run === shown && (await writeInvoice(template, period, today))
    await moveOn({ ...template, next_run: shown }, period)
    toast(invoice ? `Invoice ${invoice.number} created${await mail(invoice, template)} ✓` : BILLED)
    window.__reloadInvoices?.()
  } catch (error) {
    toast(`Couldn't create the invoice: ${explain((error as Error).message)}`)
  }
  return true
}

/** What its customer would be charged by now. */
async function questionFor(template: Template) {
  const { owner, subject, customer_name } = template
  await readSettingsOf(owner, { anew: true })
  const [charged] = await chargedToday([template])
  return {
    title: `Create the invoice for “${subject || 'recurring'}” now and email it to the customer? This bills them immediately and advances the next run date.`,
    note: [customer_name, money(chargeOf(charged!).total)].filter(Boolean).join(' · '),
  }
}

const BILLED =
  'This period has been billed by now, or has another date, so nothing was created or emailed. Look at its next run, and under Invoices.'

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
