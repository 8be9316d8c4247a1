/*
 * Draws the payroll page from one ledger: warehouse decisions, a table of balances with a summary
 * line and the total owed, the payments, and the pay rules. `teamView` is handed how to read the
 * ledger and how to draw from it, and the `data-do` names on the buttons match the keys of
 * `respond`. One sorted list of balances feeds the table, the owing figure and the summary, so
 * these three agree with each other. The CSV export works its balances out again from the ledger
 * it is given.
 */
import { CLIENT_IDS, PP_LABEL } from '../../business/constants'
import { fmtHrs } from '../../business/hours'
import { cadenceOf, deduction, hasOvertime, isSalary, perPeriodPay, totalHours } from '../../business/pay'
import { type SettingsRow, settingsOf } from '../../business/settings'
import { money, today10, writeFor } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { downloadCSV, plainCsvText } from '../../core/lists/csv'
import { heldTable } from '../../core/lists/held'
import { money2 } from '../../core/money'
import { $ } from '../../core/page'
import { element, manager, showFigure, teamView, timePart } from '../manager'
import { readLedger } from '../reading'
import type { Ledger } from '../team'
import { economicsOf, unapproved } from './economics'
import { type Balance, balances, payrollRows } from './figures'
import { drawHistory, exportPayments } from './history'
import { _mergeWorkers } from './merge'
import { openPayActions, openPaymentActions } from './payment-actions'
import { mayPay } from './rights'
import { drawSettings, wireSettings } from './settings'
import { wireTabs } from './tabs'
import { decisions, drawWarehouse } from './warehouse'

const UNLINKED =
  "This worker has payments but no login email on file, so their app can't match them and shows $0 paid. Use Actions → Connect worker's login."

/**
 * A balance as the table needs it: `id` is the worker's own id, and `hours` is the sum of
 * `paidHours`, a plain number that the Hours column can be sorted by.
 */
interface Line extends Balance {
  id: string
  hours: number
}

/** What is owed to whom. */
const owed = heldTable<Line>({
  // A function, so the element is looked up when the table asks for it and not while this module
  // is loading.
  body: () => element('payroll'),
  called: 'workers',
  exported: false,
  columns: [
    { head: 'Worker', cell: workerCell, sort: 'name' },
    { head: 'Hours', cell: hoursCell, as: 'num', sort: 'hours' },
    { head: 'Gross (est.)', text: ({ earned }) => money(earned), as: 'num', sort: 'earned' },
    { head: 'Paid', cell: paidCell, as: 'num', sort: 'paid' },
    { head: 'Owing', cell: owingCell, as: 'num', sort: 'owing' },
    { head: '', cell: actionsCell },
  ],
  search: 'Search crew…',
  empty: nobody,
})

/** The operator's form stands above the list, the business's in a view of its own. */
function nobody(): Markup {
  const way = 'Invite one above'
  return html`No workers yet. ${manager.ids === CLIENT_IDS ? html`<a href="#view-team-workers">${way}</a>` : way}.`
}

/** What each person has earned and been paid since the business began and what is still owed, what was paid, and by which rules. */
teamView<Ledger>({
  list: 'payroll',
  figures: ['payrollOwing'],
  // Puts the row it is handed where the payments stand and empties the warehouse place, so no
  // decision buttons of an earlier drawing are left there.
  blank(row) {
    draw(element('payHist'), row)
    $('wh-pay-exc')?.replaceChildren()
  },
  read: (team) => readLedger(manager.business, team),
  draw(ledger) {
    drawWarehouse(ledger)
    drawBalances(ledger)
    drawHistory(ledger)
    // Takes nothing from the ledger: the rules come from the settings of the current business.
    drawSettings()
  },
  wire,
  respond: {
    ...decisions,
    person: openPayActions,
    payment: openPaymentActions,
    // This and the next two act on the ledger as a whole, so the id they are handed goes unused.
    merge: (_id, ledger) => _mergeWorkers(ledger),
    export: (_id, ledger) => exportPayroll(ledger),
    history: (_id, { pays }) => exportPayments(pays),
  },
})

function wire(): void {
  wireTabs()
  wireSettings()
  // The button for the payments' CSV gets its action name here, which leads it to `history` in
  // `respond`.
  const history = element('payCsv')
  if (history) history.dataset.do = 'history'
  // Mounted before the tools are placed, because without a `payroll-tools` element they go into
  // the table's search bar, which is looked up by the id of the table's element.
  owed.mount()
  // Above all that comes with the figures: nobody's tap may land on what has just moved under it.
  const tools =
    $('payroll-tools') ?? $(`${element('payroll')!.id}-searchbar`)?.appendChild(document.createElement('div'))
  tools?.classList.add('acts')
  // Everybody who sees the page gets the export; merging workers is offered only to those who may
  // pay.
  draw(
    tools,
    html`<button type="button" class="mini" data-do="export">${pictured('⬇ Export payroll (CSV)')}</button>
      ${
        mayPay() &&
        html`<button type="button" class="mini" data-do="merge" title="Move all records (payments, hours, tasks) from a duplicate worker onto the one you keep, then retire the duplicate">${pictured('🔀 Merge duplicate worker')}</button>`
      }`,
  )
}

/**
 * Puts the largest debt first and equal debts in order of name: owing 200 (Bo), 500 (Cy) and 200
 * (Al) comes out as Cy, Al, Bo.
 */
