import { busy } from '../busy'
import { explain } from '../failure'
import { today10 } from '../format'
import { draw, html, type Markup } from '../html'
import { makeButton } from '../label'
import { $ } from '../page'
import { toast } from '../toast'
import { type Declared, type View, view } from '../view'
import { downloadCSV } from './csv'
import { type Asked, MOST, type Portion, readWhole, type Source } from './portions'
import { redrawRow, replaceRecord } from './rows'
import { type Chip, mountTools, type Tools } from './tools'

export interface Column<Row> {
  /** Names it over the table, on a phone's card and in the export. A column of buttons has no name. */
  head: string
  /** What it says, in words: for the export, and for the cell unless that shows more. */
  text?: (row: Row) => string | number | null | undefined
  /** What the cell shows; `null` for what stands in the export only. */
  cell?: ((row: Row) => Markup) | null
  /** Classes of its cells: how they sit in the table and on a card, see src/styles/tables.css. */
  as?: string
  /** The column by which the database sorts when somebody presses the head. */
  sort?: string
  /** Whether this page has it. */
  only?: () => boolean
}

export interface Listed<Row> extends Pick<Declared<Portion<Row>>, 'id' | 'ofRecord' | 'respond' | 'wire'> {
  /** Id of the table's body. */
  body: string
  /** What its records are called, in messages and in the name of the exported file: "invoices". */
  called: string
  source: Source<Row>
  columns: Column<Row>[]
  /** Begins what the search field says of itself; without it there is no search. */
  search?: string
  /** What the list can be narrowed to, or how to name a state where there is a chip for each that occurs. */
  chips?: Chip[] | ((state: string) => string)
  all?: string
  /** Id of a place for more buttons, beside the chips. */
  beside?: string
  /** What a list without any record says. */
  empty: string
  /** Marks rows that wait for somebody. */
  flagged?: (row: Row) => boolean
  /** Runs when a record was changed, and whenever all are read: for what else follows from them. */
  changed?: (business: string) => unknown
}

export interface Table<Row> extends View<Portion<Row>> {
  /** Narrows it to a chip by its name, or to none with "all". */
  choose(chip: string): void
}

/** Rows that a list reads at first, and each time somebody comes to its end. */
const PORTION = 100

/**
 * Declares a list of records once: a view with search, chips, sorting, export and the next rows as they are scrolled to.
 * The page holds an empty table, `<table class="ac"><thead></thead><tbody id="tools-list"></tbody></table>`, in a panel.
 *
 *   export const tools = table<Tool>({
 *     id: 'view-tools',
 *     body: 'tools-list',
 *     called: 'tools',
 *     source: stored('list_tools'),
 *     columns: [
 *       { head: 'Tool', text: ({ name }) => name, as: 'ac-title', sort: 'name' },
 *       { head: 'Price', text: ({ price }) => money(price), as: 'num', sort: 'price' },
 *       { head: '', cell: () => html`<button type="button" class="mini" data-do="retire">Retire</button>` },
 *     ],
 *     search: 'Search tools — name, maker…',
 *     chips: [{ name: 'out', label: 'Out', states: ['lent', 'lost'] }],
 *     empty: 'No tools yet. Add one above.',
 *     respond: { retire: (id) => hasChanged(supa.from('tools').update({ retired: true }).eq('id', id).select('id')) },
 *   })
 *
 * Its procedure reads a portion with the caller's rights. However many records there are, an index on what it sorts by first
 * keeps it fast; search and export reach all of them.
 *
 *   create or replace function list_tools(p_owner uuid, p_today date, p_asked jsonb) returns jsonb language sql stable as $$
 *     select wf.portion($list$
 *       select id, name, price, created_at, status as state, concat_ws(' ', name, maker, wf.words(price)) as words
 *       from tools where owner = $1
 *     $list$, '{created_at, name, price}', '{id}', p_owner, p_today, p_asked)
 *   $$;
 */
