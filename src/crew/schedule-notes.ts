import { mapAddress, mapLink } from '../core/device/position'
import { dateFormat, readDate } from '../core/format'
import { draw, html, type Markup } from '../core/html'
import { $ } from '../core/page'
import { crew, type Job, today } from './context'

const DAY = 86_400_000

/** What the clock screen says about the days ahead and the work that has no date. */
export function showSchedule(): void {
  // What is done is neither ahead nor overdue.
  const dated = crew.myJobs.filter(
    ({ scheduled_date, work_done_at, settled }) => scheduled_date && !work_done_at && !settled,
  )
  const undated = crew.myJobs.filter(({ scheduled_date }) => !scheduled_date)
  dated.sort((one, other) => (one.scheduled_date! < other.scheduled_date! ? -1 : 1))
  draw(
    $('assigned-note'),
    html`${panel(html`Your schedule`, dated)}${panel(html`<i data-ic=location></i> <span class="pic">📌 </span>Assigned to you`, undated)}`,
  )
}

const days = dateFormat({ weekday: 'short', month: 'short', day: 'numeric' })

/** How the day of a job reads from today. */
function dayLabel(date: string, now = new Date()): { text: string; kind: 'today' | 'late' | 'later' } {
  const day = readDate(date)!
  const away = Math.round((day.getTime() - readDate(today(now))!.getTime()) / DAY)
  if (away < 0) return { text: 'Overdue', kind: 'late' }
  if (away === 0) return { text: 'Today', kind: 'today' }
  const text = away === 1 ? 'Tomorrow' : days.format(day)
  return { text, kind: 'later' }
}

/** The link to a job on the public map: its pin, or else its address. */
function _jmap({ lat, lng, address }: Job): Markup {
  if (lat != null && lng != null) return mapLink(lat, lng)
  if (!address) return html``
  return html`<a href="${mapAddress(address)}&api=1" target="_blank" rel="noopener"><i data-ic="location"></i><span class="pic">🗺 </span> Directions</a>`
}

function panel(title: Markup, jobs: Job[]): Markup {
  return html`${jobs.length > 0 && html`<section class="panel"><header><h2>${title}</h2></header><ul class="rows">${jobs.map(line)}</ul></section>`}`
}

const PILLS = { today: 'sent', late: 'overdue', later: 'draft' }

function line(job: Job): Markup {
  const day = job.scheduled_date && dayLabel(job.scheduled_date)
  return html`<li><div>${day && html`<span class="pill ${PILLS[day.kind]}">${day.text}</span>`}
    <b data-no-tr>${job.name}</b>${job.address && html`<small data-no-tr>${job.address}</small>`}</div>${_jmap(job)}</li>`
}
