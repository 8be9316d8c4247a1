/*
 * Fills the labor rows of a daily report and reads them back. Clocked time entries become one row
 * for each crew member found in them, further rows can be appended by hand, and both kinds come
 * from the same markup. The rows on the page are the only store of what was entered: laborIn finds
 * the values by the names of the inputs, so markup and reading have to change together.
 */
import { TASK_CODES } from '../../business/constants'
import { byWorker, hoursOf } from '../../business/pay'
import { todayOf } from '../../business/pay-period'
import { supa } from '../../core/client'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { crew } from '../context'
import { nameIn, tierIn } from './board'
import type { Crew } from './reading'

/** What a daily report says of one person's work. */
export interface SiteLogLabor {
  /**
   * Null for a row without a person, which then goes by the name "Crew".
   */
  worker: string | null
  name: string
  /**
   * 0 where the input is empty or isn't a number.
   */
  hours: number
  task: string
  level: string | null
  trade: string | null
}

/** Counts the fillings: of two the later one stays. */
let fillings = 0

/** Lists who of a job's crew was there today, with the hours that they have clocked. */
export async function drFillLabor(job: string, data: Crew): Promise<void> {
  const place = $('dr-labor')!
  // If job A is filling as number 1 when job B starts number 2, A's answer finds 1 against 2 and
  // is dropped.
  const filling = ++fillings
  draw(place, html`<p class="note">Loading crew hours…</p>`)
  const { from, to } = todayOf(crew.lunchCfg)
  // A shift counts by its start: one that began before `from` is left out, even if it ran on into
  // the day.
  const { data: read, error } = await supa
    .from('time_entries')
    .select('worker, clock_in, clock_out, breaks, worker_added, approved')
    .eq('job_id', job)
    .gte('clock_in', from.toISOString())
    .lte('clock_in', to.toISOString())
    .order('clock_in')
  // Comes before the look at the error, so that an outdated failure can't replace the rows of a
  // later filling.
  if (filling !== fillings) return
  if (error) {
    const text = 'Crew hours could not be loaded, so none were added. Reload before billing this.'
    return draw(place, html`<p class="msg err">${text}</p>`)
  }
  const people = data.onJob.get(job) ?? []
  // Whoever clocked in on the job without being on its crew gets no row.
  const present = [...byWorker(read)].filter(([worker]) => people.includes(worker))
  const hours = present.map(([worker, shifts]) => [worker, hoursOf(shifts, crew.lunchCfg).toFixed(2)] as const)
  // With nobody clocked in there is still one row to fill in: the first of the crew, or no person
  // at all, with the hours left empty.
  const rows = hours.length ? hours : [[people[0] ?? '', ''] as const]
  draw(place, html`${rows.map(([worker, worked]) => laborRowHtml(job, data, worker, worked))}`)
}

export function addLaborRow(job: string, data: Crew): void {
  const place = $('dr-labor')!
  // Built apart and then appended, so the rows already there keep what was typed into them.
  const row = document.createElement('template')
  draw(row, laborRowHtml(job, data, data.onJob.get(job)?.[0] ?? ''))
  place.append(row.content)
  place.querySelector<HTMLElement>('.labor:last-child select')?.focus()
}

function laborRowHtml(job: string, data: Crew, chosen: string, hours = ''): Markup {
  const people = data.onJob.get(job) ?? []
  const option = (worker: string) => {
    const tier = tierIn(data, worker)
    return html`<option value="${worker}"${worker === chosen && html` selected`}>${nameIn(data, worker)}${tier && ` · ${tier}`}</option>`
  }
  return html`<div class="labor">
    <select name="worker" aria-label="Crew member">${people.length ? people.map(option) : html`<option value="">(no crew)</option>`}</select>
    <input name="hours" aria-label="Hours" min="0" max="24" placeholder="hrs" inputmode="decimal" value="${hours}">
    <select name="task" aria-label="Task">${TASK_CODES.map((code) => html`<option>${code}</option>`)}</select>
    <button type="button" class="btn quiet icon-only" data-unlist title="Remove" aria-label="Remove"><i data-ic=trash></i></button>
  </div>`
}

/** What was entered; rows without anybody and without hours say nothing. */
export function laborIn(data: Crew): SiteLogLabor[] {
  const rows = [...document.querySelectorAll<HTMLElement>('#dr-labor .labor')].map((row) => {
    const of = (name: string) => row.querySelector<HTMLInputElement>(`[name="${name}"]`)!.value
    const worker = of('worker') || null
    const person = data.people.get(worker ?? '')
    return {
      worker,
      name: worker ? nameIn(data, worker) : 'Crew',
      hours: Number(of('hours')) || 0,
      task: of('task'),
      level: person?.level ?? null,
      trade: person?.trade ?? null,
    }
  })
  // Without a person, 3 hours stay as "Crew" and 0 hours are dropped. A row with a person stays
  // even at 0 hours.
  return rows.filter(({ worker, hours }) => worker || hours > 0)
}
