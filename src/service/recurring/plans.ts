/*
 * Draws the table of recurring services, one row for each plan it is given. It reads and writes
 * nothing in the database: the row carries the plan's id, and its buttons name the actions that
 * `list.ts` answers.
 */
import { leaverMark } from '../../business/people/leaver'
import { nameAmong, type Person } from '../../business/people/people'
import { todayAt } from '../../business/settings'
import { frequencyLabel, upcomingVisits } from '../../business/visits/dates'
import { fmtDate, money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import type { Plan } from '../visits/plans'

/** Days in which the next visit is looked for. */
const FAR_AHEAD = 90

export function drawPlans(plans: Plan[], people: Person[]): void {
  const none = html`<tr data-nohit><td colspan="6">No recurring services yet. Add one above.</td></tr>`
  draw($('svc-plans'), plans.length ? html`${plans.map((plan) => planRow(plan, people))}` : none)
}

function planRow(plan: Plan, people: Person[]): Markup {
  const { id, customer_name, address, title, worker, price, auto_invoice, bill_period } = plan
  // Takes the first visit found within 90 days, counted from today at the plan's employer. If
  // there is none, the whole small line is left out, and with it the words on automatic billing.
  const [next] = upcomingVisits(plan, FAR_AHEAD, todayAt(plan.employer))
  // 'per_visit' reads "each visit", other periods appear as stored, and an empty one reads
  // "monthly", the same period that `switchAutoInvoice` stores for such a plan.
  const period = bill_period === 'per_visit' ? 'each visit' : bill_period || 'monthly'
  const auto = auto_invoice && html` · auto-bills ${period}`
  return html`<tr data-id="${id}">
    <td class="ac-title" data-no-tr><b>${customer_name || '—'}</b>${address && html`<small>${address}</small>`}</td>
    <td data-no-tr>${title || '—'}</td>
    <td>${frequencyLabel(plan)}${next && html`<small>next: ${fmtDate(next)}${auto}</small>`}</td>
    <td><div><span data-no-tr>${nameAmong(people, worker, 'Worker') ?? '—'}</span>${leaverMark(people, worker)}</div></td>
    <td class="num">${price == null ? '—' : money(price)}</td>
    <td><div class="acts">
      ${auto_invoice && html`<span class="pill plain" title="Auto-invoiced ${period}"><i data-ic=refresh></i>auto</span>`}
      <button type="button" class="mini" data-do="auto">${auto_invoice ? 'Turn off' : 'Auto-invoice'}</button>
      <button type="button" class="mini danger" data-do="end">End</button>
    </div></td>
  </tr>`
}
