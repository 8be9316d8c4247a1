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
