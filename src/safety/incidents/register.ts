import { hrs } from '../../business/hours'
import { readDate } from '../../core/format'
import type { Database } from '../../core/tables'
import { type Firm, jobIn, midnight, nameIn } from '../hub/firm'

type Tables = Database['public']['Tables']
export type Incident = Tables['incidents']['Row']
export type InjuredShift = Pick<
  Tables['time_entries']['Row'],
  'id' | 'worker' | 'job_id' | 'clock_in' | 'clock_out' | 'task_notes' | 'flagged_review'
>
export type SiteIncident = Pick<Tables['site_logs']['Row'], 'id' | 'job_id' | 'log_date' | 'incident_detail'>

/** One thing that happened, whichever way the office heard of it. */
export interface Entry {
  type: 'injury' | 'site' | 'logged'
  date: string | null
  at: number
  who: string
  trade: string
  job: string
  detail: string
  /** Of an injured shift that has ended. */
  hours?: number
  flagged?: boolean
  incident?: Incident
}

export interface Sources {
  shifts: InjuredShift[]
  logs: SiteIncident[]
  incidents: Incident[]
}

/** Everything that happened, the newest first. An injury may stand there twice: as a shift, and as the office logged it. */
export function registerOf({ shifts, logs, incidents }: Sources, firm: Firm): Entry[] {
  const tradeOf = (worker: string | null) => firm.people.get(worker ?? '')?.trade ?? ''
  const at = (date: string | null) => readDate(date)?.getTime() ?? 0
  const entries: Entry[] = [
    ...shifts.map((shift) => ({
      type: 'injury' as const,
      date: shift.clock_in,
      at: at(shift.clock_in),
      who: nameIn(firm, shift.worker),
      trade: tradeOf(shift.worker),
      job: jobIn(firm, shift.job_id),
      detail: shift.task_notes || 'Injury reported on shift',
      ...(shift.clock_out && { hours: hrs(shift.clock_in, shift.clock_out) }),
      flagged: Boolean(shift.flagged_review),
    })),
    ...logs.map((log) => ({
      type: 'site' as const,
      date: log.log_date,
      at: at(log.log_date),
      who: '—',
      trade: '',
      job: jobIn(firm, log.job_id),
      detail: log.incident_detail || 'Safety incident logged in daily report',
    })),
    ...incidents.map((incident) => ({
      type: 'logged' as const,
      date: incident.occurred_at,
      at: at(incident.occurred_at),
      who: incident.worker ? nameIn(firm, incident.worker) : '—',
      trade: tradeOf(incident.worker),
      job: jobIn(firm, incident.job_id),
      detail: incident.description || incident.category || 'Incident',
      incident,
    })),
  ]
  return entries.sort((one, other) => other.at - one.at)
}

/** A close call hurt nobody: it is a warning, and counts neither in the rate nor against the days without an accident. */
export function isNearMiss({ incident }: Entry): boolean {
  return incident?.category === 'near_miss' || incident?.kind === 'near_miss'
}

export function isResolved({ incident }: Entry): boolean {
  return ['resolved', 'closed'].includes(incident?.status.toLowerCase() ?? '')
}

function isRecordable(entry: Entry): boolean {
  if (isNearMiss(entry)) return false
  return !entry.incident || Boolean(entry.incident.severity && entry.incident.severity !== 'first_aid')
}

/** Recordable injuries a year for a hundred people who work full time; null where nobody has worked. */
export function rateOf(entries: Entry[], hoursWorked: number, now = new Date()): number | null {
  const since = midnight(365, now).getTime()
  const recordable = entries.filter((entry) => entry.at >= since && isRecordable(entry)).length
  return hoursWorked > 0 ? (recordable * 200_000) / hoursWorked : null
}

export function openOf(entries: Entry[], now = new Date()): number {
  return entries.filter(({ at }) => at >= midnight(30, now).getTime()).length
}

/** Whole days since the last accident, of all and of each trade that had one. Null: there was none. */
export function streakOf(entries: Entry[], now = Date.now()): { days: number; trades: Map<string, number> } | null {
  const accidents = entries.filter((entry) => !isNearMiss(entry))
  if (!accidents.length) return null
  const daysSince = ({ at }: Entry) => Math.max(0, Math.floor((now - at) / 86_400_000))
  const trades = new Map<string, number>()
  // The newest comes first.
  for (const entry of accidents) if (entry.trade && !trades.has(entry.trade)) trades.set(entry.trade, daysSince(entry))
  return { days: daysSince(accidents[0]!), trades }
}
