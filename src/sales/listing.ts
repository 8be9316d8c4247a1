import { draw, html, type Markup } from '../core/html'
import { addOlder } from '../core/lists/older'
import { showPortion } from '../core/lists/portion'
import { type ListHandle, mark, mountOnList, recordRows, redrawRow } from '../core/lists/rows'
import { mountListSearch } from '../core/lists/search'
import { $ } from '../core/page'

interface Listed<Row> {
  /** Id of the table's body. */
  listId: string
  columns: () => number
  /** The most rows that the list draws by itself, the latest first. */
  cap: number
  /** Each row says its record's status in `data-status`. */
  row: (record: Row, older?: boolean) => Markup
  /** Everything that a row shows, in one text. */
  text: (record: Row) => string
  /** Missing where the section's toolbar brings it. */
  search?: { placeholder: string; exportName: string }
  filters: {
    id: string
    /** None where the list isn't filtered. */
    choices: () => readonly (readonly [name: string, sign: string, label: string])[]
    passes: (chosen: string, status: string) => boolean
    statusOf: (record: Row) => string
    /** Stands in for rows when a filter leaves none. */
    none: string
  }
  /** Id of the place beside the filter. */
  beside: string
  empty?: string
  /** What the last row says when there are more than are drawn. */
  capNote: (count: string) => Markup
}

/** The list of a business's documents, with its search, its export and a filter for their status. */
export function listingOf<Row extends { id: string }>(listed: Listed<Row>) {
  const { listId, columns, cap, row, text, search, filters, beside, empty, capNote } = listed
  const body = () => $(listId)
  let records: Row[] = []
  let filter = 'all'
  let filterBar: ListHandle | undefined
  let mounted = false

  /** Draws the latest records. The filter and the searches stay in force. */
  function drawTable(loaded: Row[]): void {
    records = loaded
    draw(
      body(),
      html`${records.slice(0, cap).map((record) => row(record))}
        ${note(html`${filters.none}`, 'none')}
        ${empty && records.length === 0 && note(html`${empty}`)}
        ${records.length > cap && note(capNote(records.length.toLocaleString()))}`,
    )
    mountTools()
    findOlder()
    filterBar?.apply()
  }

  /** Leaves the list empty while nobody can tell whether there are any. */
  function clearTable(): void {
    records = []
    body()?.replaceChildren()
  }

  /** Draws one of them again. A row that is there only while it is asked for comes anew with the others. */
  function drawOne(record: Row): void {
    const isLatest = records.indexOf(record) < cap
    if (!isLatest || !redrawRow(body(), record.id, row(record))) drawTable(records)
  }

  function setFilter(chosen: string): void {
    filter = chosen || 'all'
    mountTools()
    findOlder()
    filterBar?.apply()
    const table = body()
    if (table) showPortion(table, true)
  }

  /** Search, export and status filter over the table, once. */
  function mountTools(): void {
    if (mounted || !body()?.closest('.panel')) return
    mounted = true
    if (search) mountListSearch({ listId, ...search })
    body()!.addEventListener('searched', findOlder)
    if (!filters.choices().length) return
    filterBar = mountOnList('status', listId, (table, bar) => {
      bar.className = 'cat-toolbar no-print'
      draw(
        bar,
        html`<div class="chips" id="${filters.id}" role="group" aria-label="Filter">${filters
          .choices()
          .map(
            ([name, sign, label]) =>
              html`<button type="button" data-filter="${name}">${sign && html`<span class="pic">${sign}</span>`}${label}</button>`,
          )}</div>
        <div class="end" id="${beside}"></div>`,
      )
      bar.addEventListener('click', (event) => {
        const chosen = (event.target as Element).closest<HTMLElement>('[data-filter]')?.dataset.filter
        if (chosen) setFilter(chosen)
      })
      return () => applyFilter(table, bar)
    })
  }

  function applyFilter(table: HTMLElement, bar: HTMLElement): void {
    let passed = 0
    for (const shown of recordRows(table)) {
      const passes = isIn(shown.dataset.status ?? '')
      mark(shown, 'data-chiphide', !passes)
      if (passes) passed++
    }
    const none = table.querySelector<HTMLElement>('[data-nohit="none"]')
    if (none) none.hidden = filter === 'all' || passed > 0
    for (const button of bar.querySelectorAll<HTMLElement>('[data-filter]')) {
      const active = button.dataset.filter === filter
      button.classList.toggle('active', active)
      button.setAttribute('aria-pressed', String(active))
    }
  }

  function isIn(status: string): boolean {
    return filter === 'all' || filters.passes(filter, status)
  }

  function findOlder(): void {
    addOlder<Row>({
      listId,
      records,
      cap,
      row: (record) => row(record, true),
      text,
      ...(filter !== 'all' && { passes: (record) => isIn(filters.statusOf(record)) }),
    })
  }

  function note(content: Markup, name = ''): Markup {
    return html`<tr data-nohit="${name}"${name && html` hidden`}><td colspan="${columns()}">${content}</td></tr>`
  }

  return { drawTable, clearTable, drawOne, setFilter, mountTools }
}
