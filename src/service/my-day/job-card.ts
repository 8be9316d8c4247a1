/*
 * Builds the HTML cards that a crew member sees for jobs, tasks, sites and finished visits, and
 * some buttons that the month view uses too. Nothing here changes a job: buttons name their action
 * in data-do, and the section around a job carries its id. What a job's card offers follows from
 * its stage, with the step that leads on in front. Parts that have nothing to show return false or
 * undefined and go into the template like that.
 */
import { fmtClock } from '../../business/hours'
import { asRequested } from '../../business/preferred-time'
import { directionsTo } from '../../core/device/position'
import { fmtDate, fmtTime } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { WF } from '../../core/namespace'
import { pointOf } from '../../core/point'
import { isReported, stageOf } from './agenda'
import { crew, type Job, type Paper, type Task } from './crew'

/** `next`: the one that the person does now, whose button is filled. */
export function jobCard(job: Job, papers?: Paper[], next = false): Markup {
  const { id, name, customer_name, address, scheduled_start_time: start, scheduled_end_time: end } = job
  // A start without an end shows the start alone, and an end without a start counts as no time at
  // all.
  const time = start
    ? html`<b>${pictured(`🕐 ${[start, end].filter(Boolean).map(fmtClock).join('–')}`)}</b>`
    : html`<span class="muted">Any time</span>`
  return html`<section class="panel visit" data-id="${id}">
    <header>${time}${recordButton(job)}</header>
    <h3 data-no-tr>${name}</h3>
    ${customer_name && html`<p data-no-tr>${customer_name}</p>`}${addressLine(address)}
    ${job.waits && html`<p class="muted"><i data-ic=clock></i> ✓ Saved — will sync</p>`}
    ${lifecycle(job, next)}${documents(papers)}
  </section>`
}

export function taskCard({ title, job_id }: Task, due: string): Markup {
  // A task need not belong to a job; the name is shown only when the lookup finds one.
  const job = crew().jobName[job_id ?? '']
  return html`<section class="panel visit"><h3 data-no-tr><i data-ic=check></i> ${title || 'Task'}</h3>
    <p class="muted">${due}${job && html` · <span data-no-tr>${job}</span>`}</p></section>`
}

export function siteCard(job: Job, papers?: Paper[]): Markup {
  // The phase is compared with null, so that a phase 0 is shown too.
  return html`<section class="panel visit" data-id="${job.id}"><h3 data-no-tr>${job.name}</h3>${addressLine(job.address)}
    ${job.phase != null && html`<p class="muted">Phase ${job.phase}</p>`}
    <div class="acts">${directions(job)}</div>${documents(papers)}</section>`
}

/**
 * A day of a job that goes on shares the job's id, so data-day adds the date that tells the two
 * apart.
 */
export function finishedCard(job: Job & { isOver?: true }, papers?: Paper[]): Markup {
  return html`<section class="panel visit" data-id="${job.id}"${job.isOver && html` data-day="${job.scheduled_date}"`}><h3 data-no-tr>${job.name || 'Visit'}</h3>
    <p class="muted" data-no-tr>${[fmtDate(job.scheduled_date), job.customer_name].filter(Boolean).join(' · ')}</p>
    <div class="acts">${reportButton(job)}</div>${documents(papers)}</section>`
}

/** Notes can be read without signal, files can't. */
function documents(papers?: Paper[]): Markup | undefined {
  // Without a list there is no section, while an empty list still draws its heading. A paper with
  // a file becomes a button whose own data-id is the file's path, not the job's id.
  return (
    papers &&
    html`<details><summary>Project documents</summary>${papers.map(({ title, note, file_name, file_path }) =>
      file_path
        ? html`<button type="button" class="btn quiet" data-do="open" data-id="${file_path}" data-no-tr>${file_name || 'File'}</button>`
        : html`<p class="lines"><b data-no-tr>${title || 'Note'}</b>${note && html`<br>${asRequested(note)}`}</p>`,
    )}</details>`
  )
}

function addressLine(address: string | null | undefined): Markup | false {
  // Boolean() turns a missing or empty address into false instead of handing the value itself to
  // the template.
  return Boolean(address) && html`<p class="muted" data-no-tr><i data-ic=location></i> ${address}</p>`
}

/**
 * The visit's number is a button only where WF.openVisitRecord exists; otherwise it stands as
 * plain text, and a job without a number shows nothing.
 */
export function recordButton({ visit_no }: Job): Markup | false {
  if (!visit_no) return false
  if (!WF.openVisitRecord) return html`<small class="id">${visit_no}</small>`
  return html`<button type="button" class="mini id" data-do="record" title="Your visit record — timeline, report, photos">${visit_no}</button>`
}

/**
 * Coordinates win over the address and are passed as text such as "51,-114". With neither there is
 * no button.
 */
