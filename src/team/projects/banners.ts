/*
 * Adds a part to the page that draws two warnings above the list: projects at risk, and projects
 * whose change orders are stalled. Both are worked out from the loaded data at each draw, and
 * `blank` empties the place.
 */
import { draw, html, theirs } from '../../core/html'
import { pictured } from '../../core/label'
import { $ } from '../../core/page'
import { manager } from '../manager'
import { type Projects, parts } from './projects'
import { isUnderWay } from './rows'

/** What can't wait, above the list. */
parts.push({
  draw: (all) => draw($('jobs-banners'), html`${atRisk(all)}${stalled(all)}`),
  blank: () => draw($('jobs-banners'), html``),
})

const MOST_RISKS = 6
const MOST_STALLED = 5

function atRisk({ jobs, health }: Projects) {
  // `isUnderWay` is asked first, so health is looked up only for projects that pass it.
  const risky = jobs.filter((job) => isUnderWay(job) && health.get(job.id)!.score === 2)
  // A first reason is sure to exist, since `jobHealth` raises a score only together with a reason.
  const listed = risky
    .slice(0, MOST_RISKS)
    .map(
      ({ id, name }, at) =>
        html`${at > 0 && ' · '}${theirs(name)} <b>(<span>${pictured(health.get(id)!.reasons[0]!)}</span>)</b>`,
    )
  return (
    risky.length > 0 &&
    html`<p class="pill overdue line" id="${manager.ids.jobsList}-atrisk"><span class="pic">🔴 </span>At-risk portfolio (${risky.length}): ${listed}</p>`
  )
}

function stalled({ jobs, signals }: Projects) {
  const waiting = jobs.filter(({ id, active }) => active && signals.stalledByJob.has(id))
  // Projects without a name drop out of the list but stay in the count: with 7 waiting, it says 7
  // and names at most 5.
  const names = waiting.flatMap(({ name }) => name || []).slice(0, MOST_STALLED)
  return (
    waiting.length > 0 &&
    html`<p class="pill overdue line" id="${manager.ids.jobsList}-stallbn"><span class="pic">⚠️ </span>Critical: ${waiting.length} active ${
      waiting.length > 1 ? 'crews are' : 'crew is'
    } stalled awaiting client change-order approval${names.length > 0 && ` — ${names.join(', ')}`}.</p>`
  )
}
