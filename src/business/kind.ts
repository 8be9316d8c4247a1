import { supa } from '../core/client'
import { onNews } from '../core/news'
import { pageAll, portions } from '../core/reading'
import type { Database } from '../core/tables'
import { keepUpToDate } from '../core/up-to-date'
import { onWrite, renewed } from '../core/writes'
import { anywhereIn } from './name-match'

type Tables = Database['public']['Tables']
type Name = 'jobs' | 'profiles' | 'customers' | 'materials'
type Row<Table extends Name> = Tables[Table]['Row']
type Column<Table extends Name> = keyof Row<Table> & string
type Rows<Table extends Name, Of extends Column<Table>> = Promise<Pick<Row<Table>, Of>[]>

/** Others work on them, too: so long a page goes by what it knows. */
const LASTING = 60_000

interface Declared<Table extends Name> {
  table: Table
  /** The column that names the business. */
  business: Column<Table>
  /** What they are called for those who hear the page. */
  label: string
  order: [column: Column<Table>, ascending: boolean][]
  /** The columns that a search looks into. */
  searched: Column<Table>[]
  /** The procedures that make, rename or remove one. */
  written?: string[]
}

interface Search<Table extends Name> {
  text: string
  most: number
  where?: Partial<Row<Table>>
}

/**
 * The one way to learn which records of a kind a business has. Single ones are read and changed by their id wherever they
 * are shown; which ones there are, what they are called and how they are found is asked here.
 */
export function kindOf<Table extends Name>(declared: Declared<Table>) {
  const { table, business: owner, label, order, searched, written = [] } = declared
  const known = new Map<string, { since: number; answer: Promise<any> }>()
  const renew = () => {
    known.clear()
    renewed(label)
  }
  onNews((tables) => tables.has(table) && renew())
  onWrite((place) => (place === table || written.includes(place.replace('rpc/', ''))) && renew())
  // Whoever comes back to the page, or to one of its views, finds what was added meanwhile.
  keepUpToDate({
    place: () => document.querySelector<HTMLElement>('.view.active') ?? document.body,
    again() {
      const oldest = Math.min(...[...known.values()].map(({ since }) => since))
      if (performance.now() - oldest > LASTING) renew()
    },
  })

  const remembered = <Answer>(question: unknown[], ask: () => Promise<Answer>): Promise<Answer> => {
    const key = JSON.stringify(question)
    const before = known.get(key)
    if (before && performance.now() - before.since < LASTING) return before.answer
    const answer = ask()
    known.set(key, { since: performance.now(), answer })
    answer.catch(() => known.get(key)?.answer === answer && known.delete(key))
    return answer
  }

  const of = (business: string, columns: Column<Table>[] | undefined, where: Partial<Row<Table>>) => {
    let read = supa
      .from(table as Name)
      .select(columns?.join() ?? '*')
      .eq(owner as 'id', business)
      .match(where)
    for (const [column, ascending] of order) read = read.order(column, { ascending })
    return read.order('id') as any
  }

  return {
    label,
    /** The answer to a question about them, for as long as the page goes by it. */
    remembered,
    /** All of a business, or a failure: never a part of them. With all of their columns unless some are named. */
    all: <Of extends Column<Table>>(
      business: string,
      columns?: Of[],
      where: Partial<Row<Table>> = {},
    ): Rows<Table, Of> => pageAll((from, to) => of(business, columns, where).range(from, to)),
    async count(business: string, where: Partial<Row<Table>> = {}): Promise<number> {
      const all = supa.from(table as Name).select('id', { count: 'exact', head: true })
      const { count, error } = await all.eq(owner as 'id', business).match(where)
      if (error) throw new Error(error.message)
      return count ?? 0
    },
    /** Those with these ids, in any order. Those that can't be read are missing. */
    async byId<Of extends Column<Table>>(ids: (string | null | undefined)[], columns: Of[]): Rows<Table, Of | 'id'> {
      const read = async (some: string[]) => {
        const { data, error } = await supa
          .from(table as Name)
          .select([...new Set(['id', ...columns])].join())
          .in('id', some)
        if (error) throw new Error(error.message)
        return data as any
      }
      return (await Promise.all(portions([...new Set(ids.flatMap((id) => id || []))]).map(read))).flat()
    },
    /** So many at most in which a text is found, and remembers them for the next field that asks. */
    find: <Of extends Column<Table>>(business: string, columns: Of[], search: Search<Table>): Rows<Table, Of> =>
      remembered([business, columns, search], async () => {
        const { text, most, where = {} } = search
        const read = of(business, columns, where)
        const { data, error } = await (text ? read.or(anywhereIn(searched, text)) : read).limit(most)
        if (error) throw new Error(error.message)
        return data
      }),
  }
}
