import { archivedVisits } from '../../business/jobs/planned'
import { html } from '../../core/html'
import { archivedCard } from './cards'
import type { Panel } from './day'
import type { Schedule } from './reading'

/** Visits that are drawn at once: over the years thousands are called off. */
const PORTION = 50
let shown = PORTION

/** The visits that were called off, the latest first. Archived projects stand in the list of projects. */
export async function archivePanel(schedule: Schedule): Promise<Panel> {
  const archived = await archivedVisits(schedule.business, shown + 1)
  const cards = archived.slice(0, shown).map((job) => archivedCard(job, schedule))
  const markup = html`<section class="panel stops" id="sched-archive">
    <header><h2>Archived visits</h2>
      <button type="button" class="btn bare" data-do="close"><i data-ic=close></i>Close</button></header>
    <ul>${cards.length ? cards : html`<li class="note">No archived visits.</li>`}</ul>
    ${archived.length > shown && html`<button type="button" class="btn bare full" data-do="older">Show older ones</button>`}
  </section>`
  return { markup }
}

export function showOlder(): true {
  shown += PORTION
  return true
}
