/*
 * Builds the report a customer gets of one visit, and prints or mails it. Both ways go through
 * jobReport, which reads the letterhead, attendant, photos, travel and earlier days side by side
 * and returns a label, the customer's name and a finished body; an address passed to it picks the
 * reader's language and the photo setting for mails. The helpers for earlier days, photos and
 * travel are exported, and they each take the job itself.
 */
import { logAudit } from '../../business/audit'
import { emailOf } from '../../business/customers/customers'
import { forReader, languageOf, notifyEmail } from '../../business/messages'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { fixed, writeFor } from '../../core/format'
import { html, type Markup, theirs } from '../../core/html'
import { WF } from '../../core/namespace'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { categoryLine } from '../documents/parts'
import { type Letterhead, letterhead } from '../letterhead'
import { languageForOthers, PHOTOS_OF_MAILS, printForOthers } from '../record'
import { type SeenOf, written } from '../record-parts'
import { photosOf } from './photos'
import { moment, timeBetween } from './time'

export type Job = SeenOf<'jobs'>

interface Report {
  arrival_notes?: string
  notes?: string
  materials?: string
  followup?: boolean
  followup_note?: string
}

export type EarlierDay = Database['public']['Tables']['job_days']['Row']

/**
 * Gives an empty object for a missing report, so that callers can unpack it without a test. It
 * serves jobs and earlier days alike.
 */
export const reportOf = ({ report }: Pick<Job, 'report'>): Report => report ?? {}

/**
 * The body is finished before printForOthers is called, as jobReport has already written times and
 * distances in the language for others.
 */
export async function printJobReport(job: Job, owner = job.employer): Promise<void> {
  const { label, whom, body } = await jobReport(job, owner)
  await printForOthers(['', label, whom && `— ${whom}`], () => body)
}

/** Mails it to the customer. True when it went out. */
export async function emailJobReport(job: Job, owner = job.employer): Promise<boolean> {
  const address = await emailOf(job, owner).catch(({ message }: Error) =>
    toast(`The client's email could not be read: ${explain(message)}`),
  )
  // An empty string means that the customer has no address on file. A failed read has shown its
  // own message above, and the next line ends both cases.
  if (address === '') toast("No email on the client's file — add one on the customer, then try again.")
  if (!address) return false
  const { label, whom, body } = await jobReport(job, owner, address)
  const [kind] = await forReader(address, [label])
  const { ok, error } = await notifyEmail(address, `${kind} — ${whom}`, body)
  // A mail that didn't go out is reported and ends here, so the audit entry and the "Sent" message
  // below stand for mails that were accepted.
  if (!ok) {
    toast(`Couldn't send: ${error || 'email not configured'}`)
    return false
  }
  // Not awaited: the answer to the caller doesn't wait for the log.
  void logAudit('job', 'report_emailed', job.id, `Visit report emailed to ${address}`)
  toast(`Sent ✓ — the visit report is on its way to ${address}.`)
  return true
}

/** What a customer gets of one visit to a job, on paper or mailed to an address. */
async function jobReport(job: Job, owner: string | null | undefined, to = '') {
  // Left as a promise on purpose of sharing: photosThere waits for it and so does the list below,
  // and the days are read once.
  const earlier = earlierDays(job)
  // A letterhead that can't be loaded doesn't stop the report. It goes on with an empty name and
  // empty settings.
  const [{ name, settings }, attendant, photos, { km }, days, language] = await Promise.all([
    letterhead(owner).catch(() => ({ name: '', settings: {} as Letterhead['settings'] })),
    attendantOf(job),
    photosThere(job, earlier, to ? PHOTOS_OF_MAILS : undefined),
    travelOf(job),
    earlier,
    to ? languageOf(to) : languageForOthers(),
  ])
  const at = (time: string | null | undefined) => writeFor(language, () => moment(time, settings))
  const label = WF._termText?.('Daily report') ?? 'Service report'
  // A setting of false wins over the pack's choice, because ?? passes on just when the setting is
  // null or undefined.
  const showsTravel = settings.report_show_travel ?? WF._packShowsTravel?.()
  const { arrival_notes, notes, materials, followup, followup_note } = reportOf(job)
  const { client_confirmed_at, en_route_at, arrived_at, work_done_at } = job
  // A row whose value is empty or false is skipped when the table is drawn. Travel of 0 km gives
  // false and leaves no row, while a missing customer, address or visit name shows a dash.
  const rows = [
    ['Visit #', job.visit_no],
    ['Customer', theirs(job.customer_name) || '—'],
    ['Address', theirs(job.address) || '—'],
    ['Visit', theirs(job.name) || '—'],
    ['Travel', showsTravel && km > 0 && writeFor(language, () => kilometres(km))],
    ['Agreed with client', at(client_confirmed_at)],
    ['En route', at(en_route_at)],
    ['Arrived', at(arrived_at)],
    ['Completed', at(work_done_at)],
    ['Time on site', timeBetween(arrived_at, work_done_at, [' h', ' min'])],
    ['Attended by', theirs(attendant)],
    ['Materials / extras', theirs(materials)],
  ]
  const kind = categoryLine(job)
  const body = html`<h2 style="margin:0;font-size:1.375rem">${label}</h2>
    ${kind && html`<p class="paid"><b>${kind}</b></p>`}<p class="muted" data-no-tr>${name}</p>
    <table style="border-collapse:collapse"><tbody>${rows.map(([fact, value]) => value && row(fact as string, value))}</tbody></table>
    ${told('Condition on arrival', arrival_notes)}${told('Work performed', notes)}
    ${followup && html`<p style="margin:20px 0;padding:10px 14px;border:2px solid #b45309;border-radius:6px"><b>⚠ Follow-up needed</b>${followup_note && html`: ${theirs(followup_note)}`}</p>`}
    ${photos.length > 0 && html`<div style="margin-top:20px">${photos}</div>`}
    ${days.map((day) => told(at(day.arrived_at ?? day.work_done_at) || 'Earlier', doneOn(day)))}`
  return { label, whom: job.customer_name || job.name || '', body }
}

