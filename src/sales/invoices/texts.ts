import { logAudit } from '../../business/audit'
import { customers } from '../../business/customers/customers'
import { notifySms } from '../../business/messages'
import { businessName } from '../../business/people/names'
import { appSettings } from '../../business/platform-settings'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { toast } from '../../core/toast'
import type { WholeInvoice } from './invoice'
import { invoiceLink } from './link'
import { type TextMode, textMessage } from './messages'
import { wholeInvoice } from './reading'

/** Texts the customer a link to the invoice, or reminds them of it, at a number that the office confirms. */
export async function textInvoice(invoice: WholeInvoice, mode: TextMode): Promise<void> {
  if (invoice.status === 'draft') return toast('Mark the invoice as sent first — then you can text it.')
  if (!(await smsOn())) {
    return toast(
      "📱 Text messaging isn't switched on yet.\n\nIt turns on once carrier (Twilio) setup is finished. For now, email the invoice or copy the share link.",
    )
  }
  const known = await customerPhone(invoice)
  const phone = await askPhone(invoice, mode, known)
  if (!phone) return
  const { ok, error, skipped } = await notifySms(phone, await message(invoice, mode))
  if (!ok) {
    const reason = error || skipped || 'unknown error'
    return toast(
      `Couldn't send the text: ${reason}\n\nIf carrier setup isn't finished yet, this starts working once it is.`,
    )
  }
  const now = new Date().toISOString()
  const [stamp, action] = mode === 'remind' ? [{ reminded_at: now }, 'sms_reminder'] : [{ sent_at: now }, 'sms_sent']
  await Promise.all([
    supa.from('invoices').update(stamp).eq('id', invoice.id),
    phone !== known && invoice.customer_id && supa.from('customers').update({ phone }).eq('id', invoice.customer_id),
    logAudit('invoice', action, invoice.id, `Texted ${invoice.number ?? ''} to ${phone}`),
  ])
  toast(`✓ Text sent to ${phone}.`)
}

/**
 * Texts a new invoice to a customer who agreed to receive texts, which counts as sending it; when the text doesn't
 * go out, the invoice is a draft again. True when there is something new to show.
 */
export async function autoTextNewInvoice(id: string): Promise<boolean> {
  try {
    if (!(await smsOn())) return false
    const invoice = await wholeInvoice(id)
    const phone = await consentingPhone(invoice)
    if (!phone) return false
    const body = await message(invoice, 'send').catch((error) => toast(error.message))
    if (!body) return false
    const sent = invoice.status === 'draft' && (await changeStatus(id, 'draft', 'unpaid'))
    if (sent === undefined) return false
    const { ok } = await notifySms(phone, body)
    if (!ok) {
      if (sent) await changeStatus(id, sent, 'draft')
      return false
    }
    await supa.from('invoices').update({ sent_at: new Date().toISOString() }).eq('id', id)
    const { number, customer_name } = invoice
    logAudit('invoice', 'sms_sent', id, `Auto-texted ${number ?? ''} to ${phone} (phone on file)`)
    toast(
      `📱 ${number || 'This invoice'} was texted automatically to ${phone} — ${customer_name || 'the customer'} has a phone number on file and opted in to texts.`,
    )
    return true
  } catch {
    // The save that started this stands, whatever became of the text.
    return false
  }
}

async function smsOn(): Promise<boolean> {
  return (await appSettings()).sms_enabled === true
}

async function askPhone(invoice: WholeInvoice, mode: TextMode, known: string): Promise<string> {
  const pay = invoice.status === 'paid' ? '' : ' & pay'
  const values = await openDialog({
    title: mode === 'remind' ? '📱 Text a payment reminder' : '📱 Text this invoice',
    note: `We'll text your customer a secure link to view${pay} invoice ${invoice.number ?? ''}. Only text customers who've agreed to receive texts from you.`,
    fields: [
      {
        name: 'phone',
        label: 'Customer mobile number',
        type: 'tel',
        value: known,
        placeholder: '+1 604 555 0199',
        required: true,
      },
    ],
    okText: 'Send text',
  })
  return values?.phone.trim() ?? ''
}

/** The customer's record knows a number that was corrected since the invoice was written. */
async function customerPhone({ customer_phone, customer_id }: WholeInvoice): Promise<string> {
  const [customer] = await customers.byId([customer_id], ['phone', 'mobile']).catch(() => [])
  return customer?.phone?.trim() || customer?.mobile?.trim() || customer_phone?.trim() || ''
}

async function consentingPhone({ customer_id }: WholeInvoice): Promise<string> {
  if (!customer_id) return ''
  const { data } = await supa.from('customers').select('phone, sms_consent').eq('id', customer_id).maybeSingle()
  return data?.sms_consent === true ? (data.phone?.trim() ?? '') : ''
}

async function message(invoice: WholeInvoice, mode: TextMode) {
  const [link, business] = await Promise.all([invoiceLink(invoice), businessName(invoice.owner)])
  return () => textMessage(mode, invoice, { business, link })
}

/** Leaves the invoice alone when it has moved on meanwhile. Answers its new status: one that asks for nothing is paid once it is sent. */
async function changeStatus(id: string, from: string, to: string): Promise<string | undefined> {
  const change = supa.from('invoices').update({ status: to }).eq('id', id).eq('status', from)
  return (await change.select('status')).data?.[0]?.status
}
