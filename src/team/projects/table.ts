import { draw, html, type Markup } from '../../core/html'
import { isShown, showPortion } from '../../core/lists/portion'
import { mark, recordRows, redrawRow } from '../../core/lists/rows'
import { $ } from '../../core/page'
import { element } from '../manager'
import { fillWhenNear } from './choices'
import type { Project } from './project'
import { actions, type Projects, parts, projects } from './projects'
import { projectRow, standingOf } from './rows'

declare global {
  interface Window {
    /** Which projects the list shows: "all", "active" or "completed". */
    __jobFilter?: string
  }
}

parts.push({
  draw: drawList,
  blank() {
    draw(element('jobsList'), html`<tr data-nohit><td colspan="5">—</td></tr>`)
    listed = ''
  },
})
actions.filter = (_id, _all, { dataset }) => {
  window.__jobFilter = dataset.filter
  applyFilter(true)
}

/** The operator's short form stands above the list, the business's opens by a button. */
function noProjects(): Markup {
  if (!$('fold-jobs')) return html`No jobs yet. Add one above.`
  return html`No jobs yet. Add one below.<p class="acts"><button type="button" class="mini" data-do="new">New project</button></p>`
}

/** The rows as they were written last, by project. */
const written = new Map<string, string>()
let listed = ''

function drawList(all: Projects): void {
  const body = element('jobsList')!
  // What is going on comes first.
  const ended = (job: Project) => Number(standingOf(job) !== 'active')
  const jobs = all.jobs.toSorted((one, other) => ended(one) - ended(other))
  // After most changes the same projects stay, and somebody is at work in them.
  const ids = jobs.map(({ id }) => id).join()
  if (ids !== listed || !jobs.length) {
    const none = jobs.length ? 'No such projects.' : noProjects()
    const rows = jobs.map(({ id }) => html`<tr data-id="${id}"></tr>`)
    draw(body, html`${rows}<tr data-nohit><td colspan="5">${none}</td></tr>`)
    written.clear()
    body.addEventListener('narrowed', writeShown)
  }
  listed = ids
  applyFilter()
}

/** Hundreds of projects with their crews would hold up the page, so a row is written when the list comes to it. */
function writeShown(): void {
  const body = element('jobsList')!
  const all = projects.data!
  for (const { dataset } of recordRows(body).filter((row) => !row.matches('[data-later], [data-chiphide]'))) {
    const id = dataset.id!
    const row = projectRow(all.byId.get(id)!, all)
    if (written.get(id) !== row.text) redrawRow(body, id, row)
    written.set(id, row.text)
  }
  fillWhenNear(body)
}

function applyFilter(fresh = false): void {
  const filter = window.__jobFilter ?? 'all'
  const { byId } = projects.data!
  const body = element('jobsList')!
  const rows = recordRows(body)
  for (const row of rows) {
    mark(row, 'data-chiphide', filter !== 'all' && standingOf(byId.get(row.dataset.id!)!) !== filter)
  }
  body.querySelector<HTMLElement>(':scope > [data-nohit]')!.hidden = rows.some(isShown)
  for (const chip of $('jobs-filterbar')!.querySelectorAll('button')) {
    chip.ariaPressed = String(chip.dataset.filter === filter)
  }
  showPortion(body, fresh)
}