/** The days on which somebody was there before and has finished, the latest first, for work that takes several. Some say so days later. */
export async function earlierDays({ id, day_id }: Job & { day_id?: string }): Promise<EarlierDay[]> {
  // A day counts as an earlier one once it has a finishing time; days merely planned or still
  // under way stay out.
  const done = supa.from('job_days').select('*').eq('job_id', id!).not('work_done_at', 'is', null)
  // Sorted by planned day and then by finishing time, both latest first. The visit record relies
  // on this order to find the last one of a day.
  const { data } = await done.order('scheduled_date', { ascending: false }).order('work_done_at', { ascending: false })
  // The crew sees the visit as it stood on that day.
  return (data ?? []).filter((day) => day.id !== day_id)
}

/** What the crew photographed there, on the day that is planned and on those before. */
export async function photosThere(job: Job, earlier: Promise<EarlierDay[]>, most?: number) {
  // The job itself comes first, then the earlier days, each with its photo from before ahead of
  // the one from after. The value in most is handed on with every photo to photoUrl as seconds; it
  // doesn't limit how many photos are shown.
  const taken = [job, ...(await earlier)]
  return photosOf(
    taken.flatMap(({ photo_before, photo_after }) => [
      [photo_before, 'Before'] as const,
      [photo_after, 'After'] as const,
    ]),
    most,
  )
}

/**
 * Notes and materials go on lines of their own. A day with neither still says 'Done', so its entry
 * isn't blank.
 */
export function doneOn(day: EarlierDay): string {
  const { notes, materials } = reportOf(day)
  return [notes, materials].filter(Boolean).join('\n') || 'Done'
}

// It also travels by mail, where no stylesheet follows.
const row = (label: string, value: unknown): Markup =>
  html`<tr><th style="padding:7px 10px;font-weight:normal;text-align:left;vertical-align:top">${label}</th><td style="padding:7px 10px"><b>${value}</b></td></tr>`

/**
 * Without text the empty value itself comes back, so no heading is left standing over nothing.
 */
const told = (heading: string, text: string | undefined) =>
  text && html`<h2 style="margin:20px 0 6px;font-size:1rem">${heading}</h2><p>${written(text)}</p>`

/**
 * Drops a decimal of zero: 12.04 becomes "12.0" and then "12 km", while 12.5 stays "12.5 km". The
 * \D matches a point or a comma, whichever the number is written with.
 */
export const kilometres = (km: number) => `${fixed(km, 1).replace(/\D0$/, '')} km`

/** The drives logged on the job, as far as this person may see them. */
export async function travelOf({ id }: Job) {
  const { data } = await supa.rpc('job_mileage', { p_job: id! })
  const drives = data ?? []
  // Drives with no amount or an unreadable one add 0.
  const sum = (part: 'km' | 'amount') => drives.reduce((total, drive) => total + (Number(drive[part]) || 0), 0)
  return { km: sum('km'), amount: sum('amount'), count: drives.length }
}

async function attendantOf({ report_by, client_confirmed_by, lead_worker, schedule_ack_by }: Job) {
  // The first one known is taken: who reported, then who confirmed with the client, then the lead
  // worker, then who acknowledged the schedule. With nobody known, no name is looked up.
  const person = report_by || client_confirmed_by || lead_worker || schedule_ack_by
  return person && (await supa.rpc('worker_name', { p_id: person })).data
}
