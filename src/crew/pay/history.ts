/*
 * Shows a worker the payments on record with their sums, and takes the worker's word that one has
 * arrived or gone back. The view reads the standing, draws the tiles and the rows from it, and
 * hands the same standing to the buttons, which find their payment in it by id. A confirmation is
 * asked for in a dialog that stores it through a database procedure; a pay stub is handed over for
 * printing. The clock's side can have the view read again when hours change.
 */
import { deduction, isSalary, payRef } from '../../business/pay'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain, isConnectionLost } from '../../core/failure'
import { fmtDate, fmtPeriod, money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { crew, ownTerms } from '../context'
import { type Payment, readStanding, type Standing } from './reading'

/** What the employer has paid, and whether it arrived. */
const payments = view<Standing>({
  id: 'view-pay',
  unread: 'Your payments could not be loaded.',
  // Turns missing payments into a failure. Otherwise the list would say that nothing was paid when
  // it merely couldn't be read, and the code below relies on a list being there.
  async read() {
    const standing = await readStanding()
    if (!standing.payments) throw new Error('The payments could not be read.')
    return standing
  },
  draw(standing) {
    const payments = standing.payments!
    draw($('pay-summary'), summary(standing))
    draw($('pay-list'), payments.length ? html`${payments.map(row)}` : NONE)
  },
  // Empties both places, so no sums of an earlier reading are left standing.
  blank() {
    for (const place of ['pay-summary', 'pay-list']) $(place)!.replaceChildren()
  },
  respond: {
    // Falls back to "Worker" if the profile has no name.
    stub(id, standing) {
      const payment = named(id, standing)
      return run('_printPayslip', payment, crew.profile.full_name || 'Worker', payment.employer)
    },
    received: (id, standing) =>
      confirm('worker_confirm_payment', named(id, standing), {
        title: 'Confirm you received this payment?',
        note: 'Your employer will see it marked as confirmed.',
      }),
    returned: (id, standing) =>
      confirm('worker_confirm_return', named(id, standing), {
        title: 'Confirm you have RETURNED this payment to your employer?',
        note: "They'll see it marked as returned.",
      }),
  },
})

/** What was earned follows from hours that may come after somebody has opened it. */
export function renewPayments(): void {
  // A view that isn't open is left alone. The load isn't waited for, so the caller goes on at
  // once.
  if ($('view-pay')?.classList.contains('active')) void payments.load()
}

/**
 * The buttons belong to rows drawn from this very standing, so their payment is in it.
 */
const named = (id: string, { payments }: Standing) => payments!.find((payment) => payment.id === id)!

const NONE = html`<tr data-nohit><td colspan="6">No payments recorded yet — your employer logs payments here as they pay you. Your live earnings are on the Time clock &amp; My timesheet screens.</td></tr>`

/**
 * Null means unknown and leaves a tile out, while 0 is a figure and is shown. Deductions differ:
 * with 0 or none there is no tile.
 */
function summary({ payments: all, paid, deducted, earned, owed }: Standing): Markup {
  const tile = (label: string, figure: string | number, good = false) =>
    html`<div class="tile"><span>${label}</span><b class="${good && 'settled'}">${figure}</b></div>`
  // Counted over the same list as the total beside it, voided payments included.
  const confirmed = all?.filter(({ worker_confirmed_at }) => worker_confirmed_at).length ?? 0
  // The last tile looks settled once all payments are confirmed, as with 3 / 3; 0 / 0 doesn't
  // count as settled. A negative sum still owed is shown as 0.
  return html`<div class="cards">
      ${paid !== null && tile('Total paid', money(paid), true)}
      ${Boolean(deducted) && tile(...deduction(deducted))}
      ${earned !== null && tile('Earned to date', money(earned))}
      ${owed !== null && tile('Still owed', money(Math.max(0, owed)))}
      ${all && tile('Payments', all.length)}
      ${all && tile('Confirmed received', `${confirmed} / ${all.length}`, confirmed > 0 && confirmed === all.length)}
    </div>
    ${owed !== null && html`<p class="muted">“Still owed” compares your ${isSalary(ownTerms()) ? 'salary to date' : 'logged hours'} to payments recorded in this app — anything paid to you in cash or by transfer outside the app won’t show here.</p>`}`
}

function row(payment: Payment): Markup {
  const { id, amount, deducted, paid_on, method, period_start: start, period_end: end, note, voided } = payment
  // asked without returned means that the employer still waits for the money.
  const { return_requested_at: asked, return_confirmed_at: returned, return_reason: reason } = payment
  // The id on the row tells the buttons in it which payment they are about. In the column of notes
  // a dash stands for nothing at all; it is left out when the employer's request follows, since
  // that fills the cell.
  return html`<tr data-id="${id}" class="${voided && 'past'}">
    <td class="date"><div>${fmtDate(paid_on)}<small data-no-tr>${payRef(id)}</small></div></td>
    <td class="num"><div><b>${money(amount)}</b>${Boolean(deducted) && html`<small>${deduction(deducted).join(' ')}</small>`}${voided && html`<small>voided by the office</small>`}</div></td>
    <td>${method || '—'}</td>
    <td>${fmtPeriod(start, end)}</td>
    <td><div>${note || (asked && !returned ? '' : '—')}${asked && !returned && html`<small class="wish">Employer requested this back${reason && `: ${reason}`}</small>`}</div></td>
    <td><div class="acts">${receipt(payment)}${repayment(payment)}<button type="button" class="mini" data-do="stub">Pay stub</button></div></td>
  </tr>`
}

function receipt({ worker_confirmed_at: at, voided }: Payment): Markup | false {
  // Comes before the look at voided, so a receipt once confirmed stays visible on a voided
  // payment. A voided one without it offers nothing to confirm.
  if (at) return pill('Confirmed', `You confirmed you received this on ${fmtDate(at)}`)
  return (
    !voided &&
    html`<button type="button" class="mini" data-do="received"><span class="pic">✓ </span>Confirm received</button>`
  )
}

function repayment({ return_requested_at, return_confirmed_at, return_reason }: Payment): Markup | false {
  // Three states: not asked for shows nothing, asked for shows the button, confirmed shows the
  // pill.
  if (!return_requested_at) return false
  if (return_confirmed_at) return pill('Returned', 'You confirmed you returned this')
  return html`<button type="button" class="mini" data-do="returned" title="${return_reason}">Confirm returned</button>`
}

function pill(label: string, hint: string): Markup {
  return html`<span class="pill paid" title="${hint}"><span class="pic">✓ </span>${label}</span>`
}

/** Answers whether the person's word is stored. */
async function confirm(
  procedure: 'worker_confirm_payment' | 'worker_confirm_return',
  { id, amount, paid_on }: Payment,
  { title, note }: { title: string; note: string },
): Promise<boolean> {
  // Hands back a text if storing failed and nothing if it went well. A lost connection gets its
  // own explanation; after any other error the advice is to reload, with the database's message
  // added.
  const store = async () => {
    const { error } = await supa.rpc(procedure, { p_id: id })
    if (!error) return
    if (isConnectionLost(error.message)) return `Couldn't confirm: ${explain(error.message)}`
    return `Couldn't confirm — reload the app once, then try again. (${error.message})`
  }
  // Names amount, day and reference in the question, so that two payments of the same sum can be
  // told apart before one is confirmed.
  const payment = `${money(amount)} · ${fmtDate(paid_on)} · ${payRef(id)}`
  // Whatever the dialog answers is turned into a plain yes or no for the view.
  return Boolean(await openDialog({ title, note: `${payment}\n\n${note}`, okText: 'Continue', save: store }))
}
