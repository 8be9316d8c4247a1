/*
 * Fills the view of daily site logs and runs the form that files one for the day. Opening the form
 * puts a fresh object in `report`, and a submission holds on to that object, so it can tell
 * afterwards whether the form still belongs to it. Saving goes in a fixed order: photos, the log
 * that refers to them, then the change request if one was ticked. Since `filed` survives a failed
 * change request, the next press sends just the part that is left.
 */
import { busy, isBusy } from '../../core/busy'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { FormPage } from '../../core/lists/form-page'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { crew, today } from '../context'
import { photosLeft, storePhotos } from '../files'
import { leadView, load, offerLedJobs } from './board'
import { addLaborRow, drFillLabor, laborIn } from './labor'
import type { Crew, SiteLog } from './reading'
import { drawByJob, mountSiteForm, photosOf, resetSiteForm, tell } from './site-form'

let page: FormPage
/**
 * Replaced at each draw. The form's handlers read it when they run, so they work with the latest
 * reading and must not run before the first draw.
 */
let data: Crew

/** The report in the form: of which day, and whether it has been filed. */
let report = { day: '', filed: false, left: '' }

const value = (name: string) => $<HTMLInputElement>(`dr-${name}`)!.value.trim()
const ticked = (name: string) => $<HTMLInputElement>(`dr-${name}`)!.checked

/** What happened on site, day by day. */
leadView({
  id: 'view-logs',
  unread: 'Your daily logs could not be loaded.',
  wire(element) {
    page = mountSiteForm('dr', 'logs-list', 'New daily log', openDailyReport, submit)
    $('dr-project-sel')!.addEventListener('change', () => drFillLabor(value('project-sel'), data))
    $('dr-add')!.addEventListener('click', () => addLaborRow(value('project-sel'), data))
    // One listener on the container also serves the rows that are added later. The last row stays,
    // so there is one left to fill in.
    $('dr-labor')!.addEventListener('click', ({ target }) => {
      const isOnly = document.querySelectorAll('#dr-labor .labor').length === 1
      if (!isOnly) (target as Element).closest('[data-unlist]')?.closest('.labor')?.remove()
    })
    element.addEventListener('change', ({ target }) => {
      if (target instanceof HTMLInputElement && target.dataset.detail) showDetails()
    })
  },
  draw(read) {
    data = read
    offerLedJobs('dr-project-sel')
    drawByJob('logs-list', 3, 'New daily log', 'No daily logs yet.', ({ id }) =>
      read.logs.filter(({ job_id }) => job_id === id).map(row),
    )
  },
  respond: {
    new: (_id, _data, control) => {
      openDailyReport(control.dataset.job)
      page.open()
    },
  },
})

function row({ job_id, log_date, work_done, source, material_delay, safety_incident, weather }: SiteLog): Markup {
  return html`<tr data-of="${job_id}"><td class="date ac-title">${fmtDate(log_date)}</td>
    <td class="ac-lead"><div>${work_done?.split('\n')[0] || '—'}${source === 'worker' && html` <span class="pill plain">worker</span>`}
      ${material_delay && html` <span class="pill overdue">delay</span>`}${safety_incident && html` <span class="pill overdue">safety</span>`}</div></td>
    <td class="ac-lead">${weather}</td></tr>`
}

function openDailyReport(job?: string): void {
  // A new object rather than changed fields: a submission under way compares identities, and would
  // take the new report for its own if the old object were reused.
  report = { day: today(), filed: false, left: '' }
  resetSiteForm('dr', job)
  $('dr-date')!.textContent = fmtDate(report.day)
  // A submission whose change request failed leaves the fieldset disabled, with another text on
  // the button.
  $<HTMLFieldSetElement>('dr-report')!.disabled = false
  $('dr-send')!.textContent = 'Submit report'
  showDetails()
  say('dr-msg')
  void drFillLabor(value('project-sel'), data)
}

