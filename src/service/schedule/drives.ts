import { draw, html, type Markup } from '../../core/html'
import { grouped } from '../../core/lists/grouped'
import { WF } from '../../core/namespace'
import { pointOf } from '../../core/point'
import type { Job } from './reading'
import { gapBetween, minutesOf } from './times'

type Route = { km: number; min: number | null } | null

declare global {
  interface Window {
    /** The routes that were asked for, those without an answer too. */
    __wfDriveCache?: Map<string, Route>
  }
}

/**
 * Puts the drive to each stop before it, and says in the head how many take longer than there is time for. Routes are asked for
 * one after another, so they come in while people read the day.
 */
export async function showDrives(panel: Element, jobs: Job[]): Promise<void> {
  let tight = 0
  for (const [from, to] of legsOf(jobs)) {
    const route = await routeBetween(from, to)
    if (!panel.isConnected) return
    if (!route?.min) continue
    const gap = gapBetween(from, to)
    const isTight = gap < route.min
    const card = panel.querySelector(`.stop[data-id="${CSS.escape(to.id)}"]`)
    card?.insertAdjacentHTML('beforebegin', driveRow(route.min, route.km, gap, isTight).text)
    if (isTight) draw(panel.querySelector('[data-tight]'), tightDrives(++tight))
  }
}

/** From each stop with a time and a place to the next one of the same person. */
function legsOf(jobs: Job[]): [from: Job, to: Job][] {
  const placed = jobs.filter((job) => job.lead_worker && pointOf(job) && minutesOf(job.scheduled_start_time) !== null)
  return [...grouped(placed, ({ lead_worker }) => lead_worker).values()].flatMap((round) => {
    round.sort((one, other) => minutesOf(one.scheduled_start_time)! - minutesOf(other.scheduled_start_time)!)
    return round.slice(1).map((job, at): [Job, Job] => [round[at]!, job])
  })
}

async function routeBetween(one: Job, next: Job): Promise<Route> {
  const routes = (window.__wfDriveCache ??= new Map())
  const [from, to] = [pointOf(one)!, pointOf(next)!]
  const key = `${from.lat},${from.lng}|${to.lat},${to.lng}`
  if (!routes.has(key) && WF.driveRoute) routes.set(key, await WF.driveRoute(from, to).catch(() => null))
  return routes.get(key) ?? null
}

function driveRow(min: number, km: number, gap: number, isTight: boolean): Markup {
  const room = isTight ? ` — only ${Math.max(0, gap)} min booked between these stops` : ` — ${gap} min gap`
  return html`<li class="drive${isTight && ' tight'}"><i data-ic=${isTight ? 'warn' : 'truck'}></i>${Math.round(min)} min drive · ${Math.round(km * 10) / 10} km${room}</li>`
}

function tightDrives(count: number): Markup {
  return html`<span class="pill overdue" title="The booked gap is shorter than the drive between stops"><span class="pic">⚠ </span>${count} tight drive${count > 1 && 's'}</span>`
}
