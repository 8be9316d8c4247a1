import { effStatus } from '../../business/owed'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import type { Database } from '../../core/tables'
import { type View, view } from '../../core/view'
import { run } from '../../shell/areas'
import { latestList, type Received } from '../latest'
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
  procedure: 'list_received',
  columns: 8,
  methodAt: 5,
  row: paymentRow,
  text: ({ paid_on, issued_on, number, customer_name, amount, amount_paid, payment_method }) =>
    [fmtDate(paid_on || issued_on), number, customer_name, money(amount), money(amount_paid), payment_method].join(' '),
  called: 'payments',
  foundBy: 'a customer, invoice, or method',
})

const payments: View<Received<PaidInvoice>> = view<Received<PaidInvoice>>({
  id: 'view-payments',
  unread: 'Your payments could not be loaded.',
  read: list.read,
  draw(received) {
    $('pay-total')!.textContent = money(received.total)
    $('payments-empty')!.hidden = received.count > 0
    list.draw(received)
  },
  blank: () => $('payments-body')?.replaceChildren(),
  wire: list.wire,
  respond: {
    print: async () => run('_printPaymentsReportDoc', await list.all(), payments.business),
    edit: (id) => correctPayment(list.named(id)),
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
