import type { CLIENT_IDS } from '../business/constants'
import { draw, html } from '../core/html'
import { WF } from '../core/namespace'
import { $ } from '../core/page'
import { drawWhenShown } from '../core/views'
import { type RateCards, readRates } from './rates/cards'
import { readTeam, rereadShift } from './reading'
import { nobody, type Team } from './team'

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
  /** Draws what the latest load read. */
  draw(): void
  /** The element that it draws into, where that takes long enough to wait until somebody looks. */
  place?: keyof TeamIds
  /** Draws what is new about one shift; without it all is drawn. */
  renew?(shift: string): void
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
  redraw()
}

/** Draws every view from what the latest load read. */
export function redraw(): void {
  for (const view of views) drawSeen(view)
}

/** Shows a shift as it is stored after a change. There may be thousands of others, which nobody has to read again for it. */
export async function renewShift(id: string): Promise<void> {
  const { team } = manager
  try {
    await rereadShift(team, id)
  } catch {
    return load()
  }
  if (team !== manager.team) return
  for (const view of views) if (view.renew) drawing(() => view.renew?.(id))
  // What else shows hours stands in other views, and can wait until the press has been answered.
  setTimeout(() => {
    for (const view of views) if (!view.renew && team === manager.team) drawSeen(view)
  })
}

function drawSeen({ place, draw }: TeamView): void {
  if (place) drawWhenShown(element(place), () => drawing(draw))
  else drawing(draw)
}

function drawing(draw: () => void): void {
  try {
    draw()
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

const LOADING = html`${[72, 88, 64].map(
  (width) => html`<tr data-nohit><td colspan="12"><span class="sk" style="--w:${width}%"></span></td></tr>`,
)}`

function lists(): (HTMLElement | null)[] {
  return [element('workers'), element('time'), element('payroll'), element('payHist'), $('te-crew')]
}

function showUnreadable(): void {
  const text = 'Hours and pay rates could not be loaded, so no figures are shown. Reload to try again.'
  for (const list of lists()) draw(list, html`<tr data-nohit><td colspan="12" class="bad">${text}</td></tr>`)
  for (const purpose of ['count', 'onclock', 'hours', 'cost', 'payrollOwing'] as const) showFigure(purpose, '—')
}
