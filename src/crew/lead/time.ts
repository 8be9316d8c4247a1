/*
 * Shows a lead the shifts of the crew, with what is doubtful about them, and lets the lead
 * approve, correct or print them. Each draw puts the shifts and the names into one shared object,
 * and the cells, the buttons and the printout read from there, not from the loaded data. Approving
 * goes through questions before anything is written, and the view is loaded again once a change
 * has been made. Hours are worked out with the crew's lunch settings throughout, so the table, the
 * questions and the paper agree.
 */
import { approveShown, mayApprove, readDoubled } from '../../business/approving'
import { workDate, workTime } from '../../business/calendar'
import { fmtHrs, hoursSoFar, LONG_SHIFT } from '../../business/hours'
import { whatIsApproved } from '../../business/hours-approval'
import { correctShift } from '../../business/time-card'
import { mapAddress } from '../../core/device/position'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fixed, fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { heldTable } from '../../core/lists/held'
import { $ } from '../../core/page'
import { distanceText } from '../../core/point'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { crew } from '../context'
import type { Shift } from '../shift'
import { leadView, load, nameIn, ofOthers } from './board'
import { isClean, isPending, summaryOf } from './shifts'

/** What the view shows. */
const shown = { shifts: [] as Shift[], nameOf: new Map<string, string>() }

/**
 * Reads the names of the last draw; somebody who isn't among them is called "Worker".
 */
const nameOf = ({ worker }: Shift) => shown.nameOf.get(worker!) ?? 'Worker'

/**
 * The columns take their figures from the shift at the time of drawing, so an open shift shows the
 * hours so far.
 */
const list = heldTable<Shift>({
  body: 'crewtime-list',
  called: 'time entries',
  exported: false,
  columns: [
    { head: 'Date', text: ({ clock_in }) => workDate(clock_in, crew.lunchCfg), as: 'date', sort: 'clock_in' },
    { head: 'Worker', cell: workerCell },
    { head: 'Work performed / task', cell: workCell, as: 'ac-lead' },
    { head: 'In', text: ({ clock_in }) => workTime(clock_in, crew.lunchCfg), as: 'num ac-third' },
    { head: 'Out', cell: outCell, as: 'num ac-third' },
    { head: 'Hrs', text: (shift) => fmtHrs(hoursSoFar(shift, crew.lunchCfg)), as: 'num ac-third' },
    { head: 'Location', cell: place, as: 'place' },
    { head: 'Status', cell: statusCell },
  ],
  search: 'Filter by worker…',
  empty: 'No crew time entries yet.',
  // Marks the whole row of a flagged shift, in addition to the pills in it.
  rowAs: ({ flagged_review }) => flagged_review && 'flagged',
})

/** The shifts of the crew, to be approved or put right before the office pays them. */
leadView({
  id: 'view-crewtime',
  unread: "Your crew's time could not be loaded.",
  wire() {
    $('ct-print')!.addEventListener('click', print)
  },
  // The shared object is filled before the list is shown, because the cells look up their names in
  // it.
  draw(data) {
    // Drops the lead's own shifts at the start, which keeps them out of the counts, the approvals
    // and the printout alike.
    const shifts = ofOthers(data.shifts)
    shown.shifts = shifts
    shown.nameOf = new Map([...data.people.keys()].map((id) => [id, nameIn(data, id)]))
    list.show(shifts)
    const summary = summaryOf(shifts, crew.lunchCfg)
    draw($('ct-summary'), summaryText(summary))
    const button = $<HTMLButtonElement>('ct-approve-clean')!
    // Equal numbers mean that all that is pending needs a look, or that nothing is pending. With 3
    // pending and 2 to review, the button offers the 1 that is left.
    button.hidden = summary.pending === summary.review
    draw(button, html`<span class="pic">✓ </span>Approve all clean (${summary.pending - summary.review})`)
  },
  respond: { approve, edit, clean: approveClean },
})

