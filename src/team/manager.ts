import type { CLIENT_IDS } from '../business/constants'
import { draw, html } from '../core/html'
import { WF } from '../core/namespace'
import { $ } from '../core/page'
import { toast } from '../core/toast'
import { drawWhenShown } from '../core/views'
import { type RateCards, readRates } from './rates/cards'
import { nameEditors, readPaidTime, readShift, readTeam } from './reading'
import { type Ledger, nobody, type PaidShift, type Shift, type Team, withShift } from './team'

declare global {
  interface Window {
    /** Reads the business console's team anew and draws its views. */
    __reloadTeam?: () => Promise<void>
  }
}

/** The elements of a console's team views, by what they are for. A console may lack any of them. */
export type TeamIds = Partial<typeof CLIENT_IDS>

interface Manager {
  business: string
  ids: TeamIds
  /** Null when they could not be read. */
  rates: RateCards | null
  /** What the latest load read. */
  team: Team
}

export interface TeamView {
  /** Attaches the handlers. It runs for every business that is opened: attaching the same function again changes nothing. */
  wire?(): void
  /** Draws what the latest load read, and whatever else it reads for itself. */
  draw(): unknown
  /** The element that it draws into, where that takes long enough to wait until somebody looks. */
  place?: keyof TeamIds
  /** Draws what is new about one shift, which may be gone; without it all is drawn. */
  renew?(id: string, shift: Shift | null): void
}

/** The business whose team the page shows. The operator opens one after another, so whoever acts asks here, then. */
export let manager: Manager = { business: '', ids: {}, rates: new Map(), team: nobody }

/** An area joins the team's load by adding its view. */
export const views: TeamView[] = []

let latest = 0

/** Shows the team of a business in the elements that are named, and keeps it up to date from then on. */
export async function manageTeam(eid: string, ids: TeamIds): Promise<void> {
  manager = { business: eid, ids, rates: new Map(), team: nobody }
  if (ids === WF.CLIENT_IDS) window.__reloadTeam = load
  for (const list of lists()) draw(list, LOADING)
  for (const view of views) view.wire?.()
  await load()
}

/** Reads everything that the team's views show and draws them. It tells of its failures itself. */
export async function load(): Promise<void> {
  const { business } = manager
  const run = ++latest
  const [team, rates] = await Promise.all([
    readTeam(business).catch((error) => console.warn('The team could not be read:', error)),
    readRates(business),
  ])
  // A later one knows better, or shows another business.
  if (run !== latest) return
  if (!team) return showUnreadable()
  Object.assign(manager, { team, rates })
  await redraw()
}

/** Draws every view from what the latest load read. */
export function redraw(): Promise<unknown> {
  return Promise.all(views.map(drawSeen))
}

/** Every shift that was read for what people are owed, by the team that it belongs to. */
const ledgers = new WeakMap<Team, Promise<PaidShift[]>>()

/** The team with all the shifts there ever were. There may be tens of thousands, so they are read once somebody asks. */
export async function readLedger(): Promise<Ledger> {
  const { team, business } = manager
  if (!ledgers.has(team)) keepLedger(team, readPaidTime(business))
  return { ...team, allTes: await ledgers.get(team)! }
}

/** The same for what can't be done without it. Null, and a message, when it can't be read. */
export async function askLedger(): Promise<Ledger | null> {
  const ledger = await readLedger().catch(() => null)
  if (!ledger) toast('What people have earned could not be read. Check your connection, then try again.')
  return ledger
}

function keepLedger(team: Team, shifts: Promise<PaidShift[]>): void {
  ledgers.set(team, shifts)
  shifts.catch(() => ledgers.delete(team))
}

/** Shows a shift as it is stored after a change. There may be thousands of others, which nobody has to read again for it. */
export async function renewShift(id: string): Promise<void> {
  const { team } = manager
  let shift: Shift | null
  try {
    shift = await readShift(id)
  } catch {
    return load()
  }
  if (shift) await nameEditors(team, [shift])
  if (team !== manager.team) return
  team.recent = withShift(team.recent, id, shift)
  const renewed = ledgers.get(team)?.then((all) => withShift(all, id, shift))
  if (renewed) keepLedger(team, renewed)
  for (const view of views) if (view.renew) drawing(() => view.renew?.(id, shift))
  // What else shows hours stands in other views, and can wait until the press has been answered.
  setTimeout(() => {
    for (const view of views) if (!view.renew && team === manager.team) drawSeen(view)
  })
}

function drawSeen({ place, draw }: TeamView): unknown {
  return place ? drawWhenShown(element(place), () => drawing(draw)) : drawing(draw)
}

async function drawing(draw: () => unknown): Promise<void> {
  try {
    await draw()
  } catch (error) {
    reportError(error)
  }
}

/** What somebody of the team is called. */
export function nameOf(person: string | null | undefined): string {
  return manager.team.nameOf.get(person ?? '') ?? 'Worker'
}

/** The element that the console has for a purpose. */
export function element<Kind extends HTMLElement>(purpose: keyof TeamIds): Kind | null {
  return $<Kind>(manager.ids[purpose] ?? '')
}

/** A total of the team; one that could not be read is not 0. */
export function showFigure(purpose: keyof TeamIds, figure: string | number): void {
  const place = element(purpose)
  if (place) place.textContent = String(figure)
}

export const LOADING = html`${[72, 88, 64].map(
  (width) => html`<tr data-nohit><td colspan="12"><span class="sk" style="--w:${width}%"></span></td></tr>`,
)}`

function lists(): (HTMLElement | null)[] {
  return [element('workers'), element('time'), element('payroll'), element('payHist'), $('te-crew')]
}

const FIGURES = ['count', 'onclock', 'hours', 'cost', 'payrollOwing'] as const

/** Says in lists that they could not be read, and takes away figures that would stand for nothing. */
export function showUnreadable(where = lists(), figures: readonly (keyof TeamIds)[] = FIGURES): void {
  const text = 'Hours and pay rates could not be loaded, so no figures are shown. Reload to try again.'
  for (const list of where) draw(list, html`<tr data-nohit><td colspan="12" class="bad">${text}</td></tr>`)
  for (const purpose of figures) showFigure(purpose, '—')
}
