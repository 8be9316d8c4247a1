/*
 * Counts the values that a table's rows have, draws a chip for each, and marks the rows that the
 * chosen chip leaves out. The choice lives in the closure that `mountOnList` is given; a press
 * changes it and runs the same `filter` that is handed back, which counts and draws afresh.
 */
import { draw, html, type Markup } from '../html'
import { showPortion } from './portion'
import { type ListHandle, mark, mountOnList, recordRows } from './rows'

export interface ChipOptions {
  listId: string
  /** What a row counts as; nothing or "—" for no value. */
  valueOf: (row: HTMLElement) => unknown
  allLabel?: string
  format?: (value: string) => string | Markup
}

/** Chips over a table that narrow it to one value of a column. */
export function mountChipFilter(options: ChipOptions): ListHandle | undefined {
  const { listId, allLabel = 'All', format = String } = options
  return mountOnList('chip', listId, (body, bar) => {
    let chosen: string | null = null
    const filter = () => {
      const valued = recordRows(body).map((row) => ({ row, value: valueIn(row, options.valueOf) }))
      const counts = new Map<string, number>()
      for (const { value } of valued) if (value) counts.set(value, (counts.get(value) ?? 0) + 1)
      // When the last row with the chosen value is gone, its chip goes too; keeping the choice
      // would hide every row with no chip pressed.
      if (chosen !== null && !counts.has(chosen)) chosen = null
      // A row without a value has '' here, so it shows only under the first chip.
      for (const { row, value } of valued) mark(row, 'data-chiphide', chosen !== null && value !== chosen)
      bar.hidden = counts.size === 0
      const values = [...counts.keys()].sort((one, other) => one.localeCompare(other))
      // Drawing replaces the buttons, so the focus has to be noted before and given to the pressed
      // chip after.
      const focused = bar.contains(document.activeElement)
      draw(
        bar,
        html`<button type="button" aria-pressed="${chosen === null}">${allLabel}</button>
          ${values.map(
            (value) => html`<button type="button" data-value="${value}" aria-pressed="${value === chosen}">
              ${format(value)} (${counts.get(value)})</button>`,
          )}`,
      )
      if (focused) bar.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus()
    }
    bar.className = 'chips no-print'
    bar.setAttribute('role', 'group')
    bar.setAttribute('aria-label', 'Filter')
    bar.addEventListener('click', (event) => {
      const chip = (event.target as Element).closest('button')
      if (!chip) return
      // The first chip carries no value, which means no narrowing.
      chosen = chip.dataset.value ?? null
      filter()
      showPortion(body, true)
    })
    return filter
  })
}

/**
 * Gives ' Open ' as 'Open', and '' for null, '—' or a reader that throws, so one odd row can't
 * stop the filter.
 */
function valueIn(row: HTMLElement, read: ChipOptions['valueOf']): string {
  try {
    const value = String(read(row) ?? '').trim()
    return value === '—' ? '' : value
  } catch {
    return ''
  }
}
