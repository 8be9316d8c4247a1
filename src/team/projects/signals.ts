/*
 * Turns the flat lists of an `Answer` into maps and sets keyed by project, for the health rating
 * and the rows to look things up in. `signalsOf` settles first which day it is for the business
 * and measures the lists that depend on a day against it; small helpers group the rest. A project
 * with nothing to report has no entry, so readers need a fallback.
 */
import { dayAfter, dayOf } from '../../business/calendar'
import type { SettingsRow } from '../../business/settings'
import { type Labour, labourBy } from './labour'
import type { Answer, Billed, Place } from './project'

/** What says how projects stand, by project. */
export interface Signals {
  jobLabor: Map<string, Labour>
  clockedTodayJobs: Set<string>
  /**
   * Goes by the date the log is for, not by when it was written.
   */
  loggedTodayJobs: Set<string>
  flhaTodayJobs: Set<string>
  safetyTodayJobs: Set<string>
  /** A talk for everybody counts on every project. */
  safetyCompanyToday: boolean
  openPunchByJob: Map<string, number>
  /** 2: one has expired. 1: one does within 30 days. */
  permRiskByJob: Map<string, 1 | 2>
  stalledByJob: Map<string, number>
  /** Work orders that wait for the office. */
  woByJob: Map<string, { n: number; lines: number; oldest: string }>
  /** Material requests that wait for the office. */
  moByJob: Map<string, { n: number; oldest: string }>
  /**
   * A project with open tasks has an entry even when both counts are 0.
   */
  taskByJob: Map<string, { overdue: number; crit: number }>
  billedByJob: Map<string, Billed>
  /**
   * Holds places only; a lead without one is added by `crewOf`.
   */
  crewByJob: Map<string, Place[]>
}

/**
 * In days, the last one included.
 */
const SOON = 30

export function signalsOf(read: Answer, rules: Partial<SettingsRow>, now = new Date()): Signals {
  const today = dayOf(now, rules)
  // Either date is enough: a record without a day counts by when it was created, and one created
  // today counts even if its day is another.
  const isToday = ({ day, created_at }: { day: string | null; created_at: string }) =>
    day === today || dayOf(created_at, rules) === today
  const talks = read.talks.filter(isToday)
  const people = new Map(read.people.map((person) => [person.id, person]))
  return {
    jobLabor: labourBy(
      read.work.map(({ job_id, ...work }) => ({ key: job_id, ...work })),
      people,
      rules,
    ),
    clockedTodayJobs: jobsOf(read.clocked.filter(({ clock_in }) => dayOf(clock_in, rules) === today)),
    loggedTodayJobs: jobsOf(read.logs.filter(({ log_date }) => log_date === today)),
    flhaTodayJobs: jobsOf(read.assessments.filter(isToday)),
    safetyTodayJobs: jobsOf(talks),
    safetyCompanyToday: talks.some(({ job_id }) => !job_id),
    openPunchByJob: new Map(read.punch.map(({ job_id, n }) => [job_id, n])),
    permRiskByJob: new Map(
      read.permits.flatMap(({ job_id, expiry_date: expiry }): [string, 1 | 2][] =>
        expiry < today ? [[job_id, 2]] : expiry <= dayAfter(today, SOON) ? [[job_id, 1]] : [],
      ),
    ),
    stalledByJob: new Map(read.stalled.map(({ job_id, n }) => [job_id, n])),
    woByJob: waitingOrders(read.work_orders),
    moByJob: new Map(read.materials.map(({ job_id, n, oldest }) => [job_id, { n, oldest }])),
    taskByJob: openTasks(read.tasks, today),
    billedByJob: new Map(read.billed.map((billed) => [billed.job_id, billed])),
    crewByJob: crewsOf(read.crew),
  }
}

function crewsOf(places: Place[]): Signals['crewByJob'] {
  // Places keep the order they were read in, within each project.
  const crews: Signals['crewByJob'] = new Map()
  for (const place of places) {
    const crew = crews.get(place.job_id)
    if (crew) crew.push(place)
    else crews.set(place.job_id, [place])
  }
  return crews
}

function jobsOf(records: { job_id?: string | null }[]): Set<string> {
  // Records without a project drop out here, which is why a talk for everybody needs its own flag.
  return new Set(records.flatMap(({ job_id }) => job_id ?? []))
}

/** An order that is billed in part counts while it has lines left. The oldest order comes first. */
function waitingOrders(orders: Answer['work_orders']): Signals['woByJob'] {
  const waiting: Signals['woByJob'] = new Map()
  for (const { job_id, status, line_items, created_at } of orders) {
    const lines = line_items ?? []
    // Missing line items are read as none. An order under review is kept even with no open line
    // and then adds all its lines; any other needs at least one open.
    const unbilled = lines.filter(({ billed }) => !billed).length
    if (status !== 'pending_review' && !unbilled) continue
    // `oldest` is set by the first order kept for a project and never compared again, so it relies
    // on the orders arriving oldest first.
    const known = waiting.get(job_id) ?? { n: 0, lines: 0, oldest: created_at }
    waiting.set(job_id, {
      n: known.n + 1,
      lines: known.lines + (unbilled || lines.length),
      oldest: known.oldest,
    })
  }
  return waiting
}

function openTasks(tasks: Answer['tasks'], today: string): Signals['taskByJob'] {
  const open: Signals['taskByJob'] = new Map()
  for (const { job_id, priority, due_date } of tasks) {
    const known = open.get(job_id) ?? { overdue: 0, crit: 0 }
    // Days written as year-month-day sort as text, so `<` is enough. Due today is not overdue, and
    // one task can raise both counts.
    if (due_date && due_date < today) known.overdue++
    if (priority === 'critical') known.crit++
    open.set(job_id, known)
  }
  return open
}
