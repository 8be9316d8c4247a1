import { today10, writeFor } from '../format'
import { html, type Markup } from '../html'
import { $ } from '../page'
import { downloadCSV } from './csv'
import type { Asked } from './portions'
import type { Chip } from './tools'

export interface Column<Row> {
  /** Names it over the table, on a phone's card and in the export. A column of buttons has no name. */
  head: string
  /** What the head means where its word means several things, as translations know it. */
  meant?: string
  /** What it says, in words: for the export, and for the cell unless that shows more. */
  text?: (row: Row) => string | number | null | undefined
  /** What the cell shows; `null` for what stands in the export only. */
  cell?: ((row: Row) => Markup) | null
  /** It says what people wrote, which stays in their words. */
  typed?: boolean
  /** Classes of its cells: how they sit in the table and on a card, see src/styles/tables.css. */
  as?: string
  /** Says more of it to whoever points at the head. */
  hint?: string
  /** What its rows are sorted by when somebody presses the head: a column of the database, or a property of rows that the page holds. */
  sort?: string
  /** Whether this page has it. */
  only?: () => boolean
}

/** What a list shows, whoever holds its records. */
export interface Shown<Row> {
  /** The table's body, by its id unless that differs between consoles. */
  body: string | (() => HTMLElement | null)
  /** What its records are called, in messages and in the name of the exported file: "invoices". */
  called: string
  columns: Column<Row>[]
  /** Begins what the search field says of itself; without it there is no search. */
  search?: string
  /** What the list can be narrowed to, or how to name a state where there is a chip for each that occurs. */
  chips?: Chip[] | ((state: string) => string)
  all?: string
  /** The chip that it begins with: its chips are parts of the list, and no filters. */
  chosen?: string
  /** Whether people can have it as a file. Some views offer one that says more. */
  exported?: boolean
  /** Id of a place for more buttons, beside the chips. */
  beside?: string
  /** What a list without any record says. */
  empty: string | Markup | (() => string | Markup)
  /** Classes of a row, such as "flagged" for one that waits for somebody. */
  rowAs?: (row: Row) => string | false | null | undefined
}

/** Draws the rows of a list, and writes them into a file. */
export function drawing<Row extends { id: string }>(declared: Shown<Row>) {
  const { body: place, called, columns, chosen, empty, rowAs } = declared
  const here = () => columns.filter(({ only }) => !only || only())
  const shown = () => here().filter(({ cell }) => cell !== null)
  const body = () => (typeof place === 'string' ? $(place) : place())

  function row(record: Row): Markup {
    const cells = shown().map(({ head, meant, text, cell, typed, as }) => {
      const said = text?.(record)
      return html`<td class="${as}" data-label="${head}"${meant && html` data-meant="${meant}"`}${typed && html` data-no-tr`}>${cell ? cell(record) : (said ?? '—') || '—'}</td>`
    })
    const classes = rowAs?.(record)
    return html`<tr data-id="${record.id}"${classes && html` class="${classes}"`}>${cells}</tr>`
  }

  /** Stands in the place of rows where there are none. */
  function nothing({ search, states }: Asked): Markup {
    const text = search
      ? 'No matches.'
      : states && !chosen
        ? `No ${called} in this filter.`
        : typeof empty === 'function'
          ? empty()
          : empty
    return html`<tr data-nohit><td colspan="${shown().length}">${text}</td></tr>`
  }

  function save(rows: Row[]): void {
    const told = here().filter(({ text }) => text)
    // In the language in which they stand over the table.
    const heads = [...body()!.closest('table')!.tHead!.rows[0]!.cells].map(({ textContent }) => textContent!.trim())
    const named = told.map((column) => heads[shown().indexOf(column)] ?? column.head)
    downloadCSV(`${called.replaceAll(' ', '-')}-${today10()}.csv`, [
      named,
      ...writeFor('en', () => rows.map((record) => told.map(({ text }) => text!(record)))),
    ])
  }

  return { body, shown, row, nothing, save }
}