function drawBalances(ledger: Ledger): void {
  const rules = settingsOf(manager.business)
  const list = balances(ledger, rules).sort(
    (one, other) => other.owing - one.owing || one.name.localeCompare(other.name),
  )
  owed.show(list.map((balance) => ({ ...balance, id: balance.person.id, hours: totalHours(balance.paidHours) })))
  // Rounded after adding up, since sums of fractions drift: 0.1 + 0.2 is 0.30000000000000004.
  // Nothing is clamped here, so a negative `owing` would lower the total; an empty list gives 0.
  showFigure('payrollOwing', money(money2(list.reduce((sum, { owing }) => sum + owing, 0))))
  drawEconomics(list, ledger, rules)
}

function drawEconomics(list: Balance[], { allTes }: Ledger, rules: Partial<SettingsRow>): void {
  // The markup may be null, which is what the settings store for anything not above 0, and is
  // passed on as it is.
  const { cost, revenue, margin } = economicsOf(list, rules.default_labor_markup)
  const offSite = list.reduce((sum, balance) => sum + balance.offSite, 0)
  const waiting = unapproved(allTes, rules)
  // The ending of a plural: none for 1, an "s" for any other count.
  const many = (count: number) => (count === 1 ? '' : 's')
  const about = `These figures include ${waiting.count} clocked-out shift(s) that haven't been approved yet (~${fmtHrs(waiting.hours)} h). Approve them in ${timePart()} to finalize the numbers.`
  draw(
    $(`${element('payroll')?.id}-econ`),
    html`<small title="Based on all hours ever logged — matches the lifetime earned/owing in the table below, not the Time-view date filter.">All-time</small>
      <span>Labor cost: <b>${money(cost)}</b></span> <span>Labor revenue: <b>${money(revenue)}</b></span>
      <span>Gross margin: <span class="pill ${margin < 0 ? 'overdue' : 'paid'}">${margin}%</span></span>
      ${offSite > 0 && html`<span class="pill overdue">${offSite} off-site clock-in${many(offSite)}</span>`}
      ${waiting.count > 0 && html`<span class="pill unpaid" title="${about}">${waiting.count} unapproved shift${many(waiting.count)} included</span>`}`,
  )
}

function workerCell({ person, terms, name, paid, offSite }: Line): Markup {
  // A salary shows its amount per period. An hourly rate shows only above 0, and a missing one
  // fails that test too, since `Number` makes 0 of null and NaN of undefined.
  const pay = isSalary(terms)
    ? html`<small><span class="pic">💼 </span>Salary · ${money(perPeriodPay(terms))}/${PP_LABEL[cadenceOf(terms)]}</small>`
    : Number(terms.pay_rate) > 0 && html`<small>${money(terms.pay_rate)}/hr</small>`
  // Each badge has a condition of its own, so several can stand side by side. The one about the
  // login needs a payment as well as an email that is missing or only spaces: somebody who was
  // never paid has nothing to match yet.
  return html`<div><b data-no-tr>${name}</b>${!person.active && html` <span class="pill unpaid" title="Inactive worker who is still owed money">inactive · owed</span>`}
    ${offSite > 0 && html` <span class="pill overdue" title="${offSite} clock-in(s) recorded outside the jobsite geofence — review in ${timePart()} before paying.">${offSite} off-site</span>`}
    ${paid > 0 && !person.email?.trim() && html` <span class="pill unpaid" title="${UNLINKED}">login not linked</span>`}${pay}</div>`
}

function hoursCell({ terms, hours, paidHours }: Line): Markup {
  const { regular, overtime, double } = paidHours
  const split = `${fmtHrs(regular)} reg · ${fmtHrs(overtime)} OT · ${fmtHrs(double)} 2×`
  // The split appears when the overtime rule is on, and also when it is off but these hours
  // contain overtime all the same. For a salary the hours are labelled as attendance instead.
  const isSplit = settingsOf(manager.business).ot_enabled || hasOvertime(paidHours)
  return html`<div>${fmtHrs(hours)}${isSalary(terms) ? html`<small>attendance</small>` : isSplit && html`<small>${split}</small>`}</div>`
}

function paidCell({ paid, deducted }: Line): Markup {
  // `Boolean` matters here: `0 && …` would hand the template the number 0 instead of false.
  return html`<div>${money(paid)}${Boolean(deducted) && html`<small>${deduction(deducted).join(' ')}</small>`}</div>`
}

function owingCell({ owing }: Line): Markup {
  // Exactly 0 counts as settled, and so does anything below it.
  return html`<b class="${owing > 0 ? 'owed' : 'settled'}">${money(owing)}</b>`
}

function actionsCell(): Markup {
  return html`<div class="acts"><button type="button" class="mini" data-do="person" title="Pay stub &amp; actions">Actions ▾</button></div>`
}

/**
 * The rows are built inside the callback of `writeFor`, not ahead of it, so that what it sets for
 * 'en' holds while amounts are being written. They keep the order in which `balances` returns
 * them, not the table's order by debt.
 */
function exportPayroll(ledger: Ledger): void {
  downloadCSV(
    `payroll-${today10()}.csv`,
    writeFor('en', () => payrollRows(balances(ledger, settingsOf(manager.business)))),
    plainCsvText,
  )
}
