import { draw, html } from '../../core/html'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { type View, view } from '../../core/view'
import { archivePanel, showOlder } from './archive'
import { dayPanel, type Panel } from './day'
import { monthName, monthPanel } from './month'
import type { Schedule } from './reading'

/** What the board has read last. */
let schedule: Schedule

export const ARCHIVE = 'archive'
const isDay = (key: string) => key.includes('-', 1)

/** What lies open under the week: a day, a month by its distance from this one, or the archive. Nothing does under the name "". */
const opened: View<Panel> = view<Panel>({
  id: 'sched-open',
  ofRecord: true,
  unread: 'The day or month that you opened could not be loaded.',
  async read(key) {
    if (!key) return { markup: html`` }
    if (key === ARCHIVE) return archivePanel(schedule)
    return isDay(key) ? dayPanel(key, schedule) : monthPanel(Number(key), schedule)
  },
  draw({ markup, follow }, place) {
    draw(place, markup)
    follow?.(place)
    WF._applyTerminology?.(place)
  },
  blank: (place) => place.replaceChildren(),
  respond: { older: showOlder },
})

export async function openUnderWeek(key: string): Promise<void> {
  const place = $('sched-open')!
  if (key && !place.hasChildNodes()) {
    draw(place, html`<section class="panel"><p class="note">Loading ${nameOf(key)}…</p></section>`)
  }
  const opening = opened.open(key)
  markOpened()
  await opening
  if (key) place.scrollIntoView({ block: 'start', behavior: 'smooth' })
}

function nameOf(key: string): string {
  if (key === ARCHIVE) return 'archived visits'
  return isDay(key) ? key : monthName(Number(key), schedule.today)
}

/** Shows it as it is now, after the board was read again. */
export function renewOpened(now: Schedule): void {
  schedule = now
  markOpened()
  if (opened.business) void opened.load()
}

function markOpened(): void {
  for (const cell of $('sched-week')!.querySelectorAll<HTMLElement>('[data-day]')) {
    cell.ariaPressed = String(cell.dataset.day === opened.business)
  }
}
