import { timeNote } from '../../business/calendar'
import { fmtHrs } from '../../business/hours'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { money } from '../../core/format'
import { draw, html } from '../../core/html'
import { makeButton } from '../../core/label'
import { type Cell, downloadCSV } from '../../core/lists/csv'
import { redrawRow } from '../../core/lists/rows'
import { mountListSearch } from '../../core/lists/search'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { element, LOADING, manager, nameOf, showFigure, showUnreadable } from '../manager'
import { nameEditors, readCrewTime, readShifts } from '../reading'
import { type Range, type Shift, withShift } from '../team'
import { onShiftClick } from './approval'
import { bulkApprove } from './bulk'
import { drawCrew } from './crew'
import {
  _teAgg,
  daysBetween,
  isInRange,
  type Line,
  linesOf,
  type Member,
  type Sum,
  sumOf,
  timesheet,
  total,
} from './lines'
import { shiftRow } from './table'

/**
 * The shifts of a range of days. A console with a crew list begins there and shows the shifts of whoever is chosen;
 * the others list everybody's.
 */
export const entries = { wire, draw: drawEntries, renew }

/** Whose shifts are listed; nobody chosen means everybody's. */
let chosen: string | null = null
/** What the view shows of the range: the crew with its sums, or shifts. */
let crew: Member[] = []
let shifts: Shift[] = []
let lines: Line[] = []
let latest = 0

/** There is a list of the crew, and nobody was chosen in it. */
const isCrewShown = () => Boolean($('te-roster')) && !chosen

function wire(): void {
  const list = element('time')
  list?.addEventListener('click', onListClick)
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

const onListClick = (event: Event) => onShiftClick(event, shifts)

function drawEntries(): Promise<void> {
  const bulk = $(`${manager.ids.csvBtn}-bulkappr`)
  // The page may get its printouts later than this.
  if (bulk && WF._printTimesheet) {
    buttonAfter(bulk, `${manager.ids.csvBtn}-print`, '📄 Open timesheet', printTimesheet)
  }
  const elsewhere = timeNote(settingsOf(manager.business))
  const note = $('te-zone')
  if (note) note.textContent = elsewhere
  if (note) note.hidden = !elsewhere
  return showRoster()
}

function showRoster(): Promise<void> {
  return choose(null)
}

function onCrewClick({ target }: Event): void {
  const row = (target as Element).closest<HTMLElement>('[data-worker]')
  if (row) void choose(row.dataset.worker!)
}

/** Lists one person's shifts, or goes back to the crew. */
async function choose(worker: string | null): Promise<void> {
  // Another person's shifts would be taken for theirs.
  if (worker !== chosen) draw(element('time'), LOADING)
  chosen = worker
  const crew = $('te-roster')
  if (crew) {
    const table = document.querySelector<HTMLElement>('#time-panel .te-scroll')!
    crew.hidden = $('te-find')!.hidden = Boolean(worker)
    table.hidden = $('te-back')!.hidden = !worker
    $('te-back')!.querySelector('h3')!.textContent = nameOf(worker)
  }
  const panel = $('time-panel')
  if (panel && panel.getBoundingClientRect().top < 0) panel.scrollIntoView()
  await renderTime()
}

/** Reads what the range holds, and shows it with its totals. There may be tens of thousands of shifts: the crew needs none. */
async function renderTime(): Promise<void> {
  const turn = ++latest
  const { business, team } = manager
  const rules = settingsOf(business)
  try {
    if (isCrewShown()) {
      const read = await readCrewTime(business, range())
      if (turn !== latest) return
      crew = _teAgg(read, team, rules)
      showSums(total(crew.map(({ sum }) => sum)))
      showCrew()
    } else {
      const read = await readListed()
      if (turn !== latest) return
      shifts = read
      drawShifts()
    }
  } catch (error) {
    console.warn('The hours could not be read:', error)
    if (turn === latest) showUnreadable([element('time'), $('te-crew')], ['onclock', 'hours', 'cost'])
  }
}

async function readListed(): Promise<Shift[]> {
  const { business, team } = manager
  const read = await readShifts(business, range(), chosen)
  await nameEditors(team, read)
  return read
}

function renew(id: string, shift: Shift | null): void {
  if (isCrewShown()) return void renderTime()
  const isListed = shift && isInRange(shift, range()) && (!chosen || shift.worker === chosen)
  shifts = withShift(shifts, id, isListed ? shift : null)
  workOut()
  const line = lines.find(({ shift }) => shift.id === id)
  if (!line || !redrawRow(element('time'), id, shiftRow(line))) drawShifts()
}

function workOut(): void {
  lines = linesOf(shifts, manager.team, settingsOf(manager.business))
  showSums(sumOf(lines))
}

function showSums({ hours, cost, open }: Sum): void {
  showFigure('hours', fmtHrs(hours))
  showFigure('cost', money(cost))
  showFigure('onclock', open)
}

function drawShifts(): void {
  workOut()
  const empty = html`<tr data-nohit><td colspan="10">No time entries in this range.</td></tr>`
  draw(element('time'), lines.length ? html`${lines.map(shiftRow)}` : empty)
}

function showCrew(): void {
  drawCrew(crew)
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

function exportTimesheet({ currentTarget }: Event): void {
  void handOut(currentTarget as HTMLElement, 'No time entries to export.', (rows) =>
    downloadCSV('wrenfold-timesheet.csv', rows),
  )
}

function printTimesheet({ currentTarget }: Event): void {
  void handOut(currentTarget as HTMLElement, 'No time entries in this range to print.', (rows) =>
    WF._printTimesheet?.(rows, day('dateFrom'), day('dateTo'), manager.business),
  )
}

/** Hands on the shifts that the view is about. Those of the whole crew are read for it. */
function handOut(button: HTMLElement, none: string, give: (rows: Cell[][]) => unknown): Promise<unknown> {
  return busy(button, async () => {
    const { team, business } = manager
    const rules = settingsOf(business)
    const listed = isCrewShown() ? await readShifts(business, range()).catch(() => null) : shifts
    if (!listed) return toast('The shifts could not be read. Check your connection, then try again.')
    if (!listed.length) return toast(none)
    give(timesheet(linesOf(listed, team, rules), team, rules))
  })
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
