import { draw, html, type Markup } from '../../core/html'
import { showPortion } from '../../core/lists/portion'
import { mark, recordRows, redrawRow } from '../../core/lists/rows'
import { $ } from '../../core/page'
import { fillWhenNear } from './choices'
import { actions, type Projects, parts } from './projects'
import { projectRow } from './rows'

declare global {
  interface Window {
    /** Which projects the list shows: "all", "active" or "completed". */
    __jobFilter?: string
  }
}

parts.push({ draw: drawList })
actions.filter = (_id, _all, { dataset }) => {
  window.__jobFilter = dataset.filter
  applyFilter(true)
}

/** The rows as they were drawn last, by project, and for which projects and people. */
let drawn = new Map<string, string>()
let drawnFor = ''

function drawList(all: Projects): void {
  const body = $('jobs-list')!
  const rows = new Map(all.jobs.map((project) => [project.id, projectRow(project, all)]))
  drawRows(body, rows, [...all.jobs, ...all.activeWk].map(({ id }) => id).join())
  applyFilter()
}

/** After most changes one row is another, and only that one is drawn again: there may be hundreds, and somebody is at work there. */
function drawRows(body: HTMLElement, rows: Map<string, Markup>, listed: string): void {
  if (listed === drawnFor) {
    for (const [id, row] of rows) if (drawn.get(id) !== row.text) redrawRow(body, id, row)
  } else {
    const none = html`<tr data-nohit><td colspan="6">No jobs yet. Add one below.</td></tr>`
    draw(body, rows.size ? html`${[...rows.values()]}` : none)
  }
  fillWhenNear(body)
  drawnFor = listed
  drawn = new Map([...rows].map(([id, { text }]) => [id, text]))
}

function applyFilter(fresh = false): void {
  const filter = window.__jobFilter ?? 'all'
  const body = $('jobs-list')!
  for (const row of recordRows(body)) mark(row, 'data-chiphide', filter !== 'all' && row.dataset.standing !== filter)
  for (const chip of $('jobs-filterbar')!.querySelectorAll('button')) {
    chip.ariaPressed = String(chip.dataset.filter === filter)
  }
  showPortion(body, fresh)
}
