/*
 * Draws the list of shifts for the office, with hours, cost, approval and whatever somebody should
 * look at. `showShifts` turns each `Line` into a `Listed` row and hands the rows to the held
 * table, which calls the cell functions below for each column. Those read the team and the
 * business from the shared `manager` while they draw, so both have to be set before rows are
 * shown. The buttons only name their action in `data-do`.
 */
import { timeOf, workDate, workTime } from '../../business/calendar'
import { type Break, breakMin, fmtHrs, geoBadge, restedToTheEnd, unendedBreak } from '../../business/hours'
import { approvesTime } from '../../business/managing'
import { settingsOf } from '../../business/settings'
import { mapLink } from '../../core/device/position'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { heldTable } from '../../core/lists/held'
import { element, manager, nameOf } from '../manager'
import type { Shift } from '../team'
import type { Line } from './lines'

/**
 * Repeats some fields of the shift at the top level, because a column's `sort` names a key of the
 * row itself and can't reach into `shift`.
 */
interface Listed extends Line {
  id: string
  /** What the list can be sorted by. */
  name: string
  clock_in: string
}

/**
 * A shift without a job asks for the empty id, finds nothing and gives undefined. The callers use
 * `?.` for that, so its Job and Foreman cells stay empty.
 */
const jobOf = ({ shift }: Line) => manager.team.jobById.get(shift.job_id ?? '')
const foremanOf = (line: Line) => manager.team.nameOf.get(jobOf(line)?.lead_worker ?? '')

/** The shifts with what the office has to know of them, and what it can do. */
const shifts = heldTable<Listed>({
  // A function, so that the element is looked up when the table asks for it and not while this
  // module loads.
  body: () => element('time'),
  called: 'time entries',
  exported: false,
  columns: [
    { head: 'Worker', cell: workerCell, sort: 'name' },
    {
      head: 'Date',
      text: ({ shift }) => workDate(shift.clock_in, settingsOf(manager.business)),
      as: 'date',
      sort: 'clock_in',
    },
    { head: 'In', text: ({ shift }) => workTime(shift.clock_in, settingsOf(manager.business)), as: 'time ac-third' },
    { head: 'Out', cell: outCell, as: 'time ac-third' },
    { head: 'Hours', cell: hoursCell, as: 'num ac-third', sort: 'hours' },
    { head: 'Cost', text: ({ cost }) => cost && money(cost), as: 'num cost', sort: 'cost' },
    { head: 'Job', text: (line) => jobOf(line)?.name, typed: true, as: 'job' },
    { head: 'Foreman', text: foremanOf, as: 'ac-off' },
    { head: 'Approved', cell: ({ shift }) => approval(shift), as: 'approval' },
    { head: 'Loc', cell: actionsCell },
  ],
  search: 'Search…',
  empty: 'No time entries in this range.',
  rowAs: ({ shift }) => shift.flagged_review && 'flagged',
})

export const mountShifts = shifts.mount

/**
 * The name is resolved here and kept in the row, while job, foreman and editor are looked up
 * during drawing. A worker's new name therefore shows only after another call.
 */
export function showShifts(lines: Line[]): void {
  shifts.show(
    lines.map((line) => {
      const { id, worker, clock_in } = line.shift
      return { ...line, id, name: nameOf(worker), clock_in }
    }),
  )
}

function workerCell({ shift, name }: Listed): Markup {
  return html`<div><b data-no-tr>${name}</b>${attention(shift)}${remarks(shift)}</div>`
}

function outCell({ shift: { clock_out } }: Line): Markup {
  if (!clock_out) return html`<span><span class="pill sent">on the clock</span></span>`
  return html`${workTime(clock_out, settingsOf(manager.business))}`
}

/** Breaks that take time off are told beside what is left. */
function hoursCell({ shift, hours }: Line): Markup {
  // Only an ended shift tells its breaks. The limit of 0.01 hours is 36 seconds: a break of 30
  // minutes shows as 0.5 hours, one of 30 seconds comes to 0.008 and is left out.
  const rested = shift.clock_out ? breakMin(shift) / 60 : 0
  return html`${fmtHrs(hours)}${rested > 0.01 && html`<small title="${breaksOf(shift)}">− ${fmtHrs(rested)} break</small>`}`
}

/**
 * Gives plain text and no markup, as it goes into a `title` attribute.
 */
function breaksOf({ breaks }: Shift): string {
  const place = settingsOf(manager.business)
  return (breaks ?? []).map((one) => `${workTime(one.start_time, place)} – ${workTime(one.end_time, place)}`).join(', ')
}

function actionsCell({ shift }: Line): Markup {
  return html`<div class="acts"><span class="where">${mapLink(shift.in_lat, shift.in_lng)}${geoBadge(shift)}</span>
    ${
      approvesTime() &&
      html`<button type="button" class="mini" data-do="edit">Edit</button>
    <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>`
    }</div>`
}

