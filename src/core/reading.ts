const PAGE = 1000
const MOST_ROWS = 200_000
/** Who has more than a few pages often has many, so that those are asked for together. */
const FEW = 3
const AT_ONCE = 4

type Answer<Row> = PromiseLike<{ data: Row[] | null; error: { message?: string } | null }>

/**
 * All rows of a read that may exceed the backend's page of 1000, or a failure: never a part of them. `make` applies
 * the range to the read, which must be ordered by a unique column: otherwise rows repeat and vanish between pages.
 */
export async function pageAll<Row>(make: (from: number, to: number) => Answer<Row>): Promise<Row[]> {
  const rows: Row[] = []
  for (let start = 0; start < MOST_ROWS; ) {
    const starts = Array.from({ length: start < FEW * PAGE ? 1 : AT_ONCE }, (_, page) => start + page * PAGE)
    for (const { data, error } of await Promise.all(starts.map((from) => make(from, from + PAGE - 1)))) {
      if (error) throw new Error(error.message || 'could not load')
      for (const row of data ?? []) rows.push(row)
      if ((data ?? []).length < PAGE) return rows
    }
    start += starts.length * PAGE
  }
  throw new Error(`There are more than ${MOST_ROWS.toLocaleString()} records, too many to show.`)
}

/** Ids for which the address of a request has room. */
const IDS_AT_ONCE = 100

/** Ids in as many parts as it takes requests to ask for all of them. */
export function portions(ids: string[]): string[][] {
  return Array.from({ length: Math.ceil(ids.length / IDS_AT_ONCE) }, (_, at) =>
    ids.slice(at * IDS_AT_ONCE, (at + 1) * IDS_AT_ONCE),
  )
}
