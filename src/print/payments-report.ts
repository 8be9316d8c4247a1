/*
 * Turns a list of invoices into a table with one row per entry and a sum of the amounts paid
 * beneath it. The caller chooses and orders the entries; nothing is filtered here, and only the
 * letterhead is read.
 */
import { fmtDate, money } from '../core/format'
import { html } from '../core/html'
import type { Database } from '../core/tables'
import { letterhead } from './letterhead'
import { printDocument } from './record'
import { factTable, recordHead, recordTable } from './record-parts'

type PaidInvoice = Partial<Database['public']['Tables']['invoices']['Row']>

/** Prints what came in for a business's invoices. */
export async function printPaymentsReport(payments: PaidInvoice[] = [], business?: string): Promise<void> {
  const { name, header } = await letterhead(business)
  // A missing or unreadable amount counts as 0, so 100, null and 50 add up to 150 instead of
  // spoiling the sum.
  const total = payments.reduce((sum, { amount_paid }) => sum + (Number(amount_paid) || 0), 0)
  const rows = payments.map(({ paid_on, issued_on, number, customer_name, amount, amount_paid, payment_method }) => [
    html`<span class="whole">${fmtDate(paid_on || issued_on)}</span>`,
    html`<b class="whole" data-no-tr>${number || '—'}</b>`,
    customer_name || '—',
    money(amount),
    html`<b>${money(amount_paid)}</b>`,
    html`${payment_method || '—'}`,
  ])
  // The headings stand in the same order as the cells of each row above; change both together.
  const heads = ['Paid on', 'Invoice', 'Customer', '#Invoice total', '#Amount paid', 'Method']
  const count = `${payments.length} payment${payments.length === 1 ? '' : 's'}`
  printDocument(
    `${name} — Payments received`,
    html`${recordHead(header, 'Payments received', count)}
      ${recordTable({ heads, rows, none: 'No payments recorded.' })}
      ${factTable([['Total received', html`<span class="tot">${money(total)}</span>`]])}`,
  )
}
