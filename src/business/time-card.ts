import { supa } from '../core/client'
import { uuid } from '../core/device/ids'
import { type Field, openDialog } from '../core/dialog'
import { explain } from '../core/failure'
import { lacksColumn } from '../core/missing-column'
import { personOnDevice } from '../core/person'
import { saveNew } from '../core/save-new'
import type { Database } from '../core/tables'
import { toast } from '../core/toast'
import { type Instant, instantOf, localTime, type Place, timeOf, workTime } from './calendar'
import { type Break, unendedBreak } from './hours'
import { stampedNotes } from './hours-notes'
import { nameOf } from './people/names'
import { settingsOf } from './settings'

type TimeEntry = Database['public']['Tables']['time_entries']['Row']

export interface TimeCardOptions {
  /** The jobs of somebody in the field. The office chooses among all of the business. */
  jobs?: { id: string; name: string | null }[]
  isNew?: boolean
  workerId?: string | null
  employer?: string | null
  workerName?: string | null
  actorId?: string | null
  actorName?: string | null
  /** Where the shift was worked, when the page doesn't know the business's settings. */
  place?: Place
  /** Whether a break that nobody ended in time can be put right, too. */
  withBreak?: boolean
}

const SIGNATURE_OFF = 'The hours have changed, so the worker’s signature under them is off.'
const SIGN_AGAIN = `${SIGNATURE_OFF} The worker is asked to sign them again.`
const UNREACHED = "The shift was deleted meanwhile, or you don't have the right to change it."

/**
 * Lets a supervisor correct a shift, or add one for somebody without the app. Resolves with the backend's
 * answer, or with null when nothing was written. Whether the save is allowed is the backend's decision.
 */
export async function editTimeCard(entry: Partial<TimeEntry> | null, options: TimeCardOptions = {}) {
  const { jobs, workerId, employer, workerName, actorName } = options
  const actorId = options.actorId || window.__auditActor || personOnDevice()?.id
  const isNew = Boolean(options.isNew || !entry?.id)
  const id = uuid()
  const place = options.place ?? settingsOf(entry?.employer ?? employer ?? '')
  const typed = (at: Instant | null | undefined) => (at ? localTime(at, place) : '')
  const left = options.withBreak ? unendedBreak(entry as Hours) : undefined
  // The name that they typed.
  const signer = entry?.attest_signature?.replace('Attested by ', '')
  const before = { in: typed(entry?.clock_in), out: typed(entry?.clock_out), rest: typed(left?.end_time) }
  const write = async (content: Partial<TimeEntry>, values: Record<string, any>) => {
    if (isNew) return saveNew('time_entries', { id, ...content }, { workerId, ...values })
    const answer = await supa.from('time_entries').update(content).eq('id', entry!.id!).select('attested_at, approved')
    const stored = answer.data?.[0]
    // What is approved isn't signed any more.
    if (entry!.attested_at && stored?.attested_at === null) toast(stored.approved ? SIGNATURE_OFF : SIGN_AGAIN)
    // To the database it is no error when a change reaches nothing.
    return answer.data?.length === 0 ? { ...answer, error: { message: UNREACHED } } : answer
  }
  const store = async (values: Record<string, any>) => {
    const [current, actor] = await Promise.all([
      isNew ? entry : reread(entry!.id!),
      actorName ?? nameOf(actorId).catch(() => null),
    ])
    // What was left alone stays as it is by now: a time with its seconds, which the field doesn't show, and a clock-out or a
    // job that came while the card was open.
    const touched = (name: string, was: string | null | undefined) => isNew || values[name] !== (was ?? '')
    const instant = (at: string) => (at ? instantOf(at, place).toISOString() : null)
    const row: Partial<TimeEntry> = {
      ...(touched('in', before.in) && { clock_in: instant(values.in)! }),
      ...(touched('out', before.out) && { clock_out: instant(values.out) }),
      ...(left && touched('rest', before.rest) && withBreakOver(current as Hours, left, instant(values.rest))),
      ...(touched('job', entry?.job_id) && { job_id: values.job || null }),
      ...(touched('cost', entry?.cost_category) && { cost_category: values.cost.trim() || null }),
      task_notes: stampedNotes(current?.task_notes, { isNew, actorName: actor, reason: values.reason }),
      flagged_review: false,
      edited_by: actorId ?? null,
      edited_at: new Date().toISOString(),
      ...(isNew && { worker: workerId!, ...(employer && { employer }) }),
    }
    const result = await write(row, values)
    if (!lacksColumn(result.error)) return result
    const { task_notes: _unknown, ...rest } = row
    return write(rest, values)
  }

  const sent: { answer?: Awaited<ReturnType<typeof store>> } = {}
  await openDialog({
    title: isNew ? `➕ Add a shift${workerName ? ` — ${workerName}` : ''}` : '✏️ Edit time card',
    note: isNew
      ? 'Log a completed shift for this crew member — it flows straight into payroll. Recorded with your name for the pay trail.'
      : [
          workerName,
          'Adjust this shift for the worker. Your name, the time, and your reason are recorded on the entry for the pay trail.',
          signer && `Signed by the worker: ${signer}`,
        ]
          .filter(Boolean)
          .join('\n\n'),
    okText: isNew ? 'Add shift' : 'Save changes',
    fields: cardFields(entry, {
      isNew,
      before,
      job: jobField(entry, jobs, entry?.employer ?? employer ?? ''),
      restSince: left && workTime(left.start_time, place),
    }),
    validate: (values) =>
      timesFault(values) ?? (values.rest !== before.rest && restFault(values, typed(left?.start_time))),
    async save(values) {
      if (isNew && !workerId) return
      sent.answer = await store(values)
      const { error } = sent.answer
      return error && `Couldn't save this shift: ${explain(error.message)}`
    },
  })
  return sent.answer ?? null
}

