/*
 * Rates a project by running through its signals in a fixed order. Each finding goes through
 * `warn`, which adds a reason and can raise the score but not lower it. Shares are rounded by
 * `shareOf` before they are compared with a limit, and `percent` is used only for the wording.
 */
import { percent } from './labour'
import type { Project } from './project'
import type { Signals } from './signals'

/** 0: on track. 1: somebody should watch it. 2: at risk. */
export type Level = 0 | 1 | 2

export interface Health {
  score: Level
  reasons: string[]
}

/**
 * The place in this list is the `Level`, so the order must not change.
 */
export const LEVELS = [
  { icon: '🟢', label: 'On track', pill: 'paid' },
  { icon: '🟡', label: 'Watch', pill: 'unpaid' },
  { icon: '🔴', label: 'At risk', pill: 'overdue' },
] as const

const DAY = 86_400_000

type Rated = Pick<Project, 'id' | 'active' | 'progress' | 'contract_value' | 'budget_hours'>

/** How a project stands, with what speaks for it, in the order in which the office would ask. */
export function jobHealth(project: Rated, signals: Signals, now = new Date()): Health {
  const { id, active } = project
  const health: Health = { score: 0, reasons: [] }
  const warn = (score: Level, reason: string) => {
    health.score = Math.max(health.score, score) as Level
    health.reasons.push(reason)
  }
  // Only full days count: 7.9 days give 7.
  const age = (since: string) => Math.floor((now.getTime() - Date.parse(since)) / DAY)
  const done = shareOf(Number(project.progress) || 0, 100)

  const stalled = signals.stalledByJob.get(id)
  if (stalled) warn(2, `${stalled} stalled CO`)

  const permits = signals.permRiskByJob.get(id)
  // The signal is itself the level, 2 for an expired permit and 1 for one about to expire.
  if (permits) warn(permits, permits === 2 ? 'permit expired' : 'permit ≤30d')

  const labour = signals.jobLabor.get(id)
  const contract = Number(project.contract_value) || 0
  // Without a contract value there is nothing to divide by, so labour isn't judged at all.
  if (labour && contract > 0) {
    const used = shareOf(labour.cost, contract)
    const margin = shareOf(contract - labour.cost, contract)
    // At most one of the three is said, the gravest first. Labour of 900 on a contract of 1000 at
    // 85% done isn't over budget, and the work has kept up, so what remains is a thin margin of
    // 10%.
    if (used > 1) warn(2, 'over budget')
    else if (used >= 0.85 && done < 0.85) warn(2, `💸 labor ${percent(used)}% of contract at ${percent(done)}% done`)
    else if (margin < 0.15) warn(1, `thin margin (${percent(margin)}%)`)
  }

  const budget = Number(project.budget_hours) || 0
  // A missing budget gives 0, which stays below the limit.
  const spent = labour && budget > 0 ? shareOf(labour.h, budget) : 0
  if (spent >= 0.9 && done < 0.9) warn(2, `⏱ ${percent(spent)}% of budget hrs at ${percent(done)}% done`)

  // Papers are asked for only where somebody clocked in today. A talk for the whole company covers
  // each project.
  if (active && signals.clockedTodayJobs.has(id)) {
    if (!signals.loggedTodayJobs.has(id)) warn(1, 'missing log')
    if (!signals.flhaTodayJobs.has(id)) warn(1, 'no FLHA today')
    if (!signals.safetyCompanyToday && !signals.safetyTodayJobs.has(id)) warn(1, 'no toolbox talk')
  }

  const punch = signals.openPunchByJob.get(id)
  if (punch) warn(1, `${punch} punch open`)

  const orders = signals.woByJob.get(id)
  if (orders) {
    const days = age(orders.oldest)
    if (days > 7) warn(2, `📦 stale work order (${days}d)`)
    else warn(1, `📦 ${several(orders.n, 'work order')} / ${several(orders.lines, 'line')} pending`)
  }

  const materials = signals.moByJob.get(id)
  if (materials) {
    const days = age(materials.oldest)
    if (days > 3) warn(2, `🛒 stale materials (${days}d)`)
    else warn(1, `🛒 ${several(materials.n, 'material request')} pending`)
  }

  const { overdue = 0, crit = 0 } = signals.taskByJob.get(id) ?? {}
  // Critical tasks are mentioned only when none is overdue.
  if (overdue) warn(2, `⏰ ${several(overdue, 'task')} overdue`)
  else if (crit) warn(1, `🔧 ${several(crit, 'critical task')} open`)
  return health
}

/** Sums of hours carry dust in their last places, which mustn't decide on which side of a limit a project stands. */
function shareOf(part: number, whole: number): number {
  // Nine places turn 0.30000000000000004 into 0.3 but keep 1.00001 above 1. `whole` must not be 0,
  // which the callers see to.
  return Number((part / whole).toFixed(9))
}

function several(count: number, what: string): string {
  return `${count} ${what}${count > 1 ? 's' : ''}`
}
