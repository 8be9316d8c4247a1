/*
 * Draws the board's list of open jobs, and what stands in its place when there are none. jobCards
 * wraps each job's card in a link, and the words and badges on the card come from the helpers in
 * records. noJobs lets reasonOf pick the first cause that applies and adds a button that carries
 * the name of the settings to open. Everything here returns markup and keeps no state.
 */
import { html, type Markup } from '../../core/html'
import { type Band, counted, dollars } from '../words'
import { bandOf, dayOf, dotted, issuesOf, type Job, placeOf, repeatBadge, statusPill } from './records'
import { jobLink } from './route'

export interface Readiness {
  terms_accepted: boolean
  trades: number
  services: number
  cities: number
  open_jobs_total: number
  matching_jobs: number
}

/**
 * The list may be only part of what was found: 50 jobs with a total of 120 add the note about "the
 * newest 50 of 120", and equal numbers add nothing.
 */
export function jobCards(jobs: Job[], total: number, bands: Band[]): Markup {
  return html`<ul class="postings">${jobs.map((job) => html`<li><a href="${jobLink(job.id)}" class="${!job.i_opened && 'new'}">${card(job, bands)}</a></li>`)}</ul>
    ${total > jobs.length && html`<p class="note">These are the newest ${jobs.length} of ${total}. Choose fewer towns or trades in the settings to see the others.</p>`}`
}

function card(job: Job, bands: Band[]): Markup {
  const issues = issuesOf(job)
  // The two counts that can be null are compared with null below, so that 0 still reads "shown to
  // 0" and only an unknown count is left out.
  const { matched_count: shown, opened_by: opened, interest_count: replied, photos } = job
  return html`<p>${!job.i_opened && html`<span class="badge red" title="You have not opened this one yet">new</span> `}<b data-no-tr>${job.title}</b> ${statusPill(job)} ${repeatBadge(job)}</p>
    <p class="muted">${dotted([job.trade_label, job.service_label, job.fixture, bandOf(job, bands), placeOf(job), dayOf(job.created_at)])}</p>
    ${issues && html`<p><b>What is wrong:</b> ${issues}</p>`}
    <small>${dotted([
      shown !== null && `shown to ${shown}`,
      opened !== null && `${opened} opened`,
      `${replied} replied`,
      photos?.length && counted(photos.length, 'photo'),
      `if chosen you pay ${dollars(job.fee_if_chosen)}`,
    ])}</small>`
}

/** Why nothing is there, and where to do something about it. */
export function noJobs(readiness: Readiness): Markup {
  // A reason without a place of its own falls back to the trades settings, which suits both the
  // missing trades and the advice to widen the setup.
  const [message, fix, place = 'mkt-trades'] = reasonOf(readiness)
  const { open_jobs_total: all, matching_jobs: matching } = readiness
  return html`<div class="empty"><i data-ic=briefcase></i><b>${message}</b>${fix && html`<span>${fix}</span>`}
    <small>Right now there ${all === 1 ? 'is' : 'are'} ${counted(all, 'open job')} on Wrenfold${matching > 0 && `, ${matching} matching your setup`}.</small>
    <button type="button" class="btn quiet" data-do="settings" data-value="${place}">Open these settings</button></div>`
}

/**
 * The order decides what is said. Gaps in the setup come before the count of open jobs, so a
 * business with neither trades nor cities hears of the trades first and of the cities once those
 * are chosen.
 */
function reasonOf({
  terms_accepted,
  trades,
  services,
  cities,
  open_jobs_total: all,
}: Readiness): [string, string, string?] {
  if (!trades) {
    return [
      'No trades are selected, so nothing can match.',
      'Choose the trades you work in, in Settings → Homeowner marketplace.',
    ]
  }
  if (!services) {
    return [
      'No types of work are selected, so nothing can match.',
      'Tick the work you actually take on, in Settings → Homeowner marketplace. An empty list never means everything.',
      'mkt-services',
    ]
  }
  if (!cities) {
    return [
      'No service areas are set, so nothing can match.',
      'Add the towns and cities you travel to, in Settings → Homeowner marketplace.',
      'mkt-area',
    ]
  }
  if (!all) {
    return [
      'There are no open homeowner jobs at all right now.',
      `${terms_accepted ? 'Your setup is complete — when' : 'When'} a homeowner posts work in your trades and area, it appears here.`,
    ]
  }
  const there = `There ${all === 1 ? 'is' : 'are'} ${counted(all, 'open job')} right now, but none in your trades and areas.`
  return [there, 'Widen the area or add trades in Settings → Homeowner marketplace.']
}
