/*
 * Reads the jobs that have an hours budget and the work done on them, and draws a warning panel
 * for what has reached the threshold. findUses gathers the data and leaves the sums to
 * budgetsUsed; alert and row only turn the result into markup. The threshold travels with the uses
 * because the panel's text names it.
 */
import { fmtHrs } from '../../business/hours'
import { appSettings } from '../../business/platform-settings'
import { supa } from '../../core/client'
import { draw, html, type Markup } from '../../core/html'
import { view } from '../../core/view'
import { surely } from '../reading'
import { budgetsUsed, type Job, type Use } from './budget-use'
import { readWork } from './reading'

declare module '../../core/namespace' {
  interface Namespace {
    renderBudgetAlerts?: typeof renderBudgetAlerts
  }
}

type Alerts = [threshold: number, uses: Use[]]

/**
 * budgetsUsed sorts by percent, highest first, so the cut keeps the most used. Any beyond the
 * eighth are left out without a word.
 */
const SHOWN = 8

/** Warns of jobs that have used up most of their labour budget. */
const budgetAlerts = view<Alerts>({
  id: 'budget-alerts',
  read: findUses,
  draw: ([threshold, uses], panel) => draw(panel, uses.length ? alert(uses, threshold) : html``),
})

export const renderBudgetAlerts = budgetAlerts.open

async function findUses(business: string): Promise<Alerts> {
  const [settings, budgeted] = await Promise.all([
    appSettings(),
    surely(() => supa.rpc('budgeted_jobs', { p_employer: business })) as Promise<Job[]>,
  ])
  const set = Number(settings.budget_alert_threshold_percentage)
  // A setting that is missing, not a number, zero or negative fails the comparison and gives 80.
  const threshold = set > 0 ? set : 80
  const ids = budgeted.map(({ id }) => id)
  // The work is read only once the job ids are known, and not at all when no job has a budget.
  const work = ids.length ? await readWork(business, ids) : []
  return [threshold, budgetsUsed(budgeted, work, threshold)]
}

function alert(uses: Use[], threshold: number): Markup {
  return html`<section class="panel budget-alert${uses.some(({ over }) => over) && ' over'}">
    <header><h2><i data-ic=warn></i> Labour budget alert</h2></header>
    <p class="note">Jobs &amp; cost codes at/over ${threshold}% of estimated hours — review before profit erodes.</p>
    <ul class="rows told">${uses.slice(0, SHOWN).map(row)}</ul>
  </section>`
}

function row({ name, used, budget, percent, over }: Use): Markup {
  return html`<li class="${over && 'over'}"><i class="dot${over && ' red'}"></i>
    <div><span class="pic">${over ? '🔴' : '⚠️'} </span><b data-no-tr>${name}</b> — ${fmtHrs(used)} / ${fmtHrs(budget)} h (${percent}%)${over && html` <b>OVER</b>`}</div></li>`
}