export function table<Row extends { id: string }>(listed: Listed<Row>): Table<Row> {
  const { id, ofRecord, respond, called, source, columns, changed } = listed
  const here = () => columns.filter(({ only }) => !only || only())
  const shown = () => here().filter(({ cell }) => cell !== null)
  const body = () => $(listed.body)
  /** What people narrowed it to, and how they sorted it. */
  let asked: Asked = {}
  let fromTop = false
  let tools: Tools | undefined
  let more: HTMLButtonElement | undefined

  const self: View<Portion<Row>> = view<Portion<Row>>({
    id,
    ofRecord,
    unread: `Your ${called} could not be loaded.`,
    async read(business) {
      const before = self.data
      if (!fromTop) changed?.(business)
      // Who has scrolled down stays there when all is read again. A search changes no counts.
      const length = fromTop ? 0 : (before?.rows.length ?? 0)
      const counted = Boolean(listed.chips) && !(fromTop && before)
      const portion = await source(business, { ...asked, most: Math.min(MOST, Math.max(PORTION, length)), counted })
      return counted ? portion : { ...portion, counts: before?.counts }
    },
    draw(portion) {
      draw(body(), html`${portion.rows.map(row)}${portion.rows.length === 0 && note(nothing())}`)
      settle(portion)
    },
    blank: () => body()?.replaceChildren(),
    respond,
    wire(element) {
      mount()
      listed.wire?.(element)
    },
    async renew(record, portion) {
      changed?.(self.business)
      const { rows, counts } = await source(self.business, { id: record, counted: Boolean(listed.chips) })
      const now = rows.find(isAskedFor) ?? null
      replaceRecord(portion.rows, record, now)
      portion.counts = counts
      if (now && redrawRow(body(), record, row(now))) settle(portion)
      else self.redraw()
    },
  })

  function row(record: Row): Markup {
    const cells = shown().map(({ text, cell, as }) => {
      const said = text?.(record)
      return html`<td class="${as}"${as?.includes('clip') && html` title="${said}"`}>${cell ? cell(record) : (said ?? '—') || '—'}</td>`
    })
    return html`<tr data-id="${record.id}"${listed.flagged?.(record) && html` class="flagged"`}>${cells}</tr>`
  }

  const note = (text: string) => html`<tr data-nohit><td colspan="${shown().length}">${text}</td></tr>`

  function nothing(): string {
    if (asked.search) return 'No matches.'
    return asked.states ? `No ${called} in this filter.` : listed.empty
  }

  /** A record that was changed may have left what the list is narrowed to. */
  const isAskedFor = (record: Row & { state?: string | null }) =>
    !asked.states || asked.states.includes(record.state ?? '')

  function settle(portion: Portion<Row>): void {
    more!.hidden = !portion.next
    tools!.show(portion.counts ?? {}, asked)
  }

  /** What is asked for goes out at once. While an answer is on its way, only the latest wish waits for it. */
  let waits = false
  let isNarrowing = false
  async function narrow(wish: Asked): Promise<void> {
    asked = { ...asked, ...wish }
    tools!.show(self.data?.counts ?? {}, asked)
    waits = true
    if (isNarrowing) return
    isNarrowing = true
    while (waits) {
      waits = false
      fromTop = true
      const reading = self.load()
      fromTop = false
      await reading
    }
    isNarrowing = false
  }

  const end = new IntersectionObserver(([place]) => place!.isIntersecting && readMore(), { rootMargin: '800px' })
  async function readMore(): Promise<void> {
    const portion = self.data
    if (!portion?.next) return
    await busy(more, async () => {
      try {
        const { rows, next } = await source(self.business, { ...asked, after: portion.next, most: PORTION })
        // Whatever was read meanwhile is newer.
        if (self.data !== portion) return
        portion.rows.push(...rows)
        portion.next = next
        body()!.insertAdjacentHTML('beforeend', rows.map((record) => row(record).text).join(''))
        settle(portion)
        // It tells again where it stands: a short portion may leave it in sight.
        end.unobserve(more!)
        end.observe(more!)
      } catch (error) {
        toast(`More ${called} could not be loaded: ${explain((error as Error).message)}`)
      }
    })
  }

  /** All that the list is narrowed to, also what nobody has scrolled to yet. */
  async function exportAll(): Promise<void> {
    try {
      const { search, states, sort, up } = asked
      const rows = await readWhole(source, self.business, { search, states, sort, up })
      const told = here().filter(({ text }) => text)
      // In the language in which they stand over the table.
      const heads = [...body()!.closest('table')!.tHead!.rows[0]!.cells].map(({ textContent }) => textContent!.trim())
      const named = told.map((column) => heads[shown().indexOf(column)] ?? column.head)
      downloadCSV(`${called.replaceAll(' ', '-')}-${today10()}.csv`, [
        named,
        ...rows.map((record) => told.map(({ text }) => text!(record))),
      ])
    } catch (error) {
      toast(`Your ${called} could not be exported: ${explain((error as Error).message)}`)
    }
  }

  /** Heads, search and chips stand before anything is read. */
  function mount(): void {
    const list = body()?.closest('table')
    if (!list) return
    // Only now a page may know which columns it has.
    if (more?.isConnected) {
      tools!.drawHeads(shown())
      return
    }
    tools = mountTools(list, listed, { narrow, exportAll })
    tools.drawHeads(shown())
    more = makeButton('Show more', 'btn bare full no-print')
    more.hidden = true
    more.addEventListener('click', readMore)
    list.after(more)
    end.observe(more)
  }

  mount()
  return Object.assign(self, { choose: (chip: string) => tools?.choose(chip) })
}
