import { explain } from '../failure'
import { draw, html } from '../html'
import { toast } from '../toast'
import { type Declared, type View, view } from '../view'
import { throughout } from '../whole-page'
import { drawing, type Shown } from './drawing'
import { type Asked, MOST, type Portion, readWhole, type Source } from './portions'
import { redrawRow, replaceRecord } from './rows'
import { mountTools, type Tools } from './tools'

export interface Listed<Row> extends Shown<Row>, Pick<Declared<Portion<Row>>, 'id' | 'ofRecord' | 'respond' | 'wire'> {
  source: Source<Row>
  /** How it is sorted until somebody presses a head; otherwise by what its procedure names first, the latest before. */
  sorted?: Pick<Asked, 'sort' | 'up'>
  /**
   * How many records are in each state is counted with the rows. Over hundreds of thousands that takes longer than to read the
   * rows: such a list has them counted "apart", while people read, or "never".
   */
  counted?: 'apart' | 'never'
  /** How many records a list begins with that has others below it. The next come when somebody presses for them. */
  begins?: number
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
  const { id, ofRecord, respond, called, source, changed, begins } = listed
  const { body, shown, row, nothing, save } = drawing(listed)
  const counted = Boolean(listed.chips) && !listed.counted
  /** What people narrowed it to, and how they sorted it. */
  let asked: Asked = { ...listed.sorted, states: statesOf(listed) }
  let fromTop = false
  let tools: Tools | undefined
  let place: HTMLElement | null = null

  const self: View<Portion<Row>> = view<Portion<Row>>({
    id,
    ofRecord,
    unread: `Your ${called} could not be loaded.`,
    async read(business) {
      const before = self.data
      if (!fromTop) changed?.(business)
      // Who has scrolled down stays there when all is read again. A search changes no counts.
      const isSearch = fromTop && before
      const most = Math.min(MOST, Math.max(begins ?? PORTION, fromTop ? 0 : (before?.rows.length ?? 0)))
      const portion = await source(business, { ...asked, most, counted: counted && !isSearch })
      if (!isSearch) countApart(business)
      return { ...portion, counts: portion.counts ?? self.data?.counts }
    },
    draw(portion) {
      draw(body(), portion.rows.length ? html`${portion.rows.map(row)}` : nothing(asked))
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
      const { rows, counts } = await source(self.business, { id: record, counted })
      const now = rows.find(isAskedFor) ?? null
      replaceRecord(portion.rows, record, now)
      portion.counts = counts ?? portion.counts
      countApart(self.business)
      if (now && redrawRow(body(), record, row(now))) settle(portion)
      else self.redraw()
    },
  })

  /** A record that was changed may have left what the list is narrowed to. */
  const isAskedFor = (record: Row & { state?: string | null }) =>
    !asked.states || asked.states.includes(record.state ?? '')

  function offerMore(portion: Portion<Row> | undefined): void {
    tools!.offerMore(Boolean(portion?.next), begins ? `Show more ${called}` : undefined)
  }

  function settle(portion: Portion<Row>): void {
    offerMore(portion)
    tools!.show(portion.counts ?? {}, asked)
  }

  async function countApart(business: string): Promise<void> {
    if (!listed.chips || listed.counted !== 'apart') return
    try {
      const { counts } = await source(business, { most: 0, counted: true })
      if (business !== self.business || !self.data) return
      self.data.counts = counts
      settle(self.data)
    } catch (error) {
      // The chips narrow the list without numbers, too.
      console.warn(error)
    }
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
    // Whoever came to the end meanwhile waits for the next rows.
    offerMore(self.data)
  }

  async function readMore(): Promise<void> {
    const portion = self.data
    // Other rows are on their way, and what follows the present ones is not what people want to see.
    if (!portion?.next || isNarrowing) return
    try {
      const { rows, next } = await source(self.business, { ...asked, after: portion.next, most: PORTION })
      // Whatever was read meanwhile is newer, and has an end of its own to come to.
      if (self.data !== portion) return offerMore(self.data)
      portion.rows.push(...rows)
      portion.next = next
      body()!.insertAdjacentHTML('beforeend', html`${rows.map(row)}`.text)
      settle(portion)
    } catch (error) {
      toast(`More ${called} could not be loaded: ${explain((error as Error).message)}`)
    }
  }

  /** All that the list is narrowed to, also what nobody has scrolled to yet. */
  async function exportAll(): Promise<void> {
    try {
      const { search, states, sort, up } = asked
      save(await readWhole(source, self.business, { search, states, sort, up }))
    } catch (error) {
      toast(`Your ${called} could not be exported: ${explain((error as Error).message)}`)
    }
  }

  /** Heads, search and chips stand before anything is read. */
  function mount(): void {
    const now = body()
    if (!now?.closest('table')) return
    if (now !== place) tools = mountTools(now, listed, { narrow, readMore, exportAll })
    place = now
    // Only when it is shown a page may know which columns it has.
    tools!.drawHeads(shown())
  }

  throughout(mount)
  return Object.assign(self, { choose: (chip: string) => tools?.choose(chip) })
}

/** What the chip that a list begins with narrows it to. */
function statesOf<Row>({ chips, chosen }: Shown<Row>): string[] | undefined {
  const chip = Array.isArray(chips) && chips.find(({ name }) => name === chosen)
  return chip ? (chip.states ?? [chip.name]) : undefined
}
