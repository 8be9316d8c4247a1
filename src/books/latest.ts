import { draw, html, type Markup } from '../core/html'
import { mountChipFilter } from '../core/lists/chips'
import { addOlder } from '../core/lists/older'
import { $ } from '../core/page'

/** The most rows that these lists draw. All others are found by their search, and count in the totals. */
const CAP = 300

interface Latest<Row> {
  listId: string
  columns: number
  /** The place of the column with the method of payment. */
  methodAt: number
  row(record: Row, older?: boolean): Markup
  /** Everything that a row shows, in one text. */
  text(record: Row): string
  /** What they are, and what the search finds them by: "payments", "a customer, invoice, or method". */
  called: string
  foundBy: string
}

/** A list of money that came in, the latest first, to be narrowed by how it was paid. */
export function latestList<Row extends object>(list: Latest<Row>) {
  const { listId, columns, row, text } = list
  let records: Row[] = []
  const findOlder = () => addOlder({ listId, records, cap: CAP, row: (record) => row(record, true), text })
  const note = () => html`<tr data-nohit><td colspan="${columns}">Showing the ${CAP} most recent of
    ${records.length.toLocaleString()} ${list.called} — the total still covers <b>all</b> of them. Type ${list.foundBy} in the search box above to find an older one.</td></tr>`
  return {
    wire() {
      $(listId)!.addEventListener('searched', findOlder)
      mountChipFilter({
        listId,
        valueOf: ({ children }) => children[list.methodAt]?.textContent,
        allLabel: 'All methods',
        format: (method) => html`<span class="pic">💳 </span>${method}`,
      })
    },
    draw(all: Row[]) {
      records = all
      draw($(listId), html`${all.slice(0, CAP).map((record) => row(record))}${all.length > CAP && note()}`)
      findOlder()
    },
  }
}
