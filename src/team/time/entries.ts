import { timeNote } from '../../business/calendar'
import { fmtHrs } from '../../business/hours'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { money } from '../../core/format'
import { draw, html } from '../../core/html'
import { makeButton } from '../../core/label'
import { downloadCSV } from '../../core/lists/csv'
import { redrawRow } from '../../core/lists/rows'
import { mountListSearch } from '../../core/lists/search'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { element, manager, nameOf, showFigure } from '../manager'
import { onShiftClick } from './approval'
import { bulkApprove } from './bulk'
import { drawCrew } from './crew'
import { daysBetween, type Line, linesOf, type Range, sumOf, timesheet } from './lines'
import { shiftRow } from './table'

/**
 * The shifts of a range of days. A console with a crew list begins there and shows the shifts of whoever is chosen;
 * the others list everybody's.
 */
export const entries = { wire, draw: drawEntries, renew }

/** Whose shifts are listed; nobody chosen means everybody's. */
let chosen: string | null = null
let lines: Line[] = []

function wire(): void {
  const list = element('time')
  list?.addEventListener('click', onShiftClick)
  if (list) mountListSearch({ listId: list.id, placeholder: 'Search…' })
  element('dateFrom')?.addEventListener('change', renderTime)
  element('dateTo')?.addEventListener('change', renderTime)
  $('te-crew')?.addEventListener('click', onCrewClick)
  $('te-search')?.addEventListener('input', showCrew)
  $('te-back')?.querySelector('button')?.addEventListener('click', showRoster)

  const csv = element('csvBtn')
  csv?.addEventListener('click', exportTimesheet)
  if (csv) buttonAfter(csv, `${csv.id}-bulkappr`, '✓ Bulk approve period', approvePeriod)
}

function drawEntries(): void {
  const bulk = $(`${manager.ids.csvBtn}-bulkappr`)
  // The page may get its printouts later than this.
  if (bulk && WF._printTimesheet) {
    buttonAfter(bulk, `${manager.ids.csvBtn}-print`, '📄 Open timesheet', printTimesheet)
  }
  const elsewhere = timeNote(settingsOf(manager.business))
  const note = $('te-zone')
  if (note) note.textContent = elsewhere
  if (note) note.hidden = !elsewhere
  showRoster()
}

function showRoster(): void {
  choose(null)
}

function onCrewClick({ target }: Event): void {
  const row = (target as Element).closest<HTMLElement>('[data-worker]')
  if (row) choose(row.dataset.worker!)
}

/** Lists one person's shifts, or goes back to the crew. */
function choose(worker: string | null): void {
  chosen = worker
  const crew = $('te-roster')
  if (crew) {
    const table = document.querySelector<HTMLElement>('#time-panel .te-scroll')!
    crew.hidden = $('te-find')!.hidden = Boolean(worker)
    table.hidden = $('te-back')!.hidden = !worker
    $('te-back')!.querySelector('h3')!.textContent = nameOf(worker)
  }
  renderTime()
  const panel = $('time-panel')
  if (panel && panel.getBoundingClientRect().top < 0) panel.scrollIntoView()
}

/** Works out the range anew: the table, its totals and what is exported. */
function renderTime(): void {
  workOut()
  if ($('te-roster') && !chosen) showCrew()
  else drawShifts()
}

function renew(id: string): void {
  workOut()
  const line = lines.find(({ shift }) => shift.id === id)
  if (!line || !redrawRow(element('time'), id, shiftRow(line))) renderTime()
}

function workOut(): void {
  const { team, business } = manager
  const all = linesOf(team, range(), settingsOf(business))
  lines = chosen ? all.filter(({ shift }) => shift.worker === chosen) : all
  const { hours, cost, open } = sumOf(lines)
  showFigure('hours', fmtHrs(hours))
  showFigure('cost', money(cost))
  showFigure('onclock', open)
}

function drawShifts(): void {
  const empty = html`<tr data-nohit><td colspan="10">No time entries in this range.</td></tr>`
  draw(element('time'), lines.length ? html`${lines.map(shiftRow)}` : empty)
}

function showCrew(): void {
  drawCrew(lines, manager.team.nameOf)
}

function range(): Range {
  return daysBetween(day('dateFrom'), day('dateTo'), settingsOf(manager.business))
}

function day(purpose: 'dateFrom' | 'dateTo'): string {
  return element<HTMLInputElement>(purpose)?.value ?? ''
}

function approvePeriod({ currentTarget }: Event): void {
  void busy(currentTarget as HTMLElement, () => bulkApprove(range(), manager.team.nameOf.get(chosen ?? '')))
}

function exportTimesheet(): void {
  if (!lines.length) toast('No time entries to export.')
  else downloadCSV('wrenfold-timesheet.csv', exported())
}

function printTimesheet(): void {
  if (!lines.length) toast('No time entries in this range to print.')
  else WF._printTimesheet?.(exported(), day('dateFrom'), day('dateTo'), manager.business)
}

function exported() {
  return timesheet(lines, manager.team, settingsOf(manager.business))
}

/** A button of the same make behind another one, once. */
function buttonAfter(neighbour: HTMLElement, id: string, label: string, run: (event: Event) => void): HTMLElement {
  const existing = $(id)
  if (existing) return existing
  const button = makeButton(label, neighbour.className)
  button.id = id
  button.addEventListener('click', run)
  neighbour.after(button)
  return button
}
