import { supa } from '../core/client'
import { fmtDate, fmtTime, money } from '../core/format'
import { html } from '../core/html'
import { money2 } from '../core/money'
import type { Database } from '../core/tables'
import { letterhead } from './letterhead'
import { printDocument } from './record'

type Tables = Database['public']['Tables']
export type Payment = Partial<Tables['invoice_payments']['Row']>
export type PaidInvoice = Partial<
  Pick<Tables['invoices']['Row'], 'owner' | 'number' | 'customer_name' | 'amount' | 'amount_paid'>
>

/** Prints what a customer gets for one payment of an invoice. */
export async function printPaymentReceipt(
  payment: Payment,
  invoice?: PaidInvoice | null,
  recorder?: string | null,
): Promise<void> {
  const { name, header } = await letterhead(invoice?.owner || payment.owner)
  const recordedBy = recorder || (await nameOf(payment.recorded_by))
  const received = fmtDate(payment.paid_on || payment.created_at)
  const balance = invoice ? money2((invoice.amount ?? 0) - (invoice.amount_paid ?? 0)) : 0
  const at = payment.created_at
  const facts = [
    ['Invoice', invoice?.number],
    ['Customer', invoice?.customer_name],
    ['Amount received', html`<span class="tot">${money(payment.amount)}</span>`],
    ['Method', payment.method || '—'],
    ['Date received', received],
    ['Note', payment.note],
    ['Invoice total', invoice && money(invoice.amount)],
    [
      'Balance after this payment',
      invoice && `${money(Math.max(0, balance))}${balance <= 0.005 ? ' (paid in full)' : ''}`,
    ],
    [
      'Recorded by',
      recordedBy &&
        html`<b>${recordedBy}</b>${at && html` <span class="muted">on ${fmtDate(at)}, ${fmtTime(at)}</span>`}`,
    ],
  ] as const
  printDocument(
    `${name} — Payment receipt`,
    html`<div class="hdr">
        <div>${header}<div class="muted">Payment receipt</div></div>
        <div class="muted r">Received ${received}<br>Printed ${fmtDate(new Date())}</div>
      </div>
      <table><tbody>${facts.map(([label, value]) => value && html`<tr><th>${label}</th><td>${value}</td></tr>`)}</tbody></table>
      <div class="sign"><div>Received by</div><div>${name}</div></div>`,
  )
}

export async function nameOf(person: string | null | undefined): Promise<string | null | undefined> {
  if (!person) return null
  const { data } = await supa.from('profiles').select('full_name, business').eq('id', person).maybeSingle()
  return data?.full_name || data?.business
}
