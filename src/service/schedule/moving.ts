import { instantOf } from '../../business/calendar'
import { fmtClock } from '../../business/hours'
import { jobsLeft } from '../../business/jobs/planned'
import { offerCrew } from '../../business/people/choices'
import { settingsOf } from '../../business/settings'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { hasSent } from '../../core/has-sent'
import { WF } from '../../core/namespace'
import { pointOf } from '../../core/point'
import { rightNow } from '../../core/right-time'
import { toast } from '../../core/toast'
import { crewName } from './cards'
import { readJob, type Schedule, type StoredJob } from './reading'
import { gapAround, minutesOf, timeField } from './times'

type Place = Partial<
  Pick<
    StoredJob,
    'scheduled_date' | 'scheduled_start_time' | 'scheduled_end_time' | 'lead_worker' | 'address' | 'lat' | 'lng'
  >
>

/** Gives a job another day, time or person, or its first ones. Answers whether it was moved. */
export async function moveJob(id: string, schedule: Schedule): Promise<boolean> {
  const job = await readJob(id)
  const { scheduled_date: date, lead_worker } = job
  const [start, end] = [timeField(job.scheduled_start_time), timeField(job.scheduled_end_time)]
  const name = job.customer_name || job.name || ''
  return hasSent({
    title: date ? '📅 Move visit' : '📅 Schedule visit',
    note: date ? `${name} — currently ${[fmtDate(date), fmtClock(start)].filter(Boolean).join(' · ')}` : name,
    okText: date ? 'Move it' : 'Schedule it',
    fields: [
      { name: 'date', label: 'Date', type: 'date', value: date || schedule.today, required: true },
      { name: 'start', label: 'Start time (optional)', type: 'time', value: start },
      { name: 'end', label: 'End time (optional)', type: 'time', value: end },
      {
        name: 'worker',
        label: 'Assign to crew',
        type: 'select',
        value: lead_worker,
        offer: (select) => offerCrew(select, job.employer),
      },
    ],
    async save(entered) {
      const shown: Place = { scheduled_date: date, scheduled_start_time: start, scheduled_end_time: end, lead_worker }
      const place = changesTo(shown, {
        scheduled_date: entered.date,
        scheduled_start_time: entered.start || null,
        scheduled_end_time: entered.end || null,
        lead_worker: entered.worker || null,
      })
      if (!Object.keys(place).length) return
      const fault = await placeJob(id, place)
      if (!fault) void warnOfOthers({ ...job, ...place }, schedule)
      return fault
    },
  })
}

/** Says that a job was done: one of an earlier day by the end of its time there. Answers how it stood before, if that was written. */
export async function finishJob(id: string, today: string): Promise<StoredJob | undefined> {
  const job = await readJob(id)
  const time = timeField(job.scheduled_end_time) ?? timeField(job.scheduled_start_time) ?? '12:00'
  const isLeft = job.scheduled_date! < today
  const done = isLeft ? instantOf(`${job.scheduled_date}T${time}`, settingsOf(job.employer)) : rightNow()
  const marked = supa.from('jobs').update({ work_done_at: done.toISOString() }).eq('id', id).is('work_done_at', null)
  return (await hasChanged(marked.select('id'))) ? job : undefined
}

/** Says that somebody has finished who was at a job when it was planned otherwise: on an earlier day by what they told last. */
export async function finishDay(id: string, today: string): Promise<boolean> {
  const days = () => supa.from('job_days')
  const { data: day } = await days()
    .select('scheduled_date, arrived_at, report_at')
    .eq('id', id)
    .single()
    .throwOnError()
  const isLeft = day.scheduled_date! < today
  const done = (isLeft && (day.report_at ?? day.arrived_at)) || rightNow().toISOString()
  return hasChanged(days().update({ work_done_at: done }).eq('id', id).is('work_done_at', null).select('id'))
}

/** Takes back that a job was marked as done, unless the crew has gone on or reported of it since. */
export function unfinishJob(id: string, before: Partial<StoredJob> = {}): Promise<boolean> {
  const { arrived_at = null, report_at = null } = before
  const marked = supa.from('jobs').update({ work_done_at: null }).eq('id', id)
  return hasChanged(
    marked
      .filter('arrived_at', arrived_at ? 'eq' : 'is', arrived_at)
      .filter('report_at', report_at ? 'eq' : 'is', report_at)
      .select('id'),
  )
}

/** Takes everything off the board that was left open on earlier days. */
export async function settleLeft(business: string): Promise<boolean> {
  const title = 'Clear all visits of earlier days?'
  const note = 'They count as not done and are never billed. Mark those done first that somebody went to.'
  if (!(await openDialog({ title, note, okText: 'Clear them', danger: true }))) return false
  const { error } = await supa.rpc('settle_left_visits', { p_business: business })
  if (error) toast(`Nothing was changed: ${explain(error.message)}`)
  return !error
}

/** Says what went wrong, or nothing. One that was not `active` comes back from the archive with its new place, and is under way again. */
export async function placeJob(id: string, place: Place, active = true): Promise<string | undefined> {
  const change = active ? place : { ...place, active: true, closed: false }
  const { data, error } = await supa.from('jobs').update(change).match({ id, active }).select('id')
  if (error) return `Couldn't move: ${explain(error.message)}`
  if (data.length === 0) return "Couldn't move: the job was archived or deleted meanwhile, or you may only look here."
}

/** Tells what else the same person has on that day, and of a drive that takes longer than there is time for. */
export async function warnOfOthers(job: StoredJob, schedule: Schedule): Promise<void> {
  const { id, employer, lead_worker, scheduled_date } = job
  if (!lead_worker || !scheduled_date) return
  const planned = await jobsLeft(employer, lead_worker, scheduled_date).catch(() => [])
  const others = planned.filter((other) => other.id !== id)
  if (!others.length) return
  const visits = `${others.length} other visit(s) on ${fmtDate(scheduled_date)}`
  const warning = await longDrive(job, others).catch(() => '')
  toast(`Heads up: ${crewName(schedule, lead_worker)} has ${visits} — the board flags any time clash in red.${warning}`)
}

type Other = Pick<StoredJob, 'name' | 'scheduled_start_time' | 'scheduled_end_time' | 'lat' | 'lng'>

async function longDrive(job: StoredJob, others: Other[]): Promise<string> {
  const here = pointOf(job)
  if (!here || !WF.driveRoute || minutesOf(job.scheduled_start_time) === null) return ''
  for (const other of others) {
    const there = pointOf(other)
    if (!there || minutesOf(other.scheduled_start_time) === null) continue
    const { before, gap } = gapAround(job, other)
    if (gap < 0) continue
    const route = await (before ? WF.driveRoute(there, here) : WF.driveRoute(here, there))
    if (route?.min && route.min > gap) {
      return `\n\n⚠ Travel: ${other.name || 'another visit'} is a ${Math.round(route.min)}-minute drive away, but only ${gap} minutes are booked between them.`
    }
  }
  return ''
}
