/*
 * Shows one visit in a dialog, in two steps. What the job already carries is drawn at once, with a
 * placeholder for the rest; then earlier days, photos, travel, billing, estimate and daily reports
 * are read side by side and drawn into that place together. From there the office can print the
 * record or correct an earlier day, after which the record is opened anew.
 */
import { settingsOf } from '../../business/settings'
import { supa } from '../../core/client'
import { fmtDate, money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { onlyLooks } from '../../core/looking'
import { showModal } from '../../core/modal'
import { WF } from '../../core/namespace'
import { hasView } from '../../core/page'
import { type RecordOf, written } from '../record-parts'
import {
  doneOn,
  type EarlierDay,
  earlierDays,
  type Job,
  kilometres,
  photosThere,
  printJobReport,
  reportOf,
  travelOf,
} from './job-report'
import { moment } from './time'

/**
 * Serves both as the view that hasView asks about and as the target of the link to the invoices,
 * so the two stay in step.
 */
const INVOICES = 'view-invoices'

/** Shows all that is known of one visit to a job, money included. */
export async function openVisitRecord(job: Job, owner = job.employer): Promise<void> {
  const { arrival_notes, notes, materials, followup, followup_note } = reportOf(job)
  // In the order in which a visit runs. A stage with a time is ticked; one without shows an empty
  // circle.
  const stages: [string, string | null | undefined][] = [
    ['Client agreed', job.client_confirmed_at],
    ['On the way', job.en_route_at],
    ['Arrived', job.arrived_at],
    ['Done', job.work_done_at],
  ]
  const facts = [
    ['Condition on arrival', arrival_notes],
    ['Work performed', notes],
    ['Materials / extras', materials],
  ]
  // Opened before anything is read, so the visit shows without waiting. The element marked
  // data-rest is looked up again at the end to take the remaining parts.
  const dialog = showModal(html`<section class="dlg record" id="__visitrec">
    <header><h2>${job.visit_no || 'Visit'}</h2><span class="pill ${job.work_done_at ? 'paid' : 'unpaid'}">${job.work_done_at ? 'done' : 'open'}</span></header>
    <p><b>${job.customer_name || job.name || '—'}</b><br><span class="muted">${[job.name, job.address].filter(Boolean).join(' · ')}</span></p>
    <ol class="visit-stages">${stages.map(([stage, at]) => html`<li class="${at && 'done'}">${at ? '✓' : '○'} ${stage}<small>${moment(at, settingsOf(owner ?? ''))}</small></li>`)}</ol>
    <dl>${facts.map(([label, text]) => text && html`<div><dt>${label}</dt><dd>${written(text)}</dd></div>`)}</dl>
    ${followup && html`<p class="visit-followup">⚠ Follow-up: ${followup_note || 'flagged'}</p>`}
    <div data-rest><b class="sk"></b></div>
    <footer><button type="button" class="btn quiet" data-cancel>Close</button>
      <button type="button" class="btn" data-print>${pictured('🖨 Print record')}</button></footer>
  </section>`)
  dialog.querySelector('[data-print]')!.addEventListener('click', () => printJobReport(job, owner))
  // One listener on the whole dialog, because the correction buttons and the link to the invoices
  // are drawn later, when the reads are done.
  dialog.addEventListener('click', ({ target }) => {
    const day = (target as Element).closest<HTMLElement>('[data-day]')?.dataset.day
    // A correction closes the record before the editor opens, and a followed link closes it so
    // that it doesn't cover the page it leads to.
    if (day || (target as Element).closest('a')) dialog.close()
    if (day) void correctReport(job, owner, day)
  })
  WF._applyTerminology?.()

  // The same promise goes to photosThere and into the list below, so that the days are read once
  // for both.
  const earlier = earlierDays(job)
  const [photos, travel, bill, estimate, logs, days] = await Promise.all([
    photosThere(job, earlier),
    travelOf(job),
    billing(job),
    estimateOf(job),
    dailyReports(job),
    earlier,
  ])
  // Of two who were there by turns on one day, the last one's can be corrected.
  const isLast = (day: EarlierDay) =>
    [job, ...days].find(({ scheduled_date }) => scheduled_date === day.scheduled_date) === day
  // The button needs an editor, a person who may do more than look, and the last turn of that
  // date. Of two turns on one date that ended at 11:00 and 16:00, the later gets it, since the
  // days come latest first. If the job itself is planned for that date, neither does, as it stands
  // ahead of them in the search.
  const before = days.map(
    (day) =>
      html`<div><dt>${moment(day.arrived_at ?? day.work_done_at, settingsOf(owner ?? ''))}</dt><dd>${written(doneOn(day))}${WF.editJobReport && !onlyLooks() && isLast(day) && correction(day.scheduled_date)}</dd></div>`,
  )
  draw(
    dialog.querySelector('[data-rest]'),
    html`${estimate && html`<p class="muted">From estimate ${estimate}</p>`}${before.length > 0 && html`<dl>${before}</dl>`}${logs}${photos}${travelled(travel)}${bill}`,
  )
}

/** The office corrects what was reported of an earlier day, and is back at the record. */
async function correctReport(job: Job, owner: Job['employer'], day: string): Promise<void> {
  // The editor is there whenever this runs, because the button leading here is drawn just when
  // WF.editJobReport exists. Opening the record again afterwards reads the earlier days afresh,
  // with the correction in them.
  await WF.editJobReport!(job as RecordOf<'jobs'>, undefined, undefined, day)
  await openVisitRecord(job, owner)
}

/**
 * The date in data-day is what the dialog's listener reads back to know which day to correct.
 */
const correction = (day: string | null) =>
  html` <button type="button" class="mini" data-day="${day}" title="Adjust the report (office edit)" aria-label="Adjust the report (office edit)"><i data-ic=edit></i></button>`

function travelled({ km, amount, count }: Awaited<ReturnType<typeof travelOf>>): Markup | false {
  // The amount is named when above zero and the number of drives from two on. Two drives of 12.5
  // km in all read "12.5 km travel", then the amount, then "2 drives".
  const parts = [amount > 0 && money(amount), count > 1 && `${count} drives`].filter(Boolean)
  return km > 0 && html`<p><b>${pictured(`🚗 ${kilometres(km)}`)}</b> travel${parts.map((part) => ` · ${part}`)}</p>`
}

/** Nobody who may not read invoices is told that a visit wasn't billed. */
async function billing({ id }: Job): Promise<Markup> {
  const { data, error } = await supa.rpc('job_invoices', { p_jobs: [id!] })
  // One job is asked for, and the first invoice returned is the one shown.
  const invoice = data?.[0]
  if (invoice) {
    const { number, amount, status } = invoice
    return html`<p><b>${pictured(`🧾 ${number || 'Invoice'}`)}</b>${!!amount && ` · ${money(amount)}`} <span class="pill ${status}">${status || 'draft'}</span>
      <br><a href="#${INVOICES}">Open in Invoices →</a></p>`
  }
  // Must come before the last line: after an error, or without the invoices view, an empty answer
  // doesn't prove that nothing was billed.
  if (error || !hasView(INVOICES)) return html`<p class="muted">Billing is handled by the office.</p>`
  return html`<p class="muted">Not billed yet — use the 🧾 button on the visit card when it's time.</p>`
}

/** What the crew filed at the end of its shifts there. Those of a project stand with it, too. */
async function dailyReports({ id }: Job): Promise<Markup | false> {
  const filed = supa.from('site_logs').select('log_date, work_done, incident_detail').eq('job_id', id!)
  // The latest 20 reports at most, newest first.
  const { data } = await filed.order('log_date', { ascending: false }).limit(20)
  if (!data?.length) return false
  // Work and incident go on lines of their own, the incident behind a warning sign; either may be
  // missing.
  const said = (work: string | null, issue: string | null) => [work, issue && `⚠ ${issue}`].filter(Boolean).join('\n')
  return html`<dl>${data.map(({ log_date, work_done, incident_detail }) => html`<div><dt>Daily report · ${fmtDate(log_date)}</dt><dd>${written(said(work_done, incident_detail))}</dd></div>`)}</dl>`
}

async function estimateOf({ source_estimate_id: id }: Job) {
  // With maybeSingle an estimate that isn't found gives null instead of an error, and the line
  // about it is left out.
  return id && (await supa.from('estimates').select('number').eq('id', id).maybeSingle()).data?.number
}
