import { archivedVisits } from '../../business/jobs/planned'
import { html } from '../../core/html'
import { archivedCard } from './cards'
import type { Panel } from './day'
import type { Schedule } from './reading'

/** The visits that were called off, the latest first. Archived projects stand in the list of projects. */
export async function archivePanel(schedule: Schedule): Promise<Panel> {
  const archived = await archivedVisits(schedule.business)
  const cards = archived.map((job) => archivedCard(job, schedule))
  const markup = html`<section class="panel stops" id="sched-archive">
    <header><h2>Archived visits</h2>
      <button type="button" class="btn bare" data-do="close"><i data-ic=close></i>Close</button></header>
    <ul>${cards.length ? cards : html`<li class="note">No archived visits.</li>`}</ul>
  </section>`
  return { markup }
}
