import { draw, html, type Markup } from '../html'
import { pictured } from '../label'
import { drawing, type Shown } from './drawing'
import { grouped } from './grouped'
import type { Asked } from './portions'
import { mountTools, type Tools } from './tools'

interface HeldList<Row> extends Shown<Row> {
  /** The head under which a row stands with others. Heads stay in the order in which the rows were handed over. */
  group?: (row: Row) => string
}

export interface Held<Row> {
  /** Shows these rows, as people have narrowed and sorted the list. */
  show(rows: Row[]): void
  /** Puts heads, search and chips over the table before there are any rows. A page's own table has them from the start. */
  mount(): void
}

/** Rows that are drawn at first, and each time somebody comes to their end. */
const PORTION = 100

/**
 * The table of `table()` over rows that the page holds: its view reads them for whatever else it shows and hands them over
 * when it draws. Chips narrow it to the `state` of its rows. What buttons in it do, the view says.
 *
 *   const tools = heldTable<Tool>({
 *     body: 'tools-list',
 *     called: 'tools',
 *     columns: [{ head: 'Tool', text: ({ name }) => name, sort: 'name' }],
 *     search: 'Search tools…',
 *     empty: 'No tools yet.',
 *   })
 *   view({ id: 'view-tools', read: readTools, draw: tools.show, respond: { … } })
 */
export function heldTable<Row extends { id: string; state?: string | null }>(listed: HeldList<Row>): Held<Row> {
  const { group } = listed
  const { body, shown, row, nothing, save } = drawing(listed)
  let all: Row[] = []
  /** Those that are asked for, and how many of them are drawn. */
  let found: Row[] = []
  let drawn = 0
  let asked: Asked = {}
  let words = new Map<Row, string>()
  let tools: Tools | undefined
  let place: HTMLElement | null = null

  function mount(): void {
    const now = body()
    if (!now?.closest('table') || now === place) return
    place = now
    tools = mountTools(now, listed, { narrow, readMore, exportAll: async () => save(found) })
    tools.drawHeads(shown())
    window.addEventListener('beforeprint', () => now === place && drawUpTo(found.length))
  }

  function show(rows: Row[]): void {
    all = rows
    words = new Map()
    mount()
    if (place) redraw(Math.max(PORTION, drawn))
  }

  function narrow(wish: Asked): void {
    asked = { ...asked, ...wish }
    redraw(PORTION)
  }

  function redraw(most: number): void {
    found = sorted(all.filter((record) => isAskedFor(record) && wordsOf(record).includes(query())))
    if (group) {
      const groups = grouped(found, group)
      found = [...new Set(all.map(group))].flatMap((name) => groups.get(name) ?? [])
    }
    draw(place, found.length ? html`` : nothing(asked))
    drawn = 0
    drawUpTo(most)
    const counts: Record<string, number> = {}
    for (const { state } of all) if (state) counts[state] = (counts[state] ?? 0) + 1
    tools!.show(counts, asked)
  }

  function drawUpTo(most: number): void {
    const rows = found.slice(drawn, most)
    place!.insertAdjacentHTML('beforeend', html`${rows.map((record, at) => [headOver(drawn + at), row(record)])}`.text)
    drawn += rows.length
    tools!.offerMore(drawn < found.length)
  }

  const readMore = () => drawUpTo(drawn + PORTION)

  function headOver(at: number): Markup | false {
    const name = group?.(found[at]!)
    if (!name || (at > 0 && group!(found[at - 1]!) === name)) return false
    const count = found.filter((record) => group!(record) === name).length
    return html`<tr class="grp-hd"><td colspan="${shown().length}"><b>${pictured(name)}</b> · ${count}</td></tr>`
  }

  const query = () => asked.search?.toLowerCase().replace(/\s+/g, ' ') ?? ''
  const isAskedFor = ({ state }: Row) => !asked.states || asked.states.includes(state ?? '')

  /** All that its row says. It is worked out for those that a search comes to. */
  function wordsOf(record: Row): string {
    if (!query()) return ''
    const known = words.get(record)
    if (known !== undefined) return known
    const made = document.createElement('template')
    draw(made, row(record))
    const cells = [...made.content.querySelectorAll('td')].map(({ textContent }) => textContent)
    const text = cells.join(' ').toLowerCase().replace(/\s+/g, ' ')
    words.set(record, text)
    return text
  }

  /** As the database sorts them: rows without a value come after all others, or before them on the way down. */
  function sorted(rows: Row[]): Row[] {
    const { sort, up } = asked
    if (!sort) return rows
    const by = sort as keyof Row
    return rows.toSorted((one, other) => (up ? 1 : -1) * compare(one[by] ?? null, other[by] ?? null))
  }

  mount()
  return { show, mount }
}

function compare(one: unknown, other: unknown): number {
  if (one === null || other === null) return Number(one === null) - Number(other === null)
  if (typeof one === 'number' && typeof other === 'number') return one - other
  return String(one).localeCompare(String(other), undefined, { numeric: true })
}
