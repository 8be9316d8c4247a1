import { applyLunch, hrs, type LunchRule } from './hours'

/** Shifts as the database sums them up, for there are tens of thousands. */
export interface Worked {
  /** What was worked, without breaks, where no lunch comes off. */
  seconds: number
  /** How many shifts lunch comes off, and what they took together. What holds for their average holds for each. */
  with_lunch: { count: number; seconds: number }
  /** When those began that still run. */
  running?: string[]
}

/** What one person did for a job, by the kind of work. */
export interface JobWork extends Worked {
  job_id: string
  worker: string
  code: string | null
}

export function hoursWorked(
  { seconds, with_lunch, running = [] }: Worked,
  rules?: LunchRule,
  now = new Date(),
): number {
  const { count, seconds: long } = with_lunch
  const closed = seconds / 3600 + (count && count * applyLunch(long / count / 3600, rules))
  return running.reduce((sum, began) => sum + hrs(began, now.getTime()), closed)
}
