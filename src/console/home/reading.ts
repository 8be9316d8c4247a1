import { type LunchRule, lunchAfter } from '../../business/hours'
import type { JobWork } from '../../business/worked'
import { supa } from '../../core/client'
import { pageAll, portions } from '../../core/reading'
import { inTime } from '../reading'

type Answer<Row> = PromiseLike<{ data: Row[] | null; error: { message?: string } | null }>

/** A read of the client that is still to be ordered and cut into pages. */
export interface Query<Row> {
  order(column: 'id'): { range(from: number, to: number): Answer<Row> }
}

export function readAll<Row>(query: () => Query<Row>): Promise<Row[]> {
  return pageAll((from, to) => inTime(query().order('id').range(from, to)))
}

/** All rows that belong to some records, however many these are. */
export async function readFor<Row>(ids: string[], query: (ids: string[]) => Query<Row>): Promise<Row[]> {
  return (await Promise.all(portions(ids).map((some) => readAll(() => query(some))))).flat()
}

/** What was ever worked on the jobs of a business, or on some of them. */
export async function readWork(business: string, rules: LunchRule, jobs?: string[]): Promise<JobWork[]> {
  const asked = { p_employer: business, p_lunch_after: lunchAfter(rules), p_jobs: jobs }
  const { data, error } = await inTime(supa.rpc('job_work', asked))
  if (error) throw new Error(error.message)
  return data
}
