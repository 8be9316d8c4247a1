import { CLIENT_IDS } from '../business/constants'
import { draw, html, type Markup } from '../core/html'
import { $ } from '../core/page'
import { newsAt } from '../core/up-to-date'
import { type Declared, type View, view, whenShown } from '../core/view'
import { drawWhenShown } from '../core/views'
import { knowShifts, readShift, readTeam } from './reading'
import { nobody, type Shift, type Team, withShift } from './team'

declare global {
  interface Window {
    /** Reads the business console's team anew and draws its views. */
    __reloadTeam?: () => Promise<void>
  }
}

/** The elements of a console's team views, by what they are for. A console may lack any of them. */
export type TeamIds = Partial<typeof CLIENT_IDS>

/** The business whose team the page shows. The operator opens one after another, so whoever acts asks here, then. */
export const manager = { business: '', ids: CLIENT_IDS as TeamIds, team: nobody }

/** What the hours of the crew are called on this page. */
export const timePart = () => (manager.ids === CLIENT_IDS ? 'Crew time' : 'Time entries')

/** The team's views, each with the list that it is about. */
const views: { list: keyof TeamIds; view: Pick<View<unknown>, 'open' | 'load'> }[] = []
let reading: Promise<Team> | undefined
let readAt = 0

/** Consoles stay open for days, and the crew goes on working. To read all that it ever worked takes a moment. */
const OLD = 5 * 60_000

interface TeamView<Data> extends Omit<Declared<Data>, 'id' | 'ofRecord' | 'unread' | 'read' | 'blank'> {
  /** Its list, which tells the view apart on every console. */
  list: keyof TeamIds
  /** Totals that stand for nothing while the team can't be read. */
  figures?: (keyof TeamIds)[]
  /** Shows in its other lists, too, that they could not be read. */
  blank?(row: Markup): void
  /** Reads what it shows beyond the team. */
  read(team: Team): Data | Promise<Data>
}

/** Declares one of the team's views. They all show one reading. */
export function teamView<Data>({ list, figures = [], read, blank, wire, ...declared }: TeamView<Data>): View<Data> {
  const own = view<Data>({
    ...declared,
    id: () => placeOf(list),
    ofRecord: true,
    unread: 'The latest hours and pay rates could not be loaded.',
    read: async () => read(await latest()),
    ...(wire && { wire }),
    blank() {
      if (element(list)?.matches('tbody')) draw(element(list), UNREADABLE)
      blank?.(UNREADABLE)
      for (const figure of figures) showFigure(figure, '—')
    },
  })
  join(list, own)
  return own
}

/** Opens and loads a view together with those of the team, and the console's own when somebody comes to it. */
export function join(list: keyof TeamIds, own: Pick<View<unknown>, 'open' | 'load'>): void {
  views.push({ list, view: own })
  whenShown(CLIENT_IDS[list], async (business) => {
    // It may be showing already: the module that declares it comes to its end first.
    await undefined
    turnTo(business, CLIENT_IDS)
    await own.open(business)
  })
}

/** What holds a list and all that belongs to it: a view, or on the operator's page one part of many. */
export function placeOf(list: keyof TeamIds): HTMLElement | null | undefined {
  return element(list)?.closest<HTMLElement>('.view, .managed')
}

/** Shows the team of a business in the elements that are named, and keeps it up to date from then on. */
export async function manageTeam(business: string, ids: TeamIds): Promise<void> {
  turnTo(business, ids)
  await Promise.all(views.map(({ list, view }) => element(list) && view.open(business)))
}

function turnTo(business: string, ids: TeamIds): void {
  if (business === manager.business && ids === manager.ids) return
  const isOther = Boolean(manager.business)
  Object.assign(manager, { business, ids, team: nobody })
  reading = undefined
  if (ids === CLIENT_IDS) window.__reloadTeam = load
  // What the lists show belongs to somebody else.
  if (isOther) for (const { list } of views) if (element(list)?.matches('tbody')) draw(element(list), LOADING)
}

/** Reads everything that the team's views show. */
export function load(): Promise<void> {
  reading = undefined
  return refresh()
}

/** The same for whoever needs to know the team as it is now, or to hear that it can't be read. */
export async function renewTeam(): Promise<Team> {
  reading = undefined
  const team = await latest()
  void refresh()
  return team
}

/** Shows anew what follows from the team, but for one view. Those that nobody looks at wait until somebody does. */
export async function refresh(renewed?: keyof TeamIds): Promise<void> {
  const others = views.filter(({ list }) => list !== renewed)
  await Promise.all(others.map(({ list, view }) => drawWhenShown(element(list), view.load)))
}

async function latest(): Promise<Team> {
  if (performance.now() - readAt > OLD || readAt < newsAt()) reading = undefined
  if (!reading) readAt = performance.now()
  const current = reading ?? readTeam(manager.business)
  reading = current
  try {
    const team = await current
    if (reading === current) manager.team = team
    return team
  } catch (error) {
    // Whoever tries again asks again.
    if (reading === current) reading = undefined
    throw error
  }
}

/** Reads a shift again that was changed; it may be gone. There may be thousands of others, which nobody has to read for it. */
export async function renewShift(id: string): Promise<Shift | null> {
  const { team } = manager
  const shift = await readShift(id)
  if (shift) await knowShifts(team, [shift])
  team.recent = withShift(team.recent, id, shift)
  return shift
}

/** What somebody of the team is called. */
export function nameOf(person: string | null | undefined): string {
  return manager.team.nameOf.get(person ?? '') ?? 'Worker'
}

/** The element that the console has for a purpose. */
export function element<Kind extends HTMLElement>(purpose: keyof TeamIds): Kind | null {
  return $<Kind>(manager.ids[purpose] ?? '')
}

/** A total of the team. */
export function showFigure(purpose: keyof TeamIds, figure: string | number): void {
  const place = element(purpose)
  if (place) place.textContent = String(figure)
}

const UNREADABLE = html`<tr data-nohit><td colspan="12" class="bad">Hours and pay rates could not be loaded, so no figures are shown. Reload to try again.</td></tr>`

export const LOADING = html`${[72, 88, 64].map(
  (width) => html`<tr data-nohit><td colspan="12"><span class="sk" style="--w:${width}%"></span></td></tr>`,
)}`
