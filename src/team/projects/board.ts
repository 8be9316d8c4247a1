/*
 * Draws active projects as cards in one column for each stage, and writes long columns in
 * portions. The first draw puts up to `PORTION` cards in a column and watches its last element.
 * When that comes into view, the observer appends the next cards from `projects.data` and watches
 * the new last one. The number of buttons already in the column is the only record of how far it
 * has got, so a column must hold no other buttons.
 */
import { PHASES } from '../../business/constants'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { LEVELS } from './health'
import { marginOf } from './labour'
import type { Project } from './project'
import { crewOf, type Projects, parts, projects } from './projects'
import { isOnHold } from './rows'

/** The projects under way, by their stage. */
parts.push({
  draw(all) {
    const place = $('jobs-board')
    if (!place) return
    draw(place, board(all))
    for (const column of place.querySelectorAll('section[data-phase]')) last.observe(column.lastElementChild!)
  },
  blank: () => draw($('jobs-board'), html``),
})

/** A stage may hold hundreds of projects. Their cards are written as somebody comes to the last one. */
const PORTION = 15
/**
 * With 40 projects in a stage the column grows from 15 to 30 to 40 cards. The next portion is then
 * empty, so nothing is watched any more. An empty stage ends the same way, after its dash has been
 * seen.
 */
const last = new IntersectionObserver((seen) => {
  for (const { isIntersecting, target } of seen) {
    const column = target.parentElement
    if (!isIntersecting || !column) continue
    // The old last card must be let go, or it would ask for more cards whenever it is scrolled
    // past again.
    last.unobserve(target)
    const more = cards(projects.data!, Number(column.dataset.phase), column.querySelectorAll('button').length)
    if (!more.length) continue
    column.insertAdjacentHTML('beforeend', html`${more}`.text)
    last.observe(column.lastElementChild!)
  }
})

function board(all: Projects): Markup {
  // No project at all brings the invitation to create one; projects that are all inactive bring a
  // note instead of empty columns.
  if (!all.jobs.length) return FIRST
  if (!all.jobs.some(({ active }) => active)) {
    return html`<p class="note">No active projects right now — completed or on-hold projects are in the list below.</p>`
  }
  // The place of an entry in `LEVELS` is its level, and `PHASES` is read from its second entry on,
  // so `at` 0 stands for phase 1.
  return html`<p class="note">Your projects by stage — tap a card to open it. ${LEVELS.map(
    ({ icon, label }, level) =>
      html`<span class="level" data-level="${level}"><span class="pic">${icon} </span>${label.toLowerCase()}</span>${level < 2 && ' · '}`,
  )}.</p>
  <div class="stages">${PHASES.slice(1).map((name, at) => {
    const phase = at + 1
    const { length } = underWay(all, phase)
    return html`<section data-phase="${phase}"><h2>${phase}. ${name} (${length})</h2>${length ? cards(all, phase) : html`<p>—</p>`}</section>`
  })}</div>`
}

/**
 * A project without a phase, or with phase 0, counts as being in the first stage.
 */
const underWay = ({ jobs }: Projects, stage: number) =>
  jobs.filter(({ active, phase }) => active && (phase || 1) === stage)

function cards(all: Projects, phase: number, from = 0): Markup[] {
  return underWay(all, phase)
    .slice(from, from + PORTION)
    .map((project) => card(project, all))
}

function card(project: Project, all: Projects): Markup {
  const { id, name, address } = project
  const { score } = all.health.get(id)!
  const labour = all.signals.jobLabor.get(id)
  // Without charged labour there is no margin, as it is a share of `rev`. Charging 200 for hours
  // that cost 150 gives 25.
  const margin = labour && labour.rev > 0 ? marginOf(labour.rev, labour.cost) : null
  // A project on hold shows that instead of its level, both in the attribute and in the icon.
  return html`<button type="button" data-do="open" data-id="${id}" ${!isOnHold(project) && html`data-level="${score}"`}>
    <b>${!isOnHold(project) && html`<span class="pic">${LEVELS[score].icon} </span><span class="sr">${LEVELS[score].label}: </span>`}<span data-no-tr>${name}</span></b>
    ${isOnHold(project) && html`<small><span class="pill draft">On hold</span></small>`}
    ${address && html`<small data-no-tr>${address}</small>`}
    <small>${crewOf(project, all).length} crew${margin !== null && html` · <span class="${margin < 0 ? 'loss' : 'gain'}">${margin}% margin on labour</span>`}</small>
  </button>`
}

const FIRST = html`<section class="panel empty">
  <i data-ic=briefcase></i>
  <b>Start your first project</b>
  <p>A project is home base for a job — assign your crew, track hours &amp; costs against a budget, log change orders, and bill progress as you go. Everything your team does on site rolls up here.</p>
  <button type="button" class="btn" data-do="new">Create your first project</button>
  <small>Takes a minute — name it, add the address, set a budget. Invite your crew after.</small>
</section>`
