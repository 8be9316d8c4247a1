import type { JobWork } from './reading'

export interface Job {
  id: string
  name: string
  budget_hours: number | null
  budget_by_code: Record<string, unknown> | null
}

/** A job, or one kind of work on it, that has used up most of its hours. */
export interface Use {
  name: string
  percent: number
  used: number
  budget: number
  over: boolean
}

/** What has reached the threshold, the most used first. */
export function budgetsUsed(jobs: Job[], work: JobWork[], threshold: number): Use[] {
  const used = new Map<string, number>()
  const add = (key: string, hours: number) => used.set(key, (used.get(key) ?? 0) + hours)
  for (const { job_id, code, hours } of work) {
    add(job_id, hours)
    if (code) add(`${job_id} ${code}`, hours)
  }
  return jobs
    .flatMap(({ id, name, budget_hours, budget_by_code }) => [
      { name, budget: Number(budget_hours), used: used.get(id) ?? 0 },
      ...Object.entries(budget_by_code ?? {}).map(([code, hours]) => ({
        name: `${name} · ${code}`,
        budget: Number(hours),
        used: used.get(`${id} ${code}`) ?? 0,
      })),
    ])
    .filter(({ budget }) => budget > 0)
    .map((use) => ({ ...use, percent: Math.round((use.used / use.budget) * 100) }))
    .filter(({ percent }) => percent >= threshold)
    .map((use) => ({ ...use, over: use.percent >= 100 }))
    .sort((one, other) => other.percent - one.percent)
}
