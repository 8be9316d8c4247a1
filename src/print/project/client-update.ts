/*
 * Gathers a project's last seven days into one piece of markup that serves both paper and mail.
 * clientUpdate reads everything side by side, lets weekOf shorten the logs, and throws if the
 * project, its logs or its shifts can't be read. Printing and mailing both catch that with
 * tellUnread and stop, so no half-filled update goes out. Mailing also asks for the address first,
 * because the address decides the language, and stores it after a successful send.
 */
import { workDate } from '../../business/calendar'
import { emailOf } from '../../business/customers/customers'
import { fmtHrs, hrs } from '../../business/hours'
import { languageOf, notifyEmail } from '../../business/messages'
import { isAccepted } from '../../business/pay'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { today10, writeFor } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pageAll } from '../../core/reading'
import { toast } from '../../core/toast'
import { letterhead } from '../letterhead'
import { languageForOthers, PHOTOS_OF_MAILS, printForOthers, signedPhotos } from '../record'
import { signatureLines } from '../record-parts'
import { type SiteLog, weekOf } from './week'

/**
 * The logs are read newest first, so this limit cuts off the oldest ones.
 */
const MOST_LOGS = 14

/**
 * html is the text of body: the mail needs a string, the printer needs the markup.
 */
export interface ClientUpdate {
  biz: string
  html: string
  body: Markup
  customer: string
  jobName: string
}

/** What happened on a project within the last seven days, for its client: on paper, or mailed to an address. */
export async function clientUpdate(
  job: string,
  name: string | null | undefined,
  business: string,
  { to = '' } = {},
): Promise<ClientUpdate> {
  const now = new Date()
  // setDate changes a date in place, so the start is a copy and now stays the end of the week.
  const start = new Date(now)
  // A day below 1 rolls back into the month before: from 3 March, 3 - 7 = -4 gives 24 February in
  // a year without a leap day.
  start.setDate(start.getDate() - 7)
  // None of these reads needs another's result. If one of them rejects, the whole update does.
  // Logs are compared by calendar day and shifts by exact time, so the first gets a day and the
  // second the date itself.
  const [{ name: biz, header, settings }, project, logs, shifts, language] = await Promise.all([
    letterhead(business),
    readProject(job),
    readLogs(job, today10(start)),
    readShifts(job, business, start),
    to ? languageOf(to) : languageForOthers(),
  ])
  const { work, photos: paths, notes } = weekOf(logs)
  // weekOf has already cut the list, so only photos that will be shown are signed. Mails pass a
  // setting of their own; on paper undefined leaves signedPhotos to its default.
  const photos = await signedPhotos(paths, to ? PHOTOS_OF_MAILS : undefined)
  const { progress, phase, customer_name } = project
  const jobName = name || project.name || 'Project'
  // Kept within 0 and 100 because it is also the width of the bar: 130 becomes 100, and null or a
  // text that is no number becomes 0.
  const done = Math.min(100, Math.max(0, Number(progress) || 0))
  // Only accepted shifts count. Each has an end, since readShifts leaves out those still running.
  const hours = shifts.filter(isAccepted).reduce((sum, { clock_in, clock_out }) => sum + hrs(clock_in, clock_out), 0)
  // First and last day, in the reader's language; the second is used again as the day of sending.
  const week = [start, now].map((day) => writeFor(language, () => workDate(day, settings)))
  // A row with an empty value is skipped when the table is built, so a week without notes has no
  // such row. The hours are a text that is never empty, so 0 hours still show.
  const facts = [
    ['Progress', html`${bar(done)}<b>${done}%</b>${phase && ` · Phase ${phase}`}`],
    ['Hours on site this week', `${writeFor(language, () => fmtHrs(hours))} h`],
    ['Notes', notes.join(' · ')],
  ]
  // A mail comes on the business's paper already.
  const body = html`<div class="hdr">
      <div>${!to && header}<div class="muted">Weekly project update</div></div>
      <div class="muted r" data-no-tr>${jobName}<br>${week.join(' – ')}</div>
    </div>
    ${customer_name && html`<p class="muted">Prepared for <span data-no-tr>${customer_name}</span></p>`}
    <table style="border-collapse:collapse"><tbody>${facts.map(([label, value]) => value && fact(label as string, value))}</tbody></table>
    ${heading('Work completed this week')}
    ${work.length ? html`<ul>${work.map((line) => html`<li data-no-tr>${line}</li>`)}</ul>` : html`<p class="muted">No daily logs filed this week.</p>`}
    ${photos.length > 0 && html`${heading('Site photos')}<p>${photos.map((photo) => html`<img src="${photo}" alt="Site photo" style="max-width:100%;max-height:220px;margin:0 8px 8px 0"> `)}</p>`}
    ${signatureLines(html`Questions? Contact <span data-no-tr>${biz}</span>`, html`Update sent ${week[1]}`)}`
  return { biz, html: body.text, body, customer: customer_name ?? '', jobName }
}

