/*
 * Keeps the log of finished visits and passes on their records, on paper or by mail.
 * `readFinished` pairs each visit with its plan, `drawLog` turns the pairs into rows, and the
 * buttons of a row bring its pair back to `printRecord` or `sendSummary`. The printed document and
 * the letter are built by code from areas that are loaded later, so both paths go through the
 * loader before they use it.
 */
import { logAdmin } from '../../business/audit'
import { workDate } from '../../business/calendar'
import { emailOf } from '../../business/customers/customers'
import { notifyEmail } from '../../business/messages'
import { nameAmong, type Person } from '../../business/people/people'
import { settingsOf } from '../../business/settings'
import { ticksOf } from '../../business/visits/checklist'
import { dayOfVisit } from '../../business/visits/planned'
import { supa } from '../../core/client'
import { hydratePhotos } from '../../core/device/photos'
import { mapLink } from '../../core/device/position'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { pointOf } from '../../core/point'
import { fetchLaterAreas, run } from '../../shell/areas'
import { type Plan, plansOf, type Visit } from '../visits/plans'

/**
 * The plan is missing when the lookup by `schedule_id` finds none. Rows then show dashes, and the
 * mail dialog opens without an address.
 */
export interface Finished {
  record: Visit
  plan?: Plan
}

const LATEST = 100
const NOTICE_STAYS = 4000

/**
 * Takes the 100 latest by `visit_date`, the day the plan had set. The id settles ties, so that
 * visits of one day keep their order and the cut falls at the same place on each load.
 */
export async function readFinished(business: string): Promise<Finished[]> {
  const { data, error } = await supa
    .from('service_visits')
    .select('*')
    .eq('employer', business)
    .eq('status', 'done')
    .order('visit_date', { ascending: false })
    .order('id')
    .limit(LATEST)
  // The client hands errors back instead of throwing them, so one is thrown here to make the whole
  // load fail rather than show an empty log.
  if (error) throw new Error(error.message)
  const plans = await plansOf(data)
  return data.map((record) => ({ record, plan: plans[record.schedule_id] }))
}

export function drawLog(finished: Finished[], people: Person[]): void {
  const none = html`<tr data-nohit><td colspan="6">No completed visits yet.</td></tr>`
  const list = $('svc-done')!
  draw(list, finished.length ? html`${finished.map((visit) => finishedRow(visit, people))}` : none)
  // Of those who only look at the plans, nobody waits for a hundred photos.
  if (!$('svc-log')!.hidden) hydratePhotos(list)
}

/**
 * `completed_at` is empty for a visit that was marked done only on a later day, and then the day
 * of the visit stands in. Progress counts the ticks whose `d` is set: three of five reads 3/5, and
 * a record without a checklist array gets a dash.
 */
function finishedRow({ record, plan }: Finished, people: Person[]): Markup {
  const { id, completed_at, worker, checklist } = record
  const ticks = ticksOf(record)
  return html`<tr data-id="${id}">
    <td class="date">${completed_at ? workDate(completed_at, settingsOf(record.employer)) : fmtDate(dayOfVisit(record))}</td>
    <td class="ac-title" data-no-tr><b>${plan?.customer_name || '—'}</b></td>
    <td data-no-tr>${plan?.title || '—'}</td>
    <td data-no-tr>${nameAmong(people, worker, 'Worker') ?? '—'}</td>
    <td>${Array.isArray(checklist) ? html`<i data-ic=clipboard></i> ${ticks.filter(({ d }) => d).length}/${ticks.length}` : html`<span class="muted">—</span>`}</td>
    <td><div class="acts">${proof(record)}
      <button type="button" class="mini" data-do="log-record"><i data-ic=print></i>Record</button>
      <button type="button" class="mini" data-do="summary" title="Email this visit record to the customer / family"><i data-ic=mail></i>Send summary</button>
    </div></td>
  </tr>`
}

function proof({ photo, notes, lat, lng }: Visit): Markup {
  return html`${photo && html`<img data-photo-ref="${photo}" alt="Photo of the finished work" width="32" height="32">`}
    ${notes && html`<span class="pill plain" title="${notes}"><i data-ic=edit></i>notes</span>`}
    ${pointOf({ lat, lng }) && mapLink(lat, lng)}`
}

/**
 * Takes a row of the log as well as an upcoming visit, since both carry `record` and `plan`.
 * Without a record there is nothing to print, and it does nothing.
 */
export async function printRecord({ record, plan }: { record?: Visit; plan?: Plan }): Promise<void> {
  if (record) await run('_printVisitDoc', record, plan)
}

/** Mails the customer, or the family, what was done at a visit. */
export async function sendSummary({ record, plan }: Finished, button: HTMLElement): Promise<void> {
  // A failed lookup of the address only leaves the field empty, so the office can still type one
  // in. `save` later overwrites this variable, which lets the audit entry name the address that
  // was really used.
  let recipient = plan ? await emailOf(plan, plan.employer).catch(() => '') : ''
  const entered = await openDialog({
    title: 'Send visit summary',
    note: 'Emails the visit record — service, date, on-site time, checklist, photos and notes — to the customer or their family.',
    okText: 'Send',
    fields: [
      { name: 'to', label: 'Send to (email)', type: 'email', value: recipient, required: true },
      {
        name: 'note',
        label: 'Personal note (optional)',
        type: 'textarea',
        placeholder: 'e.g. Thanks again — see you next Tuesday.',
      },
    ],
    // Returning nothing means the mail went out; a returned text says why it did not.
    async save({ to, note }) {
      recipient = to.trim()
      // Has to come before the next line, which takes for granted that `_visitSummaryEmailHtml`
      // has been registered.
      await fetchLaterAreas()
      const letter = await WF._visitSummaryEmailHtml!(record, plan, recipient)
      // A note of blanks trims to an empty string, which adds nothing in front of the letter.
      const greeting = note.trim() && html`<p style="font-size:14px;white-space:pre-line">${note.trim()}</p>`
      const { ok, error } = await notifyEmail(recipient, letter.subject, `${greeting}${letter.html}`)
      if (ok) return
      return error
        ? `Couldn't send: ${explain(error)}`
        : "Couldn't send — check the email address and that email sending is configured."
    },
  })
  // Reached without an entry when the dialog was dismissed: then nothing is logged and the button
  // keeps its label.
  if (!entered) return
  logAdmin('visit_summary_sent', 'service_visit', record.id, recipient)
  // Setting `textContent` throws out the icon along with the words, so the nodes themselves are
  // kept and put back after four seconds.
  const label = [...button.childNodes]
  button.textContent = '✓ Sent'
  setTimeout(() => button.replaceChildren(...label), NOTICE_STAYS)
}
