import { dayOf } from '../business/calendar'
import { certGap } from '../business/certificates'
import { netHoursOf } from '../business/hours'
import type { PayRules } from '../business/pay'
import type { PlatformSettings } from '../business/platform-settings'
import { agendaSort } from '../business/route'
import { termsNow } from '../business/terms'
import type { SignedIn } from '../core/person'
import { rightNow } from '../core/right-time'
import type { Database } from '../core/tables'
import { type Shift, WAREHOUSE } from './shift'

type Tables = Database['public']['Tables']
export type Profile = Partial<Tables['profiles']['Row']> & {
  /** Their place in a firm that keeps books. */
  firm_role?: string | null
}
/**
 * `led`: whether the person is its crew lead, as the backend decides. `settled`: nobody waits any more for what was planned for an
 * earlier day, though nobody marked it as done. `waits`: something of it is still on this phone. `days`: those on which the person
 * has done a part of it, before the one for which it is planned now, or forgot to say so. `day_id`: the day that the person has begun
 * stands here, though the job is planned otherwise by now.
 */
export type Job = Pick<Tables['jobs']['Row'], 'id' | 'name'> &
  Partial<Tables['jobs']['Row']> & {
    led?: boolean
    settled?: boolean | null
    waits?: boolean
    days?: DoneDay[] | null
    day_id?: string
  }
type Day = Tables['job_days']['Row']
type DoneDay = Pick<Day, 'scheduled_date' | 'work_done_at'> &
  Partial<Pick<Day, 'arrived_at' | 'report' | 'report_at' | 'photo_before' | 'photo_after'>>
export type Ticket = Partial<Tables['specialist_endorsements']['Row']>
export type EmployerSettings = Partial<Tables['client_settings']['Row']> & PayRules

/** What the backend says about a crew member and their work; the phone keeps a copy for places without signal. */
export interface Facts {
  profile: Profile
  /** Under which records the employer keeps the person. */
  selves: string[]
  tickets: Ticket[]
  jobs: Job[]
  /** Jobs that the person is on the crew of. */
  crewOf: string[]
  settings: EmployerSettings | null
  platform: PlatformSettings
  /** Of whoever referred the employer, for businesses without one of their own. */
  brand: Pick<EmployerSettings, 'brand_name' | 'brand_logo_url' | 'brand_color'> | null
}

/** Everything that the views of the crew app share while the page is open. */
export interface WorkerContext {
  user: SignedIn
  /**
   * The ids of all records that the employer keeps of the person: besides the one they sign in with, those from before they had
   * a login. Whoever reads what is theirs asks for all; what they write goes under their own.
   */
  selves: string[]
  profile: Profile
  myTier: 'master' | 'journeyman' | 'apprentice' | null
  /** Whether the person may call a task "up to code". */
  canSignOff: boolean
  myTickets: string[]
  jobs: Job[]
  jobName: Record<string, string>
  jobCoord: Record<string, Site>
  myJobs: Job[]
  myJobIds: Set<string>
  ledJobs: Job[]
  /** How far from a job without a radius of its own people may clock in, in metres. */
  geoRadius: number
  /** The employer's settings, as every computation of hours takes them. */
  lunchCfg: EmployerSettings
  otOn: boolean
  otReg: number
  otDbl: number
  openEntry: Shift | null
  tick: number | null
  /** The person's shifts since the last pay period began, the newest first. */
  lastTes: Shift[]
  /** Where those come from: the phone's copy holds the newest thirty only. `asked`: it stands in until the backend answers. */
  hoursFrom: 'backend' | 'asked' | 'phone' | 'nowhere'
  /** The person's shifts in the warehouse, as far as payroll counts them. Null when they can't be read. */
  warehouse: Shift[] | null
  /** Whether the backend knows punched breaks. */
  _breaksCol: boolean
  netT(shift: Shift): number
  /** Which day it is where the business works: its plans and papers go by that, whatever zone the phone is in. */
  today(now?: Date): string
  /** Reads the person's jobs anew, unless that has just been done. */
  learn(): Promise<void>
  /** Notes on the phone how a job stands now, for a start without signal. */
  keepJob(job: Job): void
  /** Finds out anew which shift is open and draws every view. Whoever changes a shift calls it. */
  refresh(): Promise<void>
}

export interface Site {
  lat: number | null
  lng: number | null
  radius: number | null
}

declare module '../core/namespace' {
  interface Namespace {
    worker?: WorkerContext
  }
}

/** Whether the backend has ever said on this phone who the person is. Without that nobody knows their jobs and pay. */
export function isKnown({ profile }: Pick<Facts, 'profile'>): boolean {
  return Object.keys(profile).length > 0
}

/** The one context of the page. */
export const crew = {
  openEntry: null,
  tick: null,
  lastTes: [],
  hoursFrom: 'nowhere',
  warehouse: [],
  _breaksCol: true,
  learn: async () => {},
  netT: (shift) => netHoursOf(shift, crew.lunchCfg),
  today: (now = rightNow()) => dayOf(now, crew.lunchCfg),
} as Partial<WorkerContext> as WorkerContext

export const { today } = crew

/**
 * The person's own jobs, as a job switch and a daily report go through them: projects under way and the visits of today, then what isn't
 * over yet. Of the same kind the oldest comes first.
 */