interface Card {
  isNew: boolean
  /** The times as the fields show them. */
  before: { in: string; out: string; rest: string }
  job: Partial<Field>
  /** When the break began whose end can be said. */
  restSince?: string
}

function jobField(entry: Partial<TimeEntry> | null, jobs: TimeCardOptions['jobs'], business: string): Partial<Field> {
  const none = '— No specific job —'
  if (!jobs) {
    const choices = import('./jobs/choices')
    return { offer: async (select) => (await choices).offerJobs(select, business, { none, ended: 'Closed jobs' }) }
  }
  const unlisted = jobs.some(({ id }) => id === entry?.job_id) ? null : entry?.job_id
  return {
    options: [
      { value: '', label: none },
      // A finished job is no longer offered, but its hours stay with it.
      ...(unlisted ? [{ value: unlisted, label: 'The job it is on now' }] : []),
      ...jobs.map(({ id, name }) => ({ value: id, label: name ?? '' })),
    ],
  }
}

function cardFields(entry: Partial<TimeEntry> | null, { isNew, before, job, restSince }: Card): Field[] {
  return [
    { name: 'in', label: 'Clock in', type: 'datetime-local', value: before.in, required: true },
    {
      name: 'out',
      label: 'Clock out',
      type: 'datetime-local',
      value: before.out,
      hint: isNew
        ? "leave blank only if they're still on the clock"
        : 'leave blank if the worker is still on the clock',
    },
    ...(restSince
      ? [
          {
            name: 'rest',
            label: 'End of the break',
            type: 'datetime-local',
            value: before.rest,
            hint: `began at ${restSince}; without an end it takes no time off`,
          },
        ]
      : []),
    {
      name: 'job',
      label: 'Job',
      type: 'select',
      value: entry?.job_id,
      ...job,
    },
    { name: 'cost', label: 'Cost code (optional)', value: entry?.cost_category },
    {
      name: 'reason',
      label: isNew ? 'Note (optional)' : 'Reason for this change',
      type: 'textarea',
      required: !isNew,
      placeholder: isNew
        ? 'e.g. Paper timesheet from the field for Tuesday'
        : 'e.g. Worker forgot to clock out — set to the actual finish time confirmed on site',
    },
  ]
}

/** Opens a stored shift to be corrected and tells what goes wrong. Answers whether something was sent to the backend. */
export async function correctShift(id: string, options: TimeCardOptions, called = 'time entry'): Promise<boolean> {
  const { data } = await supa.from('time_entries').select('*').eq('id', id).maybeSingle()
  if (!data) toast(`Couldn't load that ${called} to edit.`)
  const result = data && (await editTimeCard(data, options))
  if (result?.error) toast(`Couldn't save the change: ${explain(result.error.message)}`)
  return Boolean(result)
}

type Hours = Pick<TimeEntry, 'clock_out' | 'active_break_start'> & { breaks: Break[] | null }
type LeftBreak = NonNullable<ReturnType<typeof unendedBreak>>

/** Without the notes and breaks as they are by now, a correction would take away what was noted meanwhile. */
async function reread(id: string): Promise<Pick<TimeEntry, 'task_notes' | 'breaks' | 'active_break_start'> | null> {
  const read = supa.from('time_entries').select('task_notes, breaks, active_break_start').eq('id', id)
  const { data } = await read.maybeSingle().throwOnError()
  return data
}

/** The breaks of a shift once one of them was over then. */
function withBreakOver({ breaks }: Hours, { start_time }: LeftBreak, end_time: string | null): Partial<TimeEntry> {
  const isOther = (one: Break) => timeOf(one.start_time) !== timeOf(start_time)
  return { breaks: [...(breaks ?? []).filter(isOther), { id: uuid(), start_time, end_time }], active_break_start: null }
}

function timesFault(values: Record<string, any>): string | null {
  const start = Date.parse(values.in)
  const end = Date.parse(values.out)
  if (Number.isNaN(start)) return 'Enter a valid clock-in time.'
  if (values.out && Number.isNaN(end)) return 'Enter a valid clock-out time.'
  return end <= start ? 'Clock-out must be after clock-in.' : null
}

function restFault({ rest, out }: Record<string, any>, since: string): string | false {
  return (
    Boolean(rest) &&
    (rest < since || Boolean(out && rest > out)) &&
    "The break can't end before it began, nor after the clock-out."
  )
}
