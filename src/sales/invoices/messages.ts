/*
 * Writes what a customer is told about an invoice: the reminder as a mail in markup, and the text
 * message for sending or reminding as a plain string. Both take lateness from `effStatus` and
 * write the day as the invoice's owner has it set.
 */
import { dayOn } from '../../business/document-date'
import { balanceOf, effStatus } from '../../business/owed'
import { settingsOf } from '../../business/settings'
import { money, today10 } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { webAddress } from '../../core/web-address'
import type { WholeInvoice } from './invoice'

type Told = Pick<
  WholeInvoice,
  'owner' | 'number' | 'customer_name' | 'due_on' | 'status' | 'amount' | 'amount_paid' | 'pay_url'
>

/**
 * Without a due date this gives a dash, which the mail prints as it is.
 */
const dueDay = ({ owner, due_on }: Told) => dayOn(settingsOf(owner), due_on)

/** Businesses with a payment page of their own send their customers there, others to `link`, where customers see the invoice. */
export function reminderMail(invoice: Told, business: string, link = '', today = today10()): Markup {
  // Late begins on the day after: due on 1 March, an invoice is past due on 2 March and merely due
  // on the 1st.
  const late = effStatus(invoice, today) === 'overdue'
  const day = dueDay(invoice)
  const due = late ? `now past due (was due ${day})` : `due ${day}`
  const page = webAddress(invoice.pay_url)
  return html`<p>Hi${invoice.customer_name && ` ${invoice.customer_name}`},</p>
<p>This is a friendly reminder that invoice <b>${invoice.number}</b> for <b>${money(balanceOf(invoice))}</b> is ${due}.</p>
${page ? html`<p><a href="${page}">Pay this invoice</a></p>` : link && html`<p><a href="${link}">View &amp; pay your invoice</a></p>`}
<p>Please arrange payment at your earliest convenience. Thank you!</p>
${business && html`<p class="muted">— ${business}</p>`}`
}

export type TextMode = 'send' | 'remind'

export function textMessage(
  mode: TextMode,
  invoice: Told,
  { business, link, today = today10() }: { business: string; link: string; today?: string },
): string {
  const { amount, due_on } = invoice
  const number = invoice.number ?? ''
  const sender = business && `${business}: `
  // A first message names the whole amount, a reminder the balance: $1,200.00 against $1,000.00
  // once 200 is paid.
  if (mode === 'send') return `${sender}Here's your invoice ${number} for ${money(amount)}. View & pay: ${link}`
  // With no date the sentence ends at "due", so the dash never gets into a text message.
  const due = effStatus(invoice, today) === 'overdue' ? 'past due' : due_on ? `due ${dueDay(invoice)}` : 'due'
  return `${sender}Reminder — invoice ${number} for ${money(balanceOf(invoice))} is ${due}. View & pay: ${link}`
}