export function directions(job: Job): Markup | false {
  const point = pointOf(job)
  // An address alone may be found in another town.
  const destination = point ? `${point.lat},${point.lng}` : job.address
  return (
    Boolean(destination) &&
    html`<a class="btn quiet" href="${directionsTo(destination!)}" target="_blank" rel="noopener"><i data-ic=compass></i>Directions</a>`
  )
}

/**
 * The action is the same before and after the report is filed; only the wording and the mark
 * change with isReported.
 */
export function reportButton(job: Job): Markup {
  const [label, hint] = isReported(job)
    ? ['📋 My report ✏', 'Open your report — everything editable, Save keeps your changes']
    : ['➕ Finish report', 'What was done, and what is left to do']
  return act('report', label, hint, isReported(job) ? 'quiet' : WANTED)
}

/** What is still missing is marked. */
const WANTED = 'quiet wanted'

/**
 * Only the steps that lead on take their look from next; side steps such as +15 min pass a quiet
 * look themselves, so they are never filled.
 */
function lifecycle(job: Job, next: boolean): Markup {
  // The step that leads on stands first and over the whole width.
  const step = (stage: string, label: string, hint = '', look = next ? 'on' : 'quiet on') =>
    act('stage', label, hint, look, stage)
  const call = act('call', '📞 Call client', 'Call the client (number from their file)')
  const way = directions(job)
  switch (stageOf(job)) {
    case 'planned': {
      // Whoever forgot to say so on the day tells nobody that they are on the way.
      const late = job.scheduled_date! < crew().today()
      // With 2026-03-10 as today, a visit of the 9th is late and offers the wrap-up before the way
      // there, while one of the 10th begins with On my way. The buttons for the client's agreement
      // and for Got it go away once their timestamps are set.
      return html`${job.client_confirmed_at && html`<p>${stamp('🤝', 'Agreed', job.client_confirmed_at, 'Client reached — visit agreed')}</p>`}
        <div class="acts">${late && step('done', '✓ Done — wrap up')}${step('en_route', '🚗 On my way')}${way}${call}
        ${!job.client_confirmed_at && step('confirmed', '🤝 Client agreed', 'Reached the client and agreed on the visit', 'quiet')}
        ${!job.schedule_ack_at && act('seen', '👍 Got it')}</div>`
    }
    case 'en route':
      // An estimate of 0 leaves out the minutes like a missing one, and Boolean() keeps the 0
      // itself out of the pill.
      return html`<p><span class="pill overdue"><span class="pic">🚗 </span>En route${Boolean(job.en_route_eta_min) && ` · ~${job.en_route_eta_min} min`}</span></p>
        <div class="acts">${step('arrived', "📍 I've arrived")}${way}${call}
        ${step('late', '+15 min', "Text the customer that you're running behind", 'quiet')}</div>`
    case 'on site': {
      // A before photo or arrival notes, either one is enough for the arrival report to count as
      // started; until then its button is marked as wanted.
      const begun = job.photo_before || job.report?.arrival_notes
      const arrival = begun
        ? act('arrival', '📋 started ✏', 'Start-of-work note filed — tap to adjust')
        : act('arrival', '📋 Start report', 'Condition on arrival + before photo', WANTED)
      return html`<p>${stamp('📍', 'On site', job.arrived_at)}</p>
        <div class="acts">${step('done', '✓ Done — wrap up')}${arrival}${call}${way}</div>`
    }
    // Takes the done stage and whatever is not named above. A job with a day_id gets no invoice
    // button.
    default:
      return html`<p>${stamp('✓', 'Done', job.work_done_at)}</p>
        <div class="acts">${reportButton(job)}${!job.day_id && invoicing(job)}${way}</div>`
  }
}

/** Visits whose draft invoice was raised from this page. */
export const raised = new Set<string>()

/**
 * Settings that are missing count as not allowed. Once the id stands in raised, a pill takes the
 * button's place, so that the page doesn't offer a second draft.
 */
function invoicing({ id }: Job): Markup | false {
  if (!window.__empSet?.worker_can_invoice) return false
  if (raised.has(id)) return html`<span class="pill paid"><span class="pic">🧾 </span>sent to office</span>`
  return act('invoice', '🧾 Invoice → office', 'Creates a DRAFT invoice for the office to review and send')
}

function stamp(sign: string, label: string, at: string | null | undefined, hint = ''): Markup {
  return html`<span class="pill paid" title="${hint}"><span class="pic">${sign} </span>${label} ${fmtTime(at)}</span>`
}

/**
 * data-stage is written for every action and stays empty except for the steps of lifecycle.
 */
function act(does: string, label: string, hint = '', look = 'quiet', stage = ''): Markup {
  return html`<button type="button" class="btn ${look}" data-do="${does}" data-stage="${stage}" title="${hint}">${pictured(label)}</button>`
}
