import { PP_LABEL } from '../../business/constants'
import { fmtHrs } from '../../business/hours'
import { cadenceOf, isSalary, type PayRules, perPeriodPay, totalHours } from '../../business/pay'
import { type SettingsRow, settingsOf } from '../../business/settings'
import { money, today10 } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { downloadCSV, plainCsvText } from '../../core/lists/csv'
import { mountListSearch } from '../../core/lists/search'
import { money2 } from '../../core/money'
import { $ } from '../../core/page'
import { element, manager, showFigure, teamView } from '../manager'
import { readPaidTime } from '../reading'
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

/** What each person has earned and been paid since the business began and what is still owed, what was paid, and by which rules. */
teamView<Ledger>({
  list: 'payroll',
  figures: ['payrollOwing'],
  blank: (row) => draw(element('payHist'), row),
  read: async (team) => ({ ...team, allTes: await readPaidTime(manager.business) }),
  draw(ledger) {
    drawWarehouse(ledger)
    drawBalances(ledger)
    drawHistory(ledger)
    drawSettings()
  },
  wire,
  respond: {
    ...decisions,
    person: openPayActions,
    payment: openPaymentActions,
    merge: (_id, ledger) => _mergeWorkers(ledger),
    export: (_id, ledger) => exportPayroll(ledger),
    history: (_id, { pays }) => exportPayments(pays),
  },
})

function wire(): void {
  wireTabs()
  wireSettings()
  const list = element('payroll')!
  const history = element('payCsv')
  if (history) history.dataset.do = 'history'
  mountListSearch({ listId: list.id, placeholder: 'Search crew…' })
  const tools = document.createElement('div')
  tools.className = 'acts end'
  draw(
    tools,
    html`<button type="button" class="mini" data-do="export">${pictured('⬇ Export payroll (CSV)')}</button>
      ${
        mayPay() &&
        html`<button type="button" class="mini" data-do="merge" title="Move all records (payments, hours, tasks) from a duplicate worker onto the one you keep, then retire the duplicate">${pictured('🔀 Merge duplicate worker')}</button>`
      }`,
  )
  $(`${list.id}-searchbar`)?.append(tools)
}

function drawBalances(ledger: Ledger): void {
  const rules = settingsOf(manager.business)
  const list = balances(ledger, rules).sort(
    (one, other) => other.owing - one.owing || one.name.localeCompare(other.name),
  )
  const empty = html`<tr data-nohit><td colspan="6">No workers yet. Invite one above.</td></tr>`
  draw(element('payroll'), list.length ? html`${list.map((balance) => row(balance, rules))}` : empty)
  showFigure('payrollOwing', money(money2(list.reduce((sum, { owing }) => sum + owing, 0))))
  drawEconomics(list, ledger, rules)
}

function drawEconomics(list: Balance[], { allTes }: Ledger, rules: Partial<SettingsRow>): void {
  const { cost, revenue, margin } = economicsOf(list, rules.default_labor_markup)
  const offSite = list.reduce((sum, balance) => sum + balance.offSite, 0)
  const waiting = unapproved(allTes, rules)
  const many = (count: number) => (count === 1 ? '' : 's')
  const about = `These figures include ${waiting.count} clocked-out shift(s) that haven't been approved yet (~${fmtHrs(waiting.hours)} h). Approve them in Crew time to finalize the numbers.`
  draw(
    $(`${element('payroll')?.id}-econ`),
    html`<small title="Based on all hours ever logged — matches the lifetime earned/owing in the table below, not the Time-view date filter.">All-time</small>
      <span>Labor cost: <b>${money(cost)}</b></span> <span>Labor revenue: <b>${money(revenue)}</b></span>
      <span>Gross margin: <span class="pill ${margin < 0 ? 'overdue' : 'paid'}">${margin}%</span></span>
      ${offSite > 0 && html`<span class="pill overdue">${offSite} off-site clock-in${many(offSite)}</span>`}
      ${waiting.count > 0 && html`<span class="pill unpaid" title="${about}">${waiting.count} unapproved shift${many(waiting.count)} included</span>`}`,
  )
}

function row({ person, name, paidHours, earned, paid, owing, offSite }: Balance, rules: PayRules): Markup {
  const salaried = isSalary(person)
  const split = `${fmtHrs(paidHours.regular)} reg · ${fmtHrs(paidHours.overtime)} OT · ${fmtHrs(paidHours.double)} 2×`
  const terms = salaried
    ? html`<small><span class="pic">💼 </span>Salary · ${money(perPeriodPay(person))}/${PP_LABEL[cadenceOf(person)]}</small>`
    : Number(person.pay_rate) > 0 && html`<small>${money(person.pay_rate)}/hr</small>`
  return html`<tr data-id="${person.id}">
    <td><div><b>${name}</b>${!person.active && html` <span class="pill unpaid" title="Inactive worker who is still owed money">inactive · owed</span>`}
      ${offSite > 0 && html` <span class="pill overdue" title="${offSite} clock-in(s) recorded outside the jobsite geofence — review in Crew time before paying.">${offSite} off-site</span>`}
      ${paid > 0 && !person.email?.trim() && html` <span class="pill unpaid" title="${UNLINKED}">login not linked</span>`}${terms}</div></td>
    <td class="num"><div>${fmtHrs(totalHours(paidHours))}${salaried ? html`<small>attendance</small>` : rules.ot_enabled && html`<small>${split}</small>`}</div></td>
    <td class="num">${money(earned)}</td>
    <td class="num">${money(paid)}</td>
    <td class="num ${owing > 0 ? 'owed' : 'settled'}"><b>${money(owing)}</b></td>
    <td><div class="acts"><button type="button" class="mini" data-do="person" title="Pay stub &amp; actions">Actions ▾</button></div></td>
  </tr>`
}

function exportPayroll(ledger: Ledger): void {
  downloadCSV(`payroll-${today10()}.csv`, payrollRows(balances(ledger, settingsOf(manager.business))), plainCsvText)
}
