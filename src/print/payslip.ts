import { fmtDate, fmtPeriod, money } from '../core/format'
import { html, type Markup } from '../core/html'
import type { Database } from '../core/tables'
import { letterhead } from './letterhead'
import { nameOf } from './payment-receipt'
import { payRef, printDocument } from './record'

type WorkerPayment = Partial<Database['public']['Tables']['worker_payments']['Row']>

/** Prints what a crew member gets for one payment. */
export async function printPayslip(payment: WorkerPayment, worker: string, business: string): Promise<void> {
  const { name, body } = await payslip(payment, worker, business)
  printDocument(`${name} — Pay stub`, body)
}

/** The same to be shown in the app or mailed. */
export async function payslipDoc(payment: WorkerPayment, worker: string, business: string): Promise<string> {
  return (await payslip(payment, worker, business)).body.text
}

async function payslip(
  payment: WorkerPayment,
  worker: string,
  business: string,
): Promise<{ name: string; body: Markup }> {
  const [{ name, header }, recordedBy] = await Promise.all([letterhead(business), nameOf(payment.recorded_by)])
  const { id, amount, method, paid_on, period_start: start, period_end: end, note } = payment
  const paid = fmtDate(paid_on)
  const facts = [
    ['Reference', html`<code>${payRef(id)}</code>`],
    ['Paid to', worker],
    ['Amount', html`<span class="tot">${money(amount)}</span>`],
    ['Method', method || '—'],
    ['Pay period', fmtPeriod(start, end)],
    ['Date paid', paid],
    ['Recorded by', recordedBy],
    ['Note', note],
  ] as const
  const body = html`<div class="hdr">
      <div>${header}<div class="muted">Pay stub · ${payRef(id)}</div></div>
      <div class="muted r">Paid ${paid}<br>Printed ${fmtDate(new Date())}</div>
    </div>
    <table><tbody>${facts.map(([label, value]) => value && html`<tr><th>${label}</th><td>${value}</td></tr>`)}</tbody></table>
    <div class="sign"><div>Received by</div><div>${name}</div></div>`
  return { name, body }
}
