import { supa } from '../../../core/client'
import { fmtDate } from '../../../core/format'
import { html, type Markup } from '../../../core/html'
import { mountListSearch } from '../../../core/lists/search'
import { run } from '../../../shell/areas'
import { projects } from '../projects'
import { current } from './current'
import { openFile } from './files'
import { anew, asksToDelete, type RecordOf } from './records'
import { section } from './section'

type SiteLog = RecordOf<'site_logs'>

interface LaborLine {
  name?: string
  level?: string
  trade?: string
  hours?: number
  task?: string
}

const MOST = 60

/** What the crew lead filed from the site. The office reads, prints or deletes it. */
section<SiteLog>({
  id: 'jd-logs',
  list: 'log-list',
  none: 'No daily logs yet. The crew lead submits these from the field app.',
  unread: 'The daily logs of this project could not be loaded.',
  async read(job) {
    const read = supa.from('site_logs').select('*').eq('job_id', job)
    const { data, error } = await read.order('log_date', { ascending: false }).order('id').limit(MOST)
    if (error) throw new Error(error.message)
    return data
  },
  row,
  respond: {
    photo: (_log, { dataset }) => openFile(dataset.path!),
    open: anew('site_logs', (log) => run('_printSiteReportDoc', log, projects.business, current()?.name)),
    delete: asksToDelete('site_logs', 'daily log', ({ log_date }) => fmtDate(log_date)),
  },
  wire: () => mountListSearch({ listId: 'log-list', placeholder: 'Filter daily logs…' }),
})

function row(log: SiteLog): Markup {
  const { id, log_date, source, work_done, labor, photos, delay_detail, incident_detail, weather } = log
  const work = (work_done ?? '').split('\n').flatMap((line) => line.trim() || [])
  const flags = [
    log.material_delay && html`<span class="pill">Material delay</span> `,
    log.safety_incident && html`<span class="pill overdue">Safety incident</span> `,
    log.inspection_passed && html`<span class="pill paid"><span class="pic">✓ </span>Inspection passed</span> `,
    log.change_request && html`<span class="pill unpaid">Change requested</span> `,
  ]
  return html`<tr data-id="${id}">
    <td class="ac-title date">${fmtDate(log_date)}${source === 'worker' && html` <span class="pill plain">Worker report</span>`}</td>
    <td class="ac-lead"><div>${work.length ? html`<ul class="bullets">${work.map((line) => html`<li>${line}</li>`)}</ul>` : '—'}
      ${Array.isArray(labor) && labor.length > 0 && html`<small>${labor.map(laborText).join(' · ')}</small>`}
      ${photos?.map((path, at) => html`<button type="button" class="btn-pay" data-do="photo" data-path="${path}">Photo ${at + 1}</button> `)}
      ${flags}
      ${delay_detail && html`<small class="loss">Delay: ${delay_detail}</small>`}${incident_detail && html`<small class="loss">Incident: ${incident_detail}</small>`}</div></td>
    <td class="ac-lead">${weather}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="open">Open</button>
      <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div></td>
  </tr>`
}

export function laborText({ name, level, trade, hours, task }: LaborLine): string {
  const rank = [level, trade].filter(Boolean).join(' ')
  return `${name || 'Crew'}${rank && ` (${rank})`} ${hours ?? 0}h · ${task ?? ''}`
}
