import { timeNote } from '../../business/calendar'
import { fmtHrs } from '../../business/hours'
import { approvesTime } from '../../business/managing'
import { settingsOf } from '../../business/settings'
import { money, writeFor } from '../../core/format'
import { draw } from '../../core/html'
import { makeButton } from '../../core/label'
import { type Cell, downloadCSV } from '../../core/lists/csv'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { element, LOADING, manager, nameOf, refresh, renewShift, showFigure, teamView } from '../manager'
import { drawSettings, wireSettings } from '../payroll/settings'
import { knowShifts, readCrewTime, readShifts } from '../reading'
import { type Range, type Shift, type Team, withShift } from '../team'
import { approve, edit, remove } from './approval'
import { bulkApprove } from './bulk'
import { drawCrew } from './crew'
import {
  _teAgg,
  type CrewTime,
  daysBetween,
  isInRange,
  type Line,
  linesOf,
  type Sum,
  sumOf,
  timesheet,
  total,
} from './lines'
import { mountShifts, showShifts } from './table'

/** What a range of days holds: what each of the crew worked, or one person's shifts, or everybody's. */
interface Time {
  team: Team
  crew?: CrewTime[]
  shifts: Shift[]
}

/** Whose shifts are listed; nobody chosen means everybody's. */
let chosen: string | null = null
let business = ''

/** There is a list of the crew, and nobody was chosen in it. */
const isCrewShown = () => Boolean($('te-roster')) && !chosen

/** A console with a crew list begins there and shows the shifts of whoever is chosen; the others list everybody's. */
const time = teamView<Time>({
  list: 'time',
  figures: ['onclock', 'hours', 'cost', 'count'],
  blank: (row) => draw($('te-crew'), row),
  wire,
  read: readRange,
  draw: drawTime,
  renew,
  respond: {
    person: (worker) => choose(worker),
    crew: () => choose(null),
    approve: (id, { shifts }) => approve(shifts.find((shift) => shift.id === id)!),
    edit,
    delete: (id, { shifts }) => remove(shifts.find((shift) => shift.id === id)!),
    'approve-all': () => bulkApprove(range(), manager.team.nameOf.get(chosen ?? ''), () => turnTo(null)),
    export: () =>
      handOut('No time entries to export.', (rows) => downloadCSV('wrenfold-timesheet.csv', writeFor('en', rows))),
    print: () =>
      handOut('No time entries in this range to print.', (rows) =>
        run('_printTimesheet', rows(), day('dateFrom'), day('dateTo'), manager.business),
      ),
  },
})

function wire(): void {
  mountShifts()
  element('dateFrom')?.addEventListener('change', list)
  element('dateTo')?.addEventListener('change', list)
  $('te-search')?.addEventListener('input', time.redraw)
  wireSettings()
  const csv = element('csvBtn')
  if (!csv) return
  csv.dataset.do = 'export'
  addButton('print', 'print', '📄 Open timesheet', csv)
  if (approvesTime()) addButton('bulkappr', 'approve-all', '✓ Bulk approve period', csv)
}

/** A button of the same make behind another one. */
function addButton(name: string, does: string, label: string, neighbour: HTMLElement): void {
  const button = makeButton(label, neighbour.className)
  button.id = `${manager.ids.csvBtn}-${name}`
  button.dataset.do = does
  neighbour.after(button)
}

/** Lists one person's shifts, or goes back to the crew. */
async function choose(worker: string | null): Promise<void> {
  turnTo(worker)
  const panel = $('time-panel')
  if (panel && panel.getBoundingClientRect().top < 0) panel.scrollIntoView()
  await list()
}

let listing: Promise<void> | undefined

function list(): Promise<void> {
  listing = time.load()
  return listing
}

function turnTo(worker: string | null): void {
  // Another person's shifts would be taken for theirs.
  if (worker !== chosen) draw(element('time'), LOADING)
  chosen = worker
  const crew = $('te-roster')
  if (!crew) return
  const table = document.querySelector<HTMLElement>('#time-panel .te-scroll')!
  crew.hidden = $('te-find')!.hidden = Boolean(worker)
  table.hidden = $('te-back')!.hidden = !worker
  $('te-back')!.querySelector('h3')!.textContent = nameOf(worker)
}

/** There may be tens of thousands of shifts: the crew's list needs none. */
async function readRange(team: Team): Promise<Time> {
  // Whoever reviews somebody's shifts goes on with them while others punch. Another business begins with its crew.
  if (manager.business !== business) turnTo(null)
  business = manager.business
  if (isCrewShown()) return { team, crew: await readCrewTime(manager.business, range()), shifts: [] }
  return { team, shifts: await readListed(team, chosen) }
}

async function readListed(team: Team, worker?: string | null): Promise<Shift[]> {
  const shifts = await readShifts(manager.business, range(), worker)
  await knowShifts(team, shifts)
  return shifts
}

async function renew(id: string, data: Time): Promise<void> {
  const shift = await renewShift(id)
  const isListed = shift && isInRange(shift, range()) && (!chosen || shift.worker === chosen)
  data.shifts = withShift(data.shifts, id, isListed ? shift : null)
  time.redraw()
  void refresh('time')
}

function drawTime(data: Time): void {
  const { team, crew } = data
  showFigure('count', team.activeWk.length)
  drawZone()
  drawSettings()
  if (crew) showCrew(crew, team)
  else showShifts(workOut(data))
}

function drawZone(): void {
  const note = $('te-zone')
  const elsewhere = timeNote(settingsOf(manager.business))
  if (note) note.textContent = elsewhere
  if (note) note.hidden = !elsewhere
}

function showCrew(crew: CrewTime[], team: Team): void {
  const members = _teAgg(crew, team, settingsOf(manager.business))
  showSums(total(members.map(({ sum }) => sum)))
  drawCrew(members)
}

/** Shows the totals, too. */
function workOut({ shifts, team }: Time): Line[] {
  const lines = linesOf(shifts, team, settingsOf(manager.business))
  showSums(sumOf(lines))
  return lines
}

function showSums({ hours, cost, open }: Sum): void {
  showFigure('hours', fmtHrs(hours))
  showFigure('cost', money(cost))
  showFigure('onclock', open)
}

function range(): Range {
  return daysBetween(day('dateFrom'), day('dateTo'), settingsOf(manager.business))
}

function day(purpose: 'dateFrom' | 'dateTo'): string {
  return element<HTMLInputElement>(purpose)?.value ?? ''
}

/** Hands on the shifts that the view is about. Those of the whole crew are read for it. */
async function handOut(none: string, give: (rows: () => Cell[][]) => unknown): Promise<void> {
  // Somebody may just have been chosen.
  await listing
  const { crew, shifts, team } = time.data!
  const rules = settingsOf(manager.business)
  const listed = crew ? await readListed(team).catch(() => null) : shifts
  if (!listed) return toast('The shifts could not be read. Check your connection, then try again.')
  if (!listed.length) return toast(none)
  give(() => timesheet(linesOf(listed, team, rules), team, rules))
}
