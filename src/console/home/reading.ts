import { pageAll } from '../../core/reading'
import { inTime } from '../reading'

type Answer<Row> = PromiseLike<{ data: Row[] | null; error: { message?: string } | null }>

/** A read of the client that is still to be ordered and cut into pages. */
export interface Query<Row> {
  order(column: 'id'): { range(from: number, to: number): Answer<Row> }
}

export function readAll<Row>(query: () => Query<Row>): Promise<Row[]> {
  return pageAll((from, to) => inTime(query().order('id').range(from, to)))
}

/** Ids that an address has room for. */
const AT_ONCE = 100

/** All rows that belong to some records, however many these are. */
export async function readFor<Row>(ids: string[], query: (ids: string[]) => Query<Row>): Promise<Row[]> {
  const portions = Array.from({ length: Math.ceil(ids.length / AT_ONCE) }, (_, at) =>
    ids.slice(at * AT_ONCE, (at + 1) * AT_ONCE),
  )
  return (await Promise.all(portions.map((portion) => readAll(() => query(portion))))).flat()
}
