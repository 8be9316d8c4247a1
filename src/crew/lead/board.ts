import { offerAnew } from '../../core/controls'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup, safe } from '../../core/html'
import { keep, recall } from '../../core/memory'
import { $, setBadge } from '../../core/page'
import { toast } from '../../core/toast'
import { newsAt } from '../../core/up-to-date'
import { type Declared, type View, view } from '../../core/view'
import { crew } from '../context'
import { type Crew, readCrew } from './reading'
import { isPending } from './shifts'
import { isOpen, isUnverified } from './task-lists'

const views: View<Crew>[] = []
let reading: Promise<Crew> | undefined
let readAt = 0
/** Whoever goes from one view to the next sees one reading. */
const FRESH = 10_000

/** Declares one of the crew lead's views. They all show one reading. */
export function leadView(declared: Omit<Declared<Crew>, 'read' | 'blank'>): void {
  views.push(view({ ...declared, read: latest, blank: closeKept }))
}

/** Reads everything anew and draws it wherever somebody has been. */
export async function load(): Promise<void> {
  reading = undefined
  await Promise.all([count(), ...views.map((one) => one.load())])
}

/** Shows what waits for the lead beside the names of the views. */
export async function count(): Promise<void> {
  await latest().catch(() => {})
}

function latest(): Promise<Crew> {
  if (reading && readAt >= newsAt() && performance.now() - readAt < FRESH) return reading
  readAt = performance.now()
  const current = readCrew()
  reading = current
  current.then(
    (data) => reading === current && showCounts(data),
    // Whoever tries again asks again.
    () => reading === current && (reading = undefined),
  )
  return current
}

function showCounts({ shifts, changes, tasks }: Crew): void {
  setBadge('badge-crew', onTheClock(shifts).size)
  setBadge('badge-crewtime', ofOthers(shifts).filter(isPending).length)
  setBadge('badge-changes', changes.filter(({ status }) => /^pending_(field|client)$/.test(status)).length)
  setBadge('badge-crewdone', tasks.filter((task) => isOpen(task) || isUnverified(task)).length)
}

export function onTheClock(shifts: Crew['shifts']): Set<string | undefined> {
  return new Set(shifts.flatMap(({ worker, clock_out }) => (clock_out ? [] : worker)))
}

/** Nobody approves the own hours. */
export function ofOthers(shifts: Crew['shifts']): Crew['shifts'] {
  return shifts.filter(({ worker }) => worker !== crew.user.id)
}

export function nameIn({ people }: Crew, worker: string | null | undefined): string {
  const person = people.get(worker ?? '')
  return person?.full_name || person?.business || 'Worker'
}

export function jobName(job: string | null): string {
  return crew.ledJobs.find(({ id }) => id === job)?.name ?? ''
}

/** "Plumber · Journeyman", as far as it is known. */
export function tierIn({ people }: Crew, worker: string, between = ' · '): string {
  const person = people.get(worker)
  return [person?.trade, person?.level].filter(Boolean).join(between)
}

/** Lists that open with what this phone showed last: on site an answer takes its time. */
const KEPT = { 'crew-list': 'wf_crew_', 'crewopen-list': 'wf_crewopen_', 'crewdone-list': 'wf_crewdone_' }
type Kept = keyof typeof KEPT

export function showKept(list: Kept): void {
  const markup = recall(KEPT[list] + crew.user.id)
  if (markup) draw($(list), safe(markup))
}

/** Without an answer they can be looked at, and nothing done about them. */
function closeKept(): void {
  for (const list of Object.keys(KEPT)) {
    for (const button of $(list)?.querySelectorAll('button') ?? []) button.disabled = true
  }
}

export function drawKept(list: Kept, markup: Markup): void {
  draw($(list), markup)
  keepList(list)
}

/** Keeps what a list shows. */
export function keepList(list: Kept): void {
  // Photos would take the room that the clock needs.
  keep(KEPT[list] + crew.user.id, $(list)!.innerHTML.replace(/<img [^>]*>/g, ''))
}

/** Tells what kept a change from the records. Answers whether it was made. */
export async function isMade(
  write: PromiseLike<{ data: { id: string }[] | null; error: { message: string } | null }>,
  failed: string,
): Promise<boolean> {
  const answer = await write
  if (answer.error) toast(`${failed}: ${explain(answer.error.message)}`)
  return !answer.error && hasChanged(answer)
}

/** Offers the jobs that the person leads. */
export function offerLedJobs(id: string): void {
  const jobs = crew.ledJobs.map((job) => html`<option value="${job.id}">${job.name}</option>`)
  offerAnew($<HTMLSelectElement>(id)!, html`${jobs}`)
}
