/*
 * Shows the queued writes of one person as two badges, one for refused entries and one for waiting
 * ones. Both are drawn from the store whenever updateSyncBadge runs; ids held by keepOffBadge are
 * skipped through a shared set. A click on the refused badge lists the reasons and, once
 * confirmed, removes those entries and draws again.
 */
import { openDialog } from '../dialog'
import { explain } from '../failure'
import { fmtMoment, fmtTime } from '../format'
import { draw, html, type Markup } from '../html'
import { $, noticeBoard } from '../page'
import { openedFor, personOnDevice } from '../person'
import { isOwn, isWaiting, type QueuedWrite } from './queue'
import { ZBQ } from './store'

/** Writes that are just being sent for the first time: not worth a word unless they fail. */
const underWay = new Set<string>()

export async function keepOffBadge<Result>(id: string, sending: Promise<Result>): Promise<Result> {
  underWay.add(id)
  // The id is released on failure too, and the caller still gets the rejection. Nothing is redrawn
  // here, so a failed write appears with the next updateSyncBadge.
  return sending.finally(() => underWay.delete(id))
}

/** Tells the person what waits on this device and what the database refused. Other people's writes are theirs to see. */
export async function updateSyncBadge(): Promise<void> {
  const writes = await ownWrites()
  const refused = writes.filter((write) => !isWaiting(write)).length
  // Each write counts once: of three with one refused, the badges say 1 and 2.
  const waiting = writes.length - refused
  const entries = refused > 1 ? 'entries were' : 'entry was'
  const refusedText = html`<i data-ic="warn"></i><span class="pic">⚠ </span>${refused} saved-offline ${entries} refused — tap to see why`
  const waitingText = html`<i data-ic="clock"></i><span class="pic">⏳ </span>${waiting} saved offline — ${personOnDevice() ? 'will sync when online' : 'sign in again to send'}`
  show('sync-refused', 'button', refused, refusedText)
  show('sync-badge', 'div', waiting, waitingText)
}

async function ownWrites(): Promise<QueuedWrite[]> {
  // With nobody signed in, openedFor decides whose writes are counted.
  const person = personOnDevice()?.id ?? openedFor
  return (await ZBQ.all()).filter((write) => isOwn(write, person) && !underWay.has(write.id))
}

function show(id: string, kind: 'button' | 'div', count: number, text: Markup): void {
  const existing = $(id)
  if (!count) existing?.remove()
  if (!count) return
  const badge = existing ?? document.createElement(kind)
  draw(badge, text)
  // A badge that was there already has its id, place and click listener; adding the listener again
  // would open the dialog twice.
  if (existing) return
  badge.id = id
  if (kind === 'button') badge.addEventListener('click', explainRefused)
  // A dialog would take it along when it closes, and has its buttons there.
  document.body.appendChild(noticeBoard('sync-badges')).append(badge)
}

const NAMES = new Map([
  ['safety_ack', 'Signature under the safety briefing'],
  ['flha_ack', 'Signature under the hazard assessment'],
  ['purchase_orders', 'Material order'],
  ['work_orders', 'Work order'],
  ['crew_service_visits', 'Visit'],
  ['worker_visit_status', 'Stage of a visit'],
  ['worker_ack_schedule', 'Stage of a visit'],
  ['worker_visit_report', 'Report of a visit'],
  ['worker_tasks', 'Task'],
  ['callbacks', 'Callback'],
  ['worker_receive_material', 'Delivery'],
  ['chat_send', 'Message'],
  ['wh_scan_move', 'Stock movement'],
])

/** The person has to tell the office about it, which can't look it up. */
function whatIs({ table, payload: { clock_in, clock_out }, ts }: QueuedWrite): string {
  // A table without a name here becomes "Entry". Time entries are told by the hours in their
  // payload instead of the moment in ts.
  if (table !== 'time_entries') return `${NAMES.get(table) ?? 'Entry'} of ${fmtMoment(ts)}`
  return `Time entry of ${fmtMoment(clock_in)}${clock_out ? ` – ${fmtTime(clock_out)}` : ''}`
}

async function explainRefused(): Promise<void> {
  // Read anew at the click, as the queue may have changed since the badge was drawn.
  const refused = (await ownWrites()).filter((write) => !isWaiting(write))
  const reasons = refused.map((write) => `• ${whatIs(write)} — ${explain(write.rejected?.message ?? '')}`)
  const confirmed = await openDialog({
    title: "These weren't saved",
    note: `${reasons.join('\n')}\n\nThey did NOT reach the office. Tell your office, then remove them from this phone.`,
    okText: 'Remove from this phone',
    danger: true,
    cancelText: 'Keep for now',
  })
  if (!confirmed) return
  // Removes just the entries that the dialog listed. One refused while it was open stays in the
  // store and is counted by the redraw below.
  for (const { id } of refused) await ZBQ.remove(id)
  await updateSyncBadge()
}
