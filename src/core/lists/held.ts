import { draw, esc, html, type Markup } from '../html'
import { pictured } from '../label'
import { drawing, type Shown } from './drawing'
import type { Asked } from './portions'
import { mountTools, type Tools } from './tools'

interface HeldList<Row> extends Shown<Row> {
  /** Heads under which rows stand together, by their state. Rows in any other state come last, without a head. */
  groups?: Record<string, string>
  /** A list that begins with its first few rows and goes on when somebody wants all of them. */
  begins?: { most: number; more(all: number): string }
}

export interface Held<Row> {
  /** Shows these rows, as people have narrowed and sorted the list. */
  show(rows: Row[]): void
  /** Puts heads, search and chips over the table before there are rows, where the page learns late which table it is. */
  mount(): void
  /** The rows that people have narrowed it to, drawn or not. */
  found(): Row[]
}

/** Rows that are drawn at first, and each time somebody comes to their end. */
const PORTION = 100

/**
 * The same table as `table()`, over rows that the page holds: a view reads them for all that it shows, and hands them over
 * when it draws. Chips narrow it to the `state` of its rows. What the buttons in it do, the view says.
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
  const { groups = {}, begins } = listed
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
    // Paper has no end to scroll to.
    window.addEventListener('beforeprint', () => now === place && drawUpTo(found.length))
  }

  function show(rows: Row[]): void {
    all = rows
    words = new Map()
    mount()
    if (place) redraw(drawn)
  }

  function narrow(wish: Asked): void {
    asked = { ...asked, ...wish }
    redraw(0)
  }

  function redraw(least: number): void {
    found = sorted(all.filter((record) => isAskedFor(record) && wordsOf(record).includes(esc(query()))))
    const heads = Object.keys(groups)
    if (heads.length) found = [...heads, null].flatMap((head) => found.filter((record) => headOf(record) === head))
    draw(place, found.length ? html`` : nothing(asked))
    drawn = 0
    // Whoever looks for something looks through all of it.
    const isShort = begins && !query() && least <= begins.most
    drawUpTo(isShort ? begins.most : Math.max(PORTION, least))
    const counts: Record<string, number> = {}
    for (const { state } of all) if (state) counts[state] = (counts[state] ?? 0) + 1
    tools!.show(counts, asked)
  }

  function drawUpTo(most: number): void {
    const rows = found.slice(drawn, most)
    place!.insertAdjacentHTML('beforeend', html`${rows.map((record, at) => [headOver(drawn + at), row(record)])}`.text)
    drawn += rows.length
    const waits = begins && drawn === begins.most && begins.more(found.length)
    tools!.offerMore(drawn < found.length, waits || undefined)
  }

  function readMore(): void {
    const next = drawn
    drawUpTo(drawn + PORTION)
    // The button is gone by now.
    if (next === begins?.most) place!.querySelectorAll<HTMLElement>('[data-id]')[next]?.querySelector('button')?.focus()
  }

  const headOf = ({ state }: Row) => (Object.hasOwn(groups, state ?? '') ? state! : null)

  function headOver(at: number): Markup | false {
    const head = headOf(found[at]!)
    if (!head || (at > 0 && headOf(found[at - 1]!) === head)) return false
    const count = found.filter((record) => headOf(record) === head).length
    return html`<tr class="grp-hd"><td colspan="${shown().length}"><b>${pictured(groups[head]!)}</b> · ${count}</td></tr>`
  }

  const query = () => asked.search?.toLowerCase().replace(/\s+/g, ' ') ?? ''
  const isAskedFor = ({ state }: Row) => !asked.states || asked.states.includes(state ?? '')

  /** All that its row says, escaped as it is there. It is worked out for those that a search comes to. */
  function wordsOf(record: Row): string {
    if (!query()) return ''
    const known = words.get(record)
    if (known !== undefined) return known
    const apart = row(record).text.replace(/<\/(td|div|li|small)>/g, ' ')
    const text = apart
      .replace(/<[^>]*>/g, '')
      .replace(/\s+/g, ' ')
      .toLowerCase()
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
  return { show, mount, found: () => found }
}

function compare(one: unknown, other: unknown): number {
  if (one === null || other === null) return Number(one === null) - Number(other === null)
  if (typeof one === 'number' && typeof other === 'number') return one - other
  return String(one).localeCompare(String(other), undefined, { numeric: true })
}
