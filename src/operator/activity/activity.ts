import { fmtHrs, geoBadge, hrs } from '../../business/hours'
import { supa } from '../../core/client'
import { textIn } from '../../core/controls'
import { mapLink } from '../../core/device/position'
import { fmtDate, fmtTime, writeFor } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { downloadCSV } from '../../core/lists/csv'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'

interface Shift {
  id: string
  worker_name: string | null
  client: string | null
  job: string | null
  clock_in: string
  clock_out: string | null
  in_lat: number | null
  in_lng: number | null
  geo_flag: boolean | null
  geo_distance: number | null
}

interface Activity {
  workers: number
  shifts: Shift[]
}

const activity = view<Activity>({
  id: 'view-activity',
  ofRecord: true,
  unread: 'The activity could not be loaded.',
  async read() {
    const from = textIn('act-from')
    const to = textIn('act-to')
    const { data, error } = await supa.rpc('platform_shifts', {
      p_from: from ? new Date(`${from}T00:00`).toISOString() : undefined,
      p_to: to ? new Date(`${to}T23:59:59`).toISOString() : undefined,
    })
    if (error) throw new Error(error.message)
    return data as unknown as Activity
  },
  draw({ workers, shifts }) {
    $('act-workers')!.textContent = String(workers)
    $('act-onclock')!.textContent = String(shifts.filter(({ clock_out }) => !clock_out).length)
    $('act-count')!.textContent = String(shifts.length)
    const none = html`<tr data-nohit><td colspan="8">No activity in this range.</td></tr>`
    draw($('act-list'), shifts.length ? html`${shifts.map(row)}` : none)
  },
  blank: () => $('act-list')!.replaceChildren(),
  wire() {
    for (const day of ['act-from', 'act-to']) $(day)!.addEventListener('change', () => activity.load())
  },
  respond: { export: (_id, { shifts }) => save(shifts) },
})

/** Who clocked in for which business, the latest first. */
export function startActivity(): void {
  lazyView('act-list', () => activity.open(''))
}

/** On the clock, breaks included; of an open shift those so far. */
const hoursOf = ({ clock_in, clock_out }: Shift) => hrs(clock_in, clock_out ?? Date.now())

function row(shift: Shift): Markup {
  const { worker_name, client, clock_in, clock_out, job, in_lat, in_lng } = shift
  return html`<tr>
    <td class="ac-title"><b data-no-tr>${worker_name || 'Worker'}</b></td>
    <td class="ac-lead" data-no-tr>${client || '—'}</td>
    <td class="date" data-label="Date">${fmtDate(clock_in)}</td>
    <td class="time ac-third" data-label="In">${fmtTime(clock_in)}</td>
    <td class="time ac-third" data-label="Out">${clock_out ? fmtTime(clock_out) : html`<span><span class="pill paid">on the clock</span></span>`}</td>
    <td class="num ac-third" data-label="Hours">${fmtHrs(hoursOf(shift))}</td>
    <td data-label="Job" data-no-tr>${job || '—'}</td>
    <td data-label="Location"><span>${in_lat === null ? '—' : mapLink(in_lat, in_lng)} ${geoBadge(shift)}</span></td></tr>`
}

const HEADS = ['Worker', 'Client', 'Date', 'In', 'Out', 'Hours', 'Job', 'Lat', 'Lng']

function save(shifts: Shift[]): void {
  if (!shifts.length) {
    toast('Nothing to export.')
    return
  }
  const lines = writeFor('en', () =>
    shifts.map((shift) => [
      shift.worker_name || 'Worker',
      shift.client ?? '',
      fmtDate(shift.clock_in),
      fmtTime(shift.clock_in),
      shift.clock_out ? fmtTime(shift.clock_out) : '',
      fmtHrs(hoursOf(shift)),
      shift.job ?? '',
      shift.in_lat ?? '',
      shift.in_lng ?? '',
    ]),
  )
  downloadCSV('wrenfold-all-activity.csv', [HEADS, ...lines])
}