/** What the worker answered at clock-out, and what was noticed since. */
function attention({ injured, hours_accurate, breaks_taken, flagged_review, worker_added }: Shift): Markup[] {
  // The leading space keeps a pill apart from the name or pill before it.
  const pill = (label: string | Markup, title: string) =>
    html` <span class="pill overdue" title="${title}">${label}</span>`
  // The two answers are compared with false itself, as a question that nobody answered is null or
  // undefined and must not raise a pill.
  const pills = [
    injured && pill(html`<span class="pic">🩹 </span>injury`, 'Worker reported an injury on this shift'),
    hours_accurate === false && pill('hrs?', 'Worker said hours are NOT accurate'),
    breaks_taken === false && pill('no break', 'No breaks taken'),
  ].filter((one): one is Markup => Boolean(one))
  // The bare review pill is a last resort. A flagged shift with an injury shows just the injury,
  // and one that the worker added is left to the remark that `request` writes.
  const unexplained = flagged_review && !pills.length && !worker_added
  return unexplained ? [pill('review', 'Auto-flagged (e.g. ran past 12h)')] : pills
}

function remarks(shift: Shift): Markup {
  const { clock_out, correction_notes: wish, note, unsigned_at, edited_at, edited_by, task_notes, approved } = shift
  const editor = manager.team.nameOf.get(edited_by ?? '')
  // `request` shows the wish while it waits for an answer. When it gives null, the same text
  // appears further down as something said earlier, so the wish is printed once and not twice.
  const asked = request(shift, wish)
  return html`${asked}
    ${shift.attested_at && html`<small>signed by the worker · ${fmtDate(shift.attested_at)}</small>`}
    ${unsigned_at && html`<small class="wish" title="A signature holds for the hours that it was given for.${!approved && ' The worker is asked to sign again.'}">Hours changed after the worker signed them</small>`}
    ${wish && !asked && html`<small class="said" title="What was asked and answered about this shift">${pictured(wish)}</small>`}
    ${clock_out && !approved && unended(shift)}
    ${note && html`<small class="said" title="What was said when this shift began or was entered">${pictured(note)}</small>`}
    ${edited_at && html`<small title="This entry was manually adjusted by the office.">edited${editor && ` by ${editor}`} · ${fmtDate(edited_at)}</small>`}
    ${task_notes && html`<small class="said" title="Worker notes / adjustment reasons">${pictured(task_notes)}</small>`}`
}

/** What was punched and may be wrong, as nobody ended it in time. */
function unended(shift: Shift): Markup[] {
  // `remarks` calls this only for shifts that ended and aren't approved, so there is a clock-out
  // to compare with, and the hints go away with the approval.
  const place = settingsOf(manager.business)
  const rest = unendedBreak(shift)
  const since = workTime(rest?.start_time, place)
  const until = workTime(shift.punched_until, place)
  // Each entry is a condition, the text and its hint. All texts are built before a condition is
  // looked at, so `since` and `until` are worked out even where there is no such break or punch;
  // those entries are dropped below.
  const found: [unknown, string, string][] = [
    [restedToTheEnd(shift), `On a break from ${since} until the clock-out`, 'Edit says when it was over.'],
    [rest && !rest.end_time, `Break from ${since} never ended: no time comes off`, 'Edit says when it was over.'],
    [shift.punched_until, `Another phone or tablet went on until ${until}`, 'Look at what else they punched by then.'],
    ...breaksAfter(shift).map((one): [unknown, string, string] => {
      const [from, to] = [workTime(one.start_time, place), workTime(one.end_time, place)]
      // Without `punched_until` no other device went on, and the line is dropped even if a break
      // begins at or after the clock-out.
      return [shift.punched_until, `Its break from ${from} to ${to} takes no time off`, 'Another shift ran by then.']
    }),
  ]
  return found.flatMap(([holds, text, hint]) =>
    holds ? html`<small class="wish" title="${hint}">${text}</small>` : [],
  )
}

/** Those that another device punched after the end. */
function breaksAfter({ clock_out, breaks }: Shift): Break[] {
  // A break that begins at the very minute of the clock-out belongs here, too: with an end at
  // 15:00, one from 15:00 is listed and one from 14:59 isn't.
  return (breaks ?? []).filter(({ start_time }) => timeOf(start_time) >= timeOf(clock_out))
}

/**
 * The order matters: a shift that the worker added and nobody approved says so even without a flag
 * or a wish. Any other needs both the flag and the wish, and null tells `remarks` that nothing is
 * being asked now.
 */
function request({ worker_added, approved, flagged_review }: Shift, wish: string | null): Markup | null {
  if (worker_added && !approved) {
    return html`<small class="wish" title="The worker added this shift afterwards. It counts in hours and pay once you approve it.">Added by the worker: ${wish}</small>`
  }
  if (!flagged_review || !wish) return null
  return html`<small class="wish" title="The worker asked the office to fix this shift. Tap ✏️ Edit to correct it — that resolves the flag.">Worker asked to fix: ${wish}</small>`
}

/**
 * The clock-out is looked at first, so a running shift shows a dash and offers no button. Whoever
 * may not approve reads "pending" instead. An approver whose name isn't in the team is called
 * "office".
 */
function approval({ clock_out, approved, approved_by, approved_at }: Shift): Markup {
  if (!clock_out) return html`—`
  if (!approved)
    return approvesTime() ? html`<button type="button" class="mini" data-do="approve">Approve</button>` : html`pending`
  const by = approved_by && `by ${manager.team.nameOf.get(approved_by) ?? 'office'}`
  const at = approved_at && ` · ${fmtDate(approved_at)}`
  return html`<span><span class="pill paid"><span class="pic">✓ </span>approved</span>${(by || at) && html`<small>${by}${at}</small>`}</span>`
}
