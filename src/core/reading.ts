import { fmtCount } from './format'

const PAGE = 1000
const MOST_ROWS = 200_000
/** Who has more than a few pages often has many, so that those are asked for together. */
const FEW = 3
const AT_ONCE = 4

type Answer<Row> = PromiseLike<{ data: Row[] | null; error: { message?: string; code?: string } | null }>
type Make<Row> = (from: number, to: number) => Answer<Row>
/** Rows with photos in them may be too much for one answer. */
const TOO_MUCH = '413'

/**
 * All rows of a read that may exceed the backend's page of 1000, or a failure: never a part of them. `make` applies
 * the range to the read, which must be ordered by a unique column: otherwise rows repeat and vanish between pages.
 */
export async function pageAll<Row>(make: Make<Row>): Promise<Row[]> {
  const rows: Row[] = []
  for (let start = 0; start < MOST_ROWS; ) {
    const starts = Array.from({ length: start < FEW * PAGE ? 1 : AT_ONCE }, (_, page) => start + page * PAGE)
    for (const page of await Promise.all(starts.map((from) => readPart(make, from, from + PAGE - 1)))) {
      for (const row of page) rows.push(row)
      if (page.length < PAGE) return rows
    }
    start += starts.length * PAGE
  }
  throw new Error(`There are more than ${fmtCount(MOST_ROWS)} records, too many to show.`)
}

/** The rows of a range; in halves where they don't fit into one answer. */
async function readPart<Row>(make: Make<Row>, from: number, to: number): Promise<Row[]> {
  const { data, error } = await make(from, to)
  if (!error) return data ?? []
  if (error.code !== TOO_MUCH || from === to) throw new Error(error.message || 'could not load')
  const middle = Math.floor((from + to) / 2)
  return [...(await readPart(make, from, middle)), ...(await readPart(make, middle + 1, to))]
}

/** Ids for which the address of a request has room. */
const IDS_AT_ONCE = 100

/** Ids, or what else is sent, in as many parts as it takes requests to ask for all of them. */
export function portions<Item = string>(items: Item[], most = IDS_AT_ONCE): Item[][] {
  return Array.from({ length: Math.ceil(items.length / most) }, (_, at) => items.slice(at * most, (at + 1) * most))
}