/** What a ticked flag asks for. */
function showDetails(): void {
  // Each box names in `data-detail` the id of its input, whose whole `.field` shows just while the
  // box is ticked.
  for (const box of document.querySelectorAll<HTMLInputElement>('#dr-form [data-detail]')) {
    $(box.dataset.detail!)!.closest<HTMLElement>('.field')!.hidden = !box.checked
  }
}

async function submit(): Promise<void> {
  const button = $('dr-send')!
  if (isBusy(button)) return
  const current = report
  // Photos take their time, and the form may be for another report by then.
  const [entered, change] = [reportIn(), changeIn()]
  say('dr-msg')
  // `fileReport` answers undefined on success, so `??` goes on to the change request; a text of
  // failure stops there. Without a change request the result is false, which counts as no fault
  // below.
  const file = async () => (await fileReport(current, entered)) ?? (change && (await fileChange(change)))
  const fault = await busy(button, file, 'Submitting…')
  if (current.filed) void load()
  if (fault && current.filed && current === report) {
    // Only the other part is still to be sent.
    $<HTMLFieldSetElement>('dr-report')!.disabled = true
    button.textContent = 'Send the change request again'
  }
  if (fault) return void tell('dr', page, current === report, fault, 'err')
  const sent = `Report submitted ✓ — sent to the office.${current.left}`
  if (!tell('dr', page, current === report, sent, current.left ? 'warn' : 'ok')) return
  // The check runs again when the time is up, as another report may have been opened meanwhile. A
  // warning about photos stays for 5 seconds, a plain success for 0.9.
  setTimeout(() => current === report && page.close(), current.left ? 5000 : 900)
}

/** What the form says of the day. Nobody can change a report afterwards, so other words are another one. */
function reportIn() {
  const labor = laborIn(data)
  // A ticked box with an empty text still sets its flag, with null as the detail. An unticked box
  // drops text left in its hidden input.
  const delay = ticked('delay') ? value('delay-detail') || null : null
  const incident = ticked('incident') ? value('incident-detail') || null : null
  return {
    id: uuid(),
    employer: crew.profile.employer ?? null,
    job_id: value('project-sel'),
    created_by: crew.user.id,
    // Also when it is sent the next morning.
    log_date: report.day,
    weather: value('weather'),
    work_done: linesIn(value('work')) || null,
    labor: labor.length ? labor : null,
    material_delay: ticked('delay'),
    safety_incident: ticked('incident'),
    inspection_passed: ticked('inspection'),
    change_request: ticked('change'),
    delay_detail: delay,
    delays: delay,
    incident_detail: incident,
    hazards: incident,
  }
}

/** The extra work that was asked for that day. */
function changeIn() {
  return (
    ticked('change') && {
      id: uuid(),
      employer: crew.profile.employer!,
      job_id: value('project-sel'),
      created_by: crew.user.id,
      status: 'pending_field',
      title: value('change-detail') || 'Client change request (from daily report)',
    }
  )
}

/** Answers what went wrong. A report that has been filed isn't filed again. */
async function fileReport(current: typeof report, entered: ReturnType<typeof reportIn>): Promise<string | undefined> {
  if (current.filed) return
  const files = photosOf('dr')
  // The photos go first, because the row stores what this returns.
  const photos = await storePhotos(files, entered.job_id, 'log')
  const { error } = await saveNew('site_logs', { ...entered, photos: photos.length ? photos : null })
  if (error) return `Couldn't submit: ${explain(error.message)}`
  current.filed = true
  current.left = photosLeft(files, photos)
}

async function fileChange(change: Exclude<ReturnType<typeof changeIn>, false>): Promise<string | undefined> {
  const { error } = await saveNew('change_orders', change)
  if (!error) return
  return `Report submitted, but the change request didn't file (${explain(error.message)}) — send it again so the extra work still gets billed.`
}

function linesIn(text: string): string {
  // Two lines with stray blanks around them and an empty one between come out as two trimmed
  // lines. A text of blanks comes out empty, which `reportIn` turns into null.
  const lines = text.split('\n').map((line) => line.trim())
  return lines.filter(Boolean).join('\n')
}
