import { today10 } from '../format'
import { draw, html } from '../html'
import { pictured } from '../label'
import { downloadCSV } from './csv'
import { isShown, showPortion } from './portion'
import { type ListHandle, mark, mountOnList, recordRows } from './rows'

/** Rows that take a phone a moment to look through. That is done when the typing pauses, not at every key. */
const MANY = 100
const PAUSE = 200

export interface SearchOptions {
  listId: string
  placeholder?: string
  /** Start of the file's name; without it the list offers no export. */
  exportName?: string
}

/** A search over the rows of a table as they are drawn, and the export of what it shows. */
export function mountListSearch(options: SearchOptions): ListHandle | undefined {
  const { listId, placeholder = 'Search this list…', exportName } = options
  return mountOnList('search', listId, (body, bar) => {
    bar.className = 'cat-toolbar no-print'
    draw(
      bar,
      html`<label class="find"><i data-ic=search></i>
        <input type="search" placeholder="${placeholder}" aria-label="${placeholder}" autocomplete="off"></label>
        ${
          exportName &&
          html`<button type="button" class="mini end" title="Download the rows shown here as a spreadsheet (CSV)">
            ${pictured('⬇ Export CSV')}</button>`
        }
        <p class="msg" role="status"></p>`,
    )
    const input = bar.querySelector('input')!
    const note = bar.querySelector('.msg')!
    const filter = () => {
      const query = input.value.trim().toLowerCase()
      for (const row of recordRows(body)) mark(row, 'data-searchhide', !row.textContent!.toLowerCase().includes(query))
    }
    body.addEventListener('narrowed', () => {
      const query = input.value.trim()
      const nothing = query && !recordRows(body).some(isShown)
      // Older records may still be on their way.
      note.textContent = nothing ? (body.ariaBusy ? 'Searching…' : 'No matches.') : ''
    })
    const look = () => {
      // Whoever draws only a part of the records adds what is asked for.
      body.dispatchEvent(new Event('searched'))
      filter()
      showPortion(body, true)
    }
    let typing: ReturnType<typeof setTimeout> | undefined
    const settle = () => {
      clearTimeout(typing)
      typing = undefined
      look()
    }
    input.addEventListener('input', () => {
      clearTimeout(typing)
      if (body.childElementCount > MANY) typing = setTimeout(settle, PAUSE)
      else settle()
    })
    bar.querySelector('button')?.addEventListener('click', () => {
      if (typing) settle()
      downloadCSV(`${exportName}-${today10()}.csv`, shownCells(body))
    })
    return filter
  })
}

/** Heads and rows as they are on screen, without the column of actions. */
function shownCells(body: HTMLElement): string[][] {
  const heads = [...body.closest('table')!.querySelectorAll('thead th')].map(cellText)
  const named = heads.flatMap((head, place) => (head && !/action/i.test(head) ? place : []))
  const kept = named.length > 0 ? named : heads.map((_head, place) => place)
  const rows = recordRows(body).filter((row) => isShown(row) && row.querySelector('td'))
  return [
    kept.map((place) => heads[place] || `Col ${place + 1}`),
    ...rows.map((row) => kept.map((place) => (row.children[place] ? cellText(row.children[place]) : ''))),
  ]
}

/** A cell may say in `data-csv` what belongs into its column, without the marks beside it. */
function cellText(cell: Element): string {
  return ((cell as HTMLElement).dataset.csv ?? cell.textContent ?? '').replace(/\s+/g, ' ').trim()
}
