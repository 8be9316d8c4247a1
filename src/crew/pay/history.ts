import { isSalary, payRef } from '../../business/pay'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { fmtDate, fmtPeriod, money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { crew } from '../context'
import { freshStanding, type Payment, type Standing, standingNow } from './reading'

/** What the list shows. */
let payments: Payment[] = []

export async function renderPayHistory(): Promise<void> {
  show(await standingNow())
}

function show(standing: Standing): void {
  const list = $('pay-list')
  if (!list) return
  // Attaching it again changes nothing.
  list.addEventListener('click', onClick)
  payments = standing.payments ?? []
  draw($('pay-summary'), summary(standing))
  draw(list, payments.length ? html`${payments.map(row)}` : nothing(standing.payments !== null))
}

function nothing(readable: boolean): Markup {
  const text = readable
    ? 'No payments recorded yet — your employer logs payments here as they pay you. Your live earnings are on the Time clock & My timesheet screens.'
    : 'Your payments could not be loaded. Check your connection, then open this page again.'
  return html`<tr data-nohit><td colspan="6">${text}</td></tr>`
}

function summary({ payments: all, paid, earned, owed }: Standing): Markup {
  const tile = (label: string, figure: string | number, good = false) =>
    html`<div class="tile"><span>${label}</span><b class="${good && 'settled'}">${figure}</b></div>`
  const confirmed = all?.filter(({ worker_confirmed_at }) => worker_confirmed_at).length ?? 0
  return html`<div class="cards">
      ${paid !== null && tile('Total paid', money(paid), true)}
      ${earned !== null && tile('Earned to date', money(earned))}
      ${owed !== null && tile('Still owed', money(Math.max(0, owed)))}
      ${all && tile('Payments', all.length)}
      ${all && tile('Confirmed received', `${confirmed} / ${all.length}`, confirmed > 0 && confirmed === all.length)}
    </div>
    ${owed !== null && html`<p class="muted">“Still owed” compares your ${isSalary(crew.profile) ? 'salary to date' : 'logged hours'} to payments recorded in this app — anything paid to you in cash or by transfer outside the app won’t show here.</p>`}`
}

function row(payment: Payment): Markup {
  const { id, amount, paid_on, method, period_start: start, period_end: end, note, voided } = payment
  const { return_requested_at: asked, return_confirmed_at: returned, return_reason: reason } = payment
  return html`<tr class="${voided && 'past'}">
    <td class="date"><div>${fmtDate(paid_on)}<small>${payRef(id)}</small></div></td>
    <td class="num"><div><b>${money(amount)}</b>${voided && html`<small>voided by the office</small>`}</div></td>
    <td>${method || '—'}</td>
    <td>${fmtPeriod(start, end)}</td>
    <td><div>${note || (asked && !returned ? '' : '—')}${asked && !returned && html`<small class="wish">Employer requested this back${reason && `: ${reason}`}</small>`}</div></td>
    <td><div class="acts">${receipt(payment)}${repayment(payment)}<button type="button" class="mini" data-stub="${id}">Pay stub</button></div></td>
  </tr>`
}

function receipt({ id, worker_confirmed_at: at, voided }: Payment): Markup | false {
  if (at) return pill('Confirmed', `You confirmed you received this on ${fmtDate(at)}`)
  return (
    !voided &&
    html`<button type="button" class="mini" data-received="${id}"><span class="pic">✓ </span>Confirm received</button>`
  )
}

function repayment({ id, return_requested_at, return_confirmed_at, return_reason }: Payment): Markup | false {
  if (!return_requested_at) return false
  if (return_confirmed_at) return pill('Returned', 'You confirmed you returned this')
  return html`<button type="button" class="mini" data-returned="${id}" title="${return_reason}">Confirm returned</button>`
}

function pill(label: string, hint: string): Markup {
  return html`<span class="pill paid" title="${hint}"><span class="pic">✓ </span>${label}</span>`
}

function onClick({ target }: Event): void {
  const button = (target as Element).closest('button')
  const { stub, received, returned } = button?.dataset ?? {}
  if (stub) void openStub(stub)
  if (received) {
    const question = {
      title: 'Confirm you received this payment?',
      note: 'Your employer will see it marked as confirmed.',
    }
    void confirm(button!, 'worker_confirm_payment', received, question)
  }
  if (returned) {
    const question = {
      title: 'Confirm you have RETURNED this payment to your employer?',
      note: "They'll see it marked as returned.",
    }
    void confirm(button!, 'worker_confirm_return', returned, question)
  }
}

async function confirm(
  button: HTMLButtonElement,
  procedure: 'worker_confirm_payment' | 'worker_confirm_return',
  id: string,
  question: { title: string; note: string },
): Promise<void> {
  if (!(await openDialog({ ...question, okText: 'Continue' }))) return
  const store = async () => {
    const { error } = await supa.rpc(procedure, { p_id: id })
    if (error) toast(`Couldn't confirm — reload the app once, then try again. (${error.message})`)
    else show(await freshStanding())
  }
  await busy(button, store, 'Confirming…')
}

async function openStub(id: string): Promise<void> {
  const payment = payments.find((one) => one.id === id)
  if (payment) await run('_printPayslip', payment, crew.profile.full_name || 'Worker', payment.employer)
}
