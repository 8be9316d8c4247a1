/*
 * Reads the site logs of the open project, newest first, and answers the buttons on their rows.
 * The rows that are read go to the held table, whose column functions turn each log into cells.
 * The data-do names written into those cells have to match the keys under respond, or a button
 * finds no handler.
 */
import { supa } from '../../../core/client'
import { fmtDate } from '../../../core/format'
import { html, type Markup } from '../../../core/html'
import { heldTable } from '../../../core/lists/held'
import { run } from '../../../shell/areas'
import { projects } from '../projects'
import { current } from './current'
import { openFile } from './files'
import { anew, asksToDelete, type RecordOf } from './records'
import { section } from './section'

type SiteLog = RecordOf<'site_logs'>

/**
 * Each field may be missing, so laborText has a fallback for every one of them.
 */
interface LaborLine {
  name?: string
  level?: string
  trade?: string
  hours?: number
  task?: string
}

/**
 * As the newest logs come first, a project with more than this many leaves out its oldest ones.
 */
const MOST = 60

const logs = heldTable<SiteLog>({
  body: 'log-list',
  called: 'daily logs',
  columns: [
    { head: 'Date', text: ({ log_date }) => fmtDate(log_date), cell: dayCell, as: 'ac-title date', sort: 'log_date' },
    { head: 'Work', text: ({ work_done }) => work_done, cell: workCell, as: 'ac-lead' },
    { head: 'Weather', text: ({ weather }) => weather ?? '', cell: ({ weather }) => html`${weather}`, as: 'ac-lead' },
    { head: '', cell: actionsCell },
  ],
  search: 'Filter daily logs…',
  empty: 'No daily logs yet. The crew lead submits these from the field app.',
})

/** What the crew lead filed from the site. The office reads, prints or deletes it. */
section<SiteLog>({
  id: 'jd-logs',
  list: 'log-list',
  unread: 'The daily logs of this project could not be loaded.',
  async read(job) {
    const read = supa.from('site_logs').select('*').eq('job_id', job)
    // The id settles the order among logs of the same day, so the cut at the limit falls on the
    // same rows each time.
    const { data, error } = await read.order('log_date', { ascending: false }).order('id').limit(MOST)
    // A failed query resolves with an error instead of rejecting, so it has to be thrown here.
    if (error) throw new Error(error.message)
    return data
  },
  table: logs,
  respond: {
    photo: (_log, { dataset }) => openFile(dataset.path!),
    open: anew('site_logs', (log) => run('_printSiteReportDoc', log, projects.business, current()?.name)),
    delete: asksToDelete('site_logs', 'daily log', ({ log_date }) => fmtDate(log_date)),
  },
})

function dayCell({ log_date, source }: SiteLog): Markup {
  return html`<div>${fmtDate(log_date)}${source === 'worker' && html` <span class="pill plain">Worker report</span>`}</div>`
}

function workCell(log: SiteLog): Markup {
  const { work_done, labor, photos, delay_detail, incident_detail } = log
  // Each line that isn't blank becomes a bullet: "Framing", an empty line and " Roof " give
  // Framing and Roof. Null work gives no lines, and the cell shows a dash.
  const work = (work_done ?? '').split('\n').flatMap((line) => line.trim() || [])
  const flags = [
    log.material_delay && html`<span class="pill">Material delay</span> `,
    log.safety_incident && html`<span class="pill overdue">Safety incident</span> `,
    log.inspection_passed && html`<span class="pill paid"><span class="pic">✓ </span>Inspection passed</span> `,
    log.change_request && html`<span class="pill unpaid">Change requested</span> `,
  ]
  return html`<div>${work.length ? html`<ul class="bullets">${work.map((line) => html`<li>${line}</li>`)}</ul>` : '—'}
    ${Array.isArray(labor) && labor.length > 0 && html`<small>${labor.map(laborText).join(' · ')}</small>`}
    ${photos?.map((path, at) => html`<button type="button" class="btn-pay" data-do="photo" data-path="${path}">Photo ${at + 1}</button> `)}
    ${flags}
    ${delay_detail && html`<small class="loss">Delay: ${delay_detail}</small>`}${incident_detail && html`<small class="loss">Incident: ${incident_detail}</small>`}</div>`
}

function actionsCell(): Markup {
  return html`<div class="acts"><button type="button" class="mini" data-do="open">Open</button>
    <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div>`
}

/**
 * Level Lead, trade Tile, 6 hours and task Floor for Ana give "Ana (Lead Tile) 6h · Floor".
 * Without level and trade the brackets go too.
 */
function laborText({ name, level, trade, hours, task }: LaborLine): string {
  const rank = [level, trade].filter(Boolean).join(' ')
  return `${name || 'Crew'}${rank && ` (${rank})`} ${hours ?? 0}h · ${task ?? ''}`
}