// In a mail no stylesheet follows.
const heading = (text: string) => html`<h2 style="margin:24px 0 8px;font-size:1rem">${text}</h2>`
const fact = (label: string, value: unknown) =>
  html`<tr><th style="padding:7px 16px 7px 10px;text-align:left;vertical-align:top">${label}</th><td style="padding:7px 10px">${value}</td></tr>`

/**
 * Expects a share already brought within 0 and 100. The styles are inline so that the bar also
 * shows in a mail.
 */
function bar(done: number): Markup {
  return html`<div style="height:10px;max-width:260px;margin-bottom:6px;border-radius:5px;background:#e3e8ea"><div style="width:${done}%;height:10px;border-radius:5px;background:#2a9d8f"></div></div>`
}

export async function printClientUpdate(job: string, name: string | null | undefined, business: string): Promise<void> {
  // tellUnread returns nothing, so after a failure update is undefined and no window is asked for.
  const update = await clientUpdate(job, name, business).catch(tellUnread)
  if (update) await printForOthers(`${update.biz} — Weekly update`, () => update.body)
}

/** A client must not read that nothing was done because the office had no signal. */
function tellUnread(error: Error): void {
  toast(`The weekly update couldn't be put together: ${explain(error.message)}`)
}

/** Mails it to the client. Updates that go out by themselves later take the address from the project. */
export async function emailClientUpdate(job: string, name: string | null | undefined, business: string): Promise<void> {
  // Read before the dialog opens, since its field is filled from the project. clientUpdate reads
  // the project again for the content.
  const project = await readProject(job).catch(tellUnread)
  if (!project) return
  // Without an answer the address is typed.
  const known = project.weekly_update_email || (await emailOf(project, business).catch(() => ''))
  // The field starts with the address saved on the project, or else the customer's; the sender can
  // overwrite it.
  const entered = await openDialog({
    title: '📧 Email weekly update',
    note: "Send this project's weekly progress update to your client now. The address is saved so scheduled auto-sends can use it.",
    fields: [
      {
        name: 'email',
        label: 'Client email',
        type: 'email',
        required: true,
        value: known,
      },
    ],
    okText: 'Send update',
  })
  // A closed dialog and a blank address both end here, before anything is built or sent.
  const address = entered?.email.trim()
  if (!address) return
  const update = await clientUpdate(job, name, business, { to: address }).catch(tellUnread)
  if (!update) return
  const subject = `${update.biz} — Weekly update: ${update.jobName}`
  const { ok, error } = await notifyEmail(address, subject, update.html)
  if (!ok) {
    return toast(`Couldn't send: ${error || 'email not configured. Set RESEND_API_KEY on the send-email function.'}`)
  }
  // Comes after the check of the send, so an address that failed doesn't replace the saved one.
  await supa.from('jobs').update({ weekly_update_email: address }).eq('id', job)
  toast(`✓ Weekly update emailed to ${address}`)
}

/**
 * single() reports an error when no row matches, so a caller that gets past this has a project.
 */
async function readProject(job: string) {
  const columns = 'name, progress, phase, customer_id, customer_name, weekly_update_email, created_at'
  const { data, error } = await supa.from('jobs').select(columns).eq('id', job).single()
  if (error) throw new Error(error.message)
  return data
}

/**
 * The day given as since is included. The order matters twice: the limit keeps the newest logs,
 * and weekOf expects them first.
 */
async function readLogs(job: string, since: string): Promise<SiteLog[]> {
  const logs = supa.from('site_logs').select('*').eq('job_id', job).gte('log_date', since)
  const { data, error } = await logs.order('log_date', { ascending: false }).limit(MOST_LOGS)
  if (error) throw new Error(error.message)
  return data
}

/**
 * Read in pages, so a busy week isn't cut short. Ordering by id keeps the pages steady; without a
 * fixed order a shift could appear on two pages or on none. A shift counts by its start, so one
 * that began before since is left out entirely.
 */
function readShifts(job: string, business: string, since: Date) {
  return pageAll((from, to) =>
    supa
      .from('time_entries')
      .select('clock_in, clock_out, worker_added, approved')
      .eq('employer', business)
      .eq('job_id', job)
      .not('clock_out', 'is', null)
      .gte('clock_in', since.toISOString())
      .order('id')
      .range(from, to),
  )
}
