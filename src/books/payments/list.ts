import { effStatus } from '../../business/owed'
import { supa } from '../../core/client'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import type { Database } from '../../core/tables'
import { type View, view } from '../../core/view'
import { run } from '../../shell/areas'
import { latestList } from '../latest'
import { correctPayment } from './correction'

/** An invoice for which money came in. */
export type PaidInvoice = Pick<
  Database['public']['Tables']['invoices']['Row'],
  | 'id'
  | 'number'
  | 'customer_name'
  | 'amount'
  | 'amount_paid'
  | 'issued_on'
  | 'due_on'
  | 'status'
  | 'payment_method'
  | 'paid_on'
>

declare module '../../core/namespace' {
  interface Namespace {
    initPaymentsReceived?: typeof initPaymentsReceived
  }
}

const list = latestList<PaidInvoice>({
  listId: 'payments-body',
  columns: 8,
  methodAt: 5,
  row: paymentRow,
  text: ({ paid_on, issued_on, number, customer_name, amount, amount_paid, payment_method }) =>
    [fmtDate(paid_on || issued_on), number, customer_name, money(amount), money(amount_paid), payment_method].join(' '),
  called: 'payments',
  foundBy: 'a customer, invoice, or method',
})

const payments: View<PaidInvoice[]> = view<PaidInvoice[]>({
  id: 'view-payments',
  unread: 'Your payments could not be loaded.',
  read: (owner) =>
    pageAll((from, to) =>
      supa
        .from('invoices')
        .select('id, number, customer_name, amount, amount_paid, issued_on, due_on, status, payment_method, paid_on')
        .eq('owner', owner)
        .gt('amount_paid', 0)
        .order('issued_on', { ascending: false, nullsFirst: false })
        .order('id')
        .range(from, to),
    ),
  draw(all) {
    $('pay-total')!.textContent = money(all.reduce((sum, { amount_paid }) => sum + amount_paid, 0))
    $('payments-empty')!.hidden = all.length > 0
    list.draw(all)
  },
  blank: () => $('payments-body')?.replaceChildren(),
  wire: list.wire,
  respond: {
    print: (_id, all) => run('_printPaymentsReportDoc', all, payments.business),
    edit: (id, all) => correctPayment(all.find((invoice) => invoice.id === id)!),
  },
})

const initPaymentsReceived = ({ id }: { id: string }) => payments.open(id)

function paymentRow(invoice: PaidInvoice, older = false): Markup {
  const { id, number, customer_name, amount, amount_paid, paid_on, issued_on, payment_method } = invoice
  const status = effStatus(invoice)
  return html`<tr data-id="${id}"${older && html` data-older`}>
    <td class="date">${fmtDate(paid_on || issued_on)}</td>
    <td class="id ac-third"><b>${number || '—'}</b></td>
    <td class="ac-lead" data-no-tr>${customer_name || '—'}</td>
    <td class="num ac-off">${money(amount)}</td>
    <td class="num ac-third"><b>${money(amount_paid)}</b></td>
    <td class="ac-off">${payment_method || '—'}</td>
    <td><span class="pill ${status}">${status}</span></td>
    <td class="ac-third"><div class="acts"><button type="button" class="mini" data-do="edit" title="Correct this payment"><i data-ic=edit></i>Edit</button></div></td>
  </tr>`
}

window.__reloadPayments = payments.load
publish({ initPaymentsReceived })
