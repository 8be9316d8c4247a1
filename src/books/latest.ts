import { supa } from '../core/client'
import { explain } from '../core/failure'
import { draw, html, type Markup } from '../core/html'
import { mountChipFilter } from '../core/lists/chips'
import { addOlder } from '../core/lists/older'
import { showPortion } from '../core/lists/portion'
import { $ } from '../core/page'
import { toast } from '../core/toast'

/** The most rows that these lists draw. All others are found by their search, and count in the totals. */
const CAP = 300

/** What came in altogether, and the latest of it. */
export interface Received<Row> {
  count: number
  total: number
  latest: Row[]
}

interface Latest<Row> {
  listId: string
  /** Reads them. */
  procedure: 'list_received' | 'list_receipts'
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
export function latestList<Row extends { id: string }>(list: Latest<Row>) {
  const { listId, procedure, columns, row, text, called } = list
  let business = ''
  let count = 0
  /** The latest, or all since somebody needed more. */
  let records: Row[] = []
  let reading: Promise<Row[]> | undefined

  async function ask(most?: number): Promise<Received<Row>> {
    const { data, error } = await supa.rpc(procedure, { p_owner: business, p_most: most })
    if (error) throw new Error(error.message)
    return data
  }

  /** All of them. There may be tens of thousands, so that they are read for those who search or print only. */
  async function all(): Promise<Row[]> {
    if (records.length >= count) return records
    const begun = (reading ??= ask().then(({ latest }) => latest))
    try {
      const whole = await begun
      if (reading === begun) {
        records = whole
        count = whole.length
      }
      return whole
    } finally {
      if (reading === begun) reading = undefined
    }
  }

  async function findOlder(): Promise<void> {
    const body = $(listId)!
    const isSearched = body.closest('.panel')!.querySelector<HTMLInputElement>('input[type="search"]')?.value.trim()
    if (isSearched && records.length < count) {
      body.ariaBusy = 'true'
      await all().catch(({ message }) => toast(`Older ${called} could not be searched: ${explain(message)}`))
      body.ariaBusy = null
      showPortion(body, true)
    }
    addOlder({ listId, records, cap: CAP, row: (record) => row(record, true), text })
  }

  const note = () => html`<tr data-nohit><td colspan="${columns}">Showing the ${CAP} most recent of
    ${count.toLocaleString()} ${called} — the total still covers <b>all</b> of them. Type ${list.foundBy} in the search box above to find an older one.</td></tr>`

  return {
    all,
    named: (id: string) => records.find((record) => record.id === id)!,
    read(owner: string) {
      business = owner
      return ask(CAP)
    },
    wire() {
      $(listId)!.addEventListener('searched', findOlder)
      mountChipFilter({
        listId,
        valueOf: ({ children }) => children[list.methodAt]?.textContent,
        allLabel: 'All methods',
        format: (method) => html`<span class="pic">💳 </span>${method}`,
      })
    },
    draw(received: Received<Row>) {
      count = received.count
      records = received.latest
      reading = undefined
      draw($(listId), html`${records.map((record) => row(record))}${count > CAP && note()}`)
      findOlder()
    },
  }
}
