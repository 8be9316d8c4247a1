import { mark, recordRows } from '../../../core/lists/rows'
import { $ } from '../../../core/page'

/** Lets a box over a list leave only the rows that hold what is typed into it. */
export function filterRows(box: string, list: string): void {
  const input = $<HTMLInputElement>(box)!
  const body = $(list)!
  const filter = () => {
    const wanted = input.value.trim().toLowerCase()
    for (const row of recordRows(body)) mark(row, 'data-searchhide', !row.textContent!.toLowerCase().includes(wanted))
  }
  input.addEventListener('input', filter)
  new MutationObserver(filter).observe(body, { childList: true })
}
