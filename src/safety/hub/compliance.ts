import { today10 } from '../../core/format'
import { type Firm, hasLeft, isOfToday } from './firm'

export interface Assessed {
  job_id: string | null
  assessment_date: string | null
  created_at: string
}

export interface Briefed {
  job_id: string | null
  topic_date: string | null
  created_at: string
  active: boolean
}

/** How well today's jobs are covered by papers. A share is null while nobody has clocked in on a job. */
export interface Compliance {
  flhaPct: number | null
  talkPct: number | null
  /** Jobs at work without an assessment or a talk. */
  missing: number
}

export function complianceOf(firm: Firm, assessments: Assessed[], talks: Briefed[], now = new Date()): Compliance {
  const active = new Set(firm.jobs.filter((job) => job.active !== false).map(({ id }) => id))
  const jobs = [...new Set(firm.today.flatMap(({ job_id }) => (job_id && active.has(job_id) ? job_id : [])))]
  const assessed = new Set(
    assessments.filter((one) => isOfToday(one.assessment_date, one.created_at, now)).map(({ job_id }) => job_id),
  )
  const briefed = new Set(
    talks.filter((one) => one.active && isOfToday(one.topic_date, one.created_at, now)).map(({ job_id }) => job_id),
  )
  // A talk for the whole company is one for every job.
  const hasTalk = (job: string) => briefed.has(null) || briefed.has(job)
  const share = (covered: string[]) => (jobs.length ? Math.round((covered.length / jobs.length) * 100) : null)
  return {
    flhaPct: share(jobs.filter((job) => assessed.has(job))),
    talkPct: share(jobs.filter(hasTalk)),
    missing: jobs.filter((job) => !assessed.has(job) || !hasTalk(job)).length,
  }
}

/** Trade certificates that the office has on file and that are no longer valid. */
export function expiredOf({ people }: Pick<Firm, 'people'>, now = new Date()): number {
  const today = today10(now)
  return [...people.values()].filter(
    ({ id, cert_expiry }) => cert_expiry && cert_expiry < today && !hasLeft({ people }, id),
  ).length
}