function summaryText({ pending, total, review, open }: ReturnType<typeof summaryOf>): Markup {
  const running = html`<b>${open}</b> still on the clock`
  // With nothing pending, people still on the clock are worth telling; without them the crew is
  // caught up.
  if (!pending) return open ? running : html`All caught up <span class="pic">✓</span>`
  return html`<b>${pending}</b> pending · <b>${total}</b> total${review > 0 && html` · <b>${review}</b> need review`}${open > 0 && html` · ${running}`}`
}

function workerCell(shift: Shift): Markup {
  // The worker's wish shows while the flag stands, so a settled shift no longer asks for a
  // correction even if the text is still stored.
  const { flagged_review, correction_notes, note, attested_at, unsigned_at } = shift
  return html`<div><b data-no-tr>${nameOf(shift)}</b>${flags(shift)}${
    flagged_review &&
    correction_notes &&
    html`<small class="wish" title="The worker asked you to fix this shift. Tap Edit to correct it — that resolves the flag.">Worker asked to fix: ${correction_notes}</small>`
  }${attested_at && html`<small>signed by the worker · ${fmtDate(attested_at)}</small>`}${unsigned_at && html`<small class="wish">Hours changed after the worker signed them</small>`}${note && html`<small class="said">${pictured(note)}</small>`}</div>`
}

function workCell({ task_notes }: Shift): Markup {
  return html`<span>${pictured(task_notes?.trim() || '—')}</span>`
}

/**
 * A shift without an end gets a pill in place of a time.
 */
function outCell({ clock_out }: Shift): Markup {
  return clock_out
    ? html`${workTime(clock_out, crew.lunchCfg)}`
    : html`<span><span class="pill sent">open</span></span>`
}

function statusCell(shift: Shift): Markup {
  const { approved } = shift
  // An approved shift loses the button to approve but can still be edited.
  return html`<div class="shift-state"><span class="pill ${approved ? 'paid' : 'unpaid'}">${approved ? html`<span class="pic">✓ </span>approved` : 'pending'}</span>
    <div class="acts">${isPending(shift) && html`<button type="button" class="mini" data-do="approve">Approve</button>`}
    <button type="button" class="mini" data-do="edit">Edit</button></div></div>`
}

function flags({ injured, hours_accurate, breaks_taken, flagged_review }: Shift): Markup[] {
  // Just a plain "no" counts; a question left unanswered is null or undefined and raises no doubt.
  // The same goes for the breaks below.
  const doubtful = hours_accurate === false
  // Each entry holds a condition, a label and a hint. "review" stands for a flag that neither an
  // injury nor doubtful hours explain: flagged with an injury gives "injury" alone, flagged
  // without breaks gives "no break" and "review".
  const found: [unknown, string, string][] = [
    [injured, 'injury', 'Worker reported an injury'],
    [doubtful, 'hrs?', 'Worker marked hours not accurate'],
    [breaks_taken === false, 'no break', 'No breaks taken'],
    [flagged_review && !injured && !doubtful, 'review', ''],
  ]
  // An empty array vanishes in flatMap, so what doesn't hold leaves no gap.
  return found.flatMap(([holds, label, hint]) =>
    holds ? html` <span class="pill overdue" title="${hint}">${label}</span>` : [],
  )
}

function place({ in_lat, in_lng, geo_distance, geo_flag }: Shift): Markup {
  // Compares with null, because 0 is a valid coordinate.
  if (in_lat == null || in_lng == null) return html`no GPS`
  // Worked out even when there is no distance; the line below then leaves it off.
  const distance = distanceText(Number(geo_distance)).replace(' ', '')
  return html`<a href="${mapAddress(`${in_lat},${in_lng}`)}" target="_blank" rel="noopener" title="Where this crew member clocked in — tap for map">${geo_flag ? 'off-site' : 'on-site'}${geo_distance != null && ` · ${distance}`}</a>`
}