export function likelyJobs(): Job[] {
  const day = today()
  const rank = ({ began_as_visit, scheduled_date, work_done_at, settled, closed }: Job) => {
    if (!began_as_visit) return closed ? 3 : 0
    return Number(scheduled_date !== day) * 2 + Number(Boolean(work_done_at || settled))
  }
  return [...crew.myJobs].sort((one, other) => rank(one) - rank(other))
}

/**
 * The job at which the person is about to work, or nothing for no specific one: the visit for which they have set out since they last
 * clocked in, else where that was today, unless it is over, else the likeliest of their own.
 */
export function whereNext(
  {
    selves,
    jobs,
    myJobs,
    lastTes,
    lunchCfg,
  }: Pick<WorkerContext, 'selves' | 'jobs' | 'myJobs' | 'lastTes' | 'lunchCfg'>,
  now = rightNow(),
): string {
  const day = dayOf(now, lunchCfg)
  const [last] = lastTes
  const underWay = myJobs.filter(({ closed, status }) => !closed && status !== 'On Hold')
  const open = underWay.filter(({ work_done_at }) => !work_done_at)
  const visits = open.filter(({ scheduled_date }) => scheduled_date === day)
  const [next] = open
    // The crew of a project shares its steps, and some of them may be elsewhere.
    .filter((job) => isSentTo(job, selves) && setOutAt(job) > timeOf(last?.clock_in))
    // Whoever sets out today for a visit that was left over is there today.
    .filter((job) => visits.includes(job) || (isVisit(job) && dayOf(new Date(setOutAt(job)), lunchCfg) === day))
    .sort((one, other) => setOutAt(other) - setOutAt(one))
  if (next) return next.id

  if (last && dayOf(last.clock_in, lunchCfg) === day) {
    const job = jobs.find(({ id }) => id === last.job_id)
    if (!last.job_id || (job && !isOver(job, last))) return last.job_id ?? ''
  }

  const projects = underWay.filter(
    ({ began_as_visit, scheduled_date }) => !began_as_visit && (scheduled_date ?? '') <= day,
  )
  const latest = lastTes.find(({ job_id }) => projects.some(({ id }) => id === job_id))
  const byHour = agendaSort(visits.map(({ id, scheduled_start_time: start }) => ({ id, start })))
  return latest?.job_id ?? [...projects, ...byHour][0]?.id ?? ''
}

const timeOf = (at: string | null | undefined) => Date.parse(at ?? '') || 0
const isVisit = ({ began_as_visit, status }: Job) => Boolean(began_as_visit) && !status
const setOutAt = ({ en_route_at, arrived_at }: Job) => Math.max(timeOf(en_route_at), timeOf(arrived_at))

/** A visit of several days is done for today. Whoever has begun there again since is there. */
function isOver({ closed, began_as_visit, work_done_at, days }: Job, { clock_in }: Shift): boolean {
  const isDone = [{ work_done_at }, ...(days ?? [])].some((part) => timeOf(part.work_done_at) > timeOf(clock_in))
  return Boolean(closed || (began_as_visit && isDone))
}

/** How the person is paid now. */
export const ownTerms = () => termsNow(crew.profile, crew.lunchCfg)

export function contextOf(user: SignedIn, facts: Facts, now = new Date()) {
  const { profile, tickets, jobs, crewOf, platform } = facts
  const settings = facts.settings ?? {}
  const selves = [...new Set([user.id, ...facts.selves])]
  const myJobs = jobs.filter((job) => isSentTo(job, selves) || crewOf.includes(job.id))
  return {
    user,
    selves,
    profile,
    myTier: tierOf(profile),
    canSignOff: !profile.is_apprentice,
    myTickets: tickets.filter((ticket) => isValid(ticket, now)).map(({ type }) => type!),
    jobs,
    jobName: { ...Object.fromEntries(jobs.map(({ id, name }) => [id, name])), [WAREHOUSE]: 'Warehouse' },
    jobCoord: Object.fromEntries(jobs.map((job) => [job.id, siteOf(job)])),
    myJobs,
    myJobIds: new Set(myJobs.map(({ id }) => id)),
    ledJobs: jobs.filter(({ led }) => led),
    geoRadius: Number(settings.geofence_radius_m ?? platform.default_geofence_radius_meters ?? 500),
    lunchCfg: settings,
    otOn: Boolean(settings.ot_enabled),
    otReg: Number(settings.ot_daily_reg ?? 8),
    otDbl: Number(settings.ot_daily_double ?? 12),
  } satisfies Partial<WorkerContext>
}

function isSentTo({ assigned_to, lead_worker }: Job, selves: string[]): boolean {
  return selves.some((self) => self === assigned_to || self === lead_worker)
}

function tierOf({ is_master, is_journeyman, is_apprentice }: Profile): WorkerContext['myTier'] {
  return is_master ? 'master' : is_journeyman ? 'journeyman' : is_apprentice ? 'apprentice' : null
}

function isValid(ticket: Ticket, now: Date): boolean {
  return Boolean(ticket.type) && !certGap([ticket.type], [ticket], now).length
}

export function siteOf({ lat = null, lng = null, geofence_radius_m: radius }: Job): Site {
  return { lat, lng, radius: radius == null ? null : Number(radius) }
}
