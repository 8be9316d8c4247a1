/*
 * Turns a callback into a draft invoice through a form that asks for a line and an amount. A
 * callback that already carries an invoice_id skips the form and answers true at once. Otherwise
 * the answer comes from hasSent, whose save step runs the bill_callback procedure and then logs
 * and announces the draft.
 */
import { logAdmin } from '../../business/audit'
import { custIdFor } from '../../business/customers/customers'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { hasSent } from '../../core/has-sent'
import { money2 } from '../../core/money'
import { toast } from '../../core/toast'
import { tellOfDraft } from '../../shell/drafts'
import type { Callback } from './callback'

/** Makes the draft invoice for a callback that isn't covered. Answers whether there may be one now. */
export async function billCallback({
  id,
  employer,
  title,
  customer_id,
  customer_name,
  reported_on,
  invoice_id,
}: Callback): Promise<boolean> {
  if (invoice_id) {
    toast('This callback has already been invoiced.')
    return true
  }
  // Made once per call and outside save, so that a repeated save sends the same invoice id, which
  // tellOfDraft also gets.
  const p_invoice = uuid()
  return hasSent({
    title: '💵 Bill this callback',
    note: [title, customer_name].filter(Boolean).join(' · '),
    okText: 'Create draft invoice',
    fields: [
      { name: 'line', label: 'Line description', required: true, value: `Callback — ${title || 'service visit'}` },
      { name: 'amount', label: 'Amount', type: 'number', required: true, placeholder: '0.00' },
    ],
    validate: ({ amount }) => money2(amount) <= 0 && 'Enter an amount greater than zero.',
    async save({ line, amount }) {
      const { data, error } = await supa.rpc('bill_callback', {
        p_callback: id,
        p_invoice,
        p_line: line.trim(),
        p_amount: money2(amount),
        p_customer: (await custIdFor(employer, customer_name, customer_id, reported_on)) ?? undefined,
      })
      // An error leaves as text before the log entry, the notice and the reload, which therefore
      // follow only a successful call.
      if (error) return `Couldn't create the invoice: ${explain(error.message)}`
      logAdmin('bill_callback', 'callback', id, `${title || 'Callback'} → ${data}`, { amount: money2(amount) })
      tellOfDraft(`Draft invoice ${data} created ✓ — review & send it from Invoices.`, p_invoice)
      window.__reloadInvoices?.()
    },
  })
}