async function approveClean(): Promise<void> {
  // Held on to through the waits below. A new draw may replace the shared list meanwhile, but what
  // is approved remains what the question listed.
  const clean = shown.shifts.filter((shift) => isClean(shift, crew.lunchCfg))
  // A failed read is told in the toast and leaves nothing in doubled, so the approval ends on the
  // next line.
  const doubled = await readDoubled(clean).catch(({ message }) => toast(`Couldn't approve: ${explain(message)}`))
  if (!doubled) return
  const sure = await openDialog({
    title: `Approve ${clean.length} clean time ${clean.length === 1 ? 'entry' : 'entries'}?`,
    note: `Open, over-long, or flagged shifts are left for you to review.\n\n${whatIsApproved(clean, shown.nameOf, crew.lunchCfg, doubled)}`,
    okText: 'Approve',
  })
  // The lunch is off their hours already, so the longest took a little over 16.
  if (sure && (await approveShown(clean, { isLong: true }))) await load()
}

/**
 * Approves one shift after up to two checks: the lead is asked about an unusually long one here,
 * and mayApprove decides on the rest. Either can stop it before anything is written.
 */
async function approve(id: string): Promise<void> {
  const shift = shown.shifts.find((one) => one.id === id)
  // The shift may have left the list since the button was drawn.
  if (!shift) return
  const hours = hoursSoFar(shift, crew.lunchCfg)
  const title = `This shift is ${fixed(hours, 1)} h — longer than a normal work day. Approve anyway?`
  const note = `${nameOf(shift)} · ${workDate(shift.clock_in, crew.lunchCfg)}`
  // The length is tested first, so no question comes up for a shift of exactly LONG_SHIFT hours or
  // less.
  if (hours > LONG_SHIFT && !(await openDialog({ title, note, okText: 'Continue' }))) return
  // The handler returns nothing, so a failed check counts as a no.
  const sure = await mayApprove(shift, nameOf(shift), crew.lunchCfg).catch(({ message }) => {
    toast(`Couldn't approve: ${explain(message)}`)
  })
  // The question about the length has been answered by now, hence isLong.
  if (sure && (await approveShown([shift], { isLong: true }))) await load()
}

async function edit(id: string): Promise<void> {
  const shift = shown.shifts.find((one) => one.id === id)!
  const changed = await correctShift(id, {
    actorId: crew.user.id,
    actorName: crew.profile.full_name,
    workerName: nameOf(shift),
    // A shift on somebody else's job keeps it.
    jobs: crew.jobs.filter((job) => crew.ledJobs.includes(job) || job.id === shift.job_id),
    place: crew.lunchCfg,
  })
  // Without a change the view keeps what it shows and needn't be read again.
  if (changed) await load()
}

/**
 * Prints all shifts of the last draw, not just those that a filter leaves visible.
 */
function print(): void {
  if (shown.shifts.length) void run('_printDoc', 'Crew time', record(shown.shifts))
  else toast('No crew time to print yet.')
}

function record(shifts: Shift[]): Markup {
  const heads = ['Worker', 'Date', 'In', 'Out', 'Hrs', 'Clock-in location', 'Status']
  return html`<h1>Crew time</h1><p>Printed ${fmtDate(new Date())} · ${shifts.length} shift${shifts.length !== 1 && 's'}</p>
    <table><thead><tr>${heads.map((head) => html`<th>${head}</th>`)}</tr></thead><tbody>${shifts.map(recordRow)}</tbody></table>`
}

function recordRow(shift: Shift): Markup {
  const { clock_in, clock_out, in_lat, in_lng, approved } = shift
  // Five decimals for each part. A missing one would turn into a number here too, which is why the
  // cell below tests both before it prints them.
  const coordinates = [in_lat, in_lng].map((part) => Number(part).toFixed(5)).join(', ')
  // The paper repeats the coordinates in figures, as a link can't be followed there.
  return html`<tr><td data-no-tr>${nameOf(shift)}</td><td class="whole">${workDate(clock_in, crew.lunchCfg)}</td><td class="whole">${workTime(clock_in, crew.lunchCfg)}</td>
    <td class="whole">${clock_out ? workTime(clock_out, crew.lunchCfg) : 'open'}</td><td>${fmtHrs(hoursSoFar(shift, crew.lunchCfg))}</td>
    <td>${place(shift)}${in_lat != null && in_lng != null && ` (${coordinates})`}</td><td>${approved ? 'approved' : 'pending'}</td></tr>`
}
