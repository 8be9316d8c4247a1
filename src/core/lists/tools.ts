import { busy } from '../busy'
import { fmtCount } from '../format'
import { draw, html, type Markup } from '../html'
import { makeButton, pictured } from '../label'
import { $ } from '../page'
import type { Column, Shown } from './drawing'
import type { Asked } from './portions'

/** One thing that a list can be narrowed to. */
export interface Chip {
  name: string
  /** May begin with a pictograph. */
  label: string
  /** The states that it shows, where it isn't the one of its name. */
  states?: string[]
}

export interface Tools {
  drawHeads(columns: Column<any>[]): void
  /** Shows how many records there are of each state, and what the list is narrowed to and sorted by. */
  show(counts: Record<string, number>, asked: Asked): void
  choose(chip: string): void
  /** Tells whether there are more rows. They come by themselves to whoever scrolls to the end, or with a button that says so. */
  offerMore(isThere: boolean, label?: string): void
}

interface Actions {
  narrow(wish: Asked): unknown
  readMore(): unknown
  exportAll(): Promise<void>
}

/** The heads of a list, over it the search, the export and the chips, and under it the way to its next rows. */
export function mountTools<Row>(
  body: HTMLElement,
  { search, chips, all = 'All', chosen = 'all', beside, exported = true }: Shown<Row>,
  { narrow, readMore, exportAll }: Actions,
): Tools {
  let offered: Chip[] = []
  const list = body.closest('table')!
  const heads = list.createTHead()
  const finder = barOver(body)
  const narrower = document.createElement('div')
  narrower.className = finder.className
  const isShared = finder.childElementCount > 0
  finder.insertAdjacentHTML(
    'afterbegin',
    html`${
      search &&
      html`<label class="find"><i data-ic=search></i>
      <input type="search" maxlength="200" placeholder="${search}" aria-label="${search}" autocomplete="off"></label>`
    }
      ${
        exported &&
        html`<button type="button" class="mini${!isShared && ' end'}" data-export title="Download all that this list finds as a spreadsheet (CSV)">${pictured('⬇ Export CSV')}</button>`
      }`.text,
  )
  draw(
    narrower,
    html`<div class="chips" role="group" aria-label="Filter"></div>${beside && html`<div class="end" id="${beside}"></div>`}`,
  )
  const bar = narrower.querySelector<HTMLElement>('.chips')!
  finder.after(narrower)

  heads.addEventListener('click', ({ target }) => {
    const { sort } = (target as Element).closest<HTMLElement>('[data-sort]')?.dataset ?? {}
    if (!sort) return
    const cell = (target as Element).closest('th')!
    // Names begin with A, amounts and days with the largest.
    narrow({ sort, up: cell.ariaSort ? cell.ariaSort === 'descending' : !cell.matches('.num, .date') })
  })
  finder.querySelector('input')?.addEventListener('input', ({ target }) => {
    narrow({ search: (target as HTMLInputElement).value.trim() })
  })
  const exporter = finder.querySelector<HTMLElement>('[data-export]')
  exporter?.addEventListener('click', () => busy(exporter, exportAll))
  const more = makeButton('Show more', 'btn bare full no-print')
  more.hidden = true
  const go = () => busy(more, readMore)
  more.addEventListener('click', go)
  list.after(more)
  // A busy device tells of several moments at once, of which the last one counts.
  const end = new IntersectionObserver((places) => places.at(-1)!.isIntersecting && go(), { rootMargin: '800px' })
  bar.addEventListener('click', ({ target }) => {
    const { filter } = (target as Element).closest<HTMLElement>('[data-filter]')?.dataset ?? {}
    if (filter) choose(filter)
  })

  function choose(name: string): void {
    const chip = offered.find((one) => one.name === name)
    chosen = chip ? name : 'all'
    narrow({ states: chip && (chip.states ?? [name]) })
  }

  function drawChips(counts: Record<string, number>, isRead = true): void {
    const each = (label: (state: string) => string) =>
      Object.keys(counts)
        .sort((one, other) => one.localeCompare(other))
        .map((state) => ({ name: state, label: label(state) }))
    offered = typeof chips === 'function' ? each(chips) : (chips ?? [])
    // Which chips there are may only be known with the rows: their line has its room before.
    narrower.hidden = !chips || (isRead && !offered.length)
    const focused = bar.contains(document.activeElement)
    draw(bar, html`${[{ name: 'all', label: all }, ...offered].map((chip) => button(chip, counts))}`)
    if (focused) bar.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus()
  }

  function button({ name, label, states = [name] }: Chip, counts: Record<string, number>): Markup {
    const count = states.reduce((sum, state) => sum + (counts[state] ?? 0), 0)
    return html`<button type="button" data-filter="${name}" aria-pressed="${name === chosen}">${signed(label)}${count > 0 && ` (${fmtCount(count)})`}</button>`
  }

  drawChips({}, false)
  return {
    choose,
    offerMore(isThere, label) {
      more.hidden = !isThere
      draw(more, html`${label ?? 'Show more'}`)
      // It tells again where it stands: a short portion may leave it in sight.
      end.unobserve(more)
      if (!label) end.observe(more)
    },
    drawHeads: (columns) => draw(heads, html`<tr>${columns.map(head)}</tr>`),
    show(counts, { sort, up }) {
      drawChips(counts)
      // The last record of a state that had a chip of its own may be gone.
      if (chosen !== 'all' && !offered.some(({ name }) => name === chosen)) choose('all')
      for (const cell of heads.querySelectorAll<HTMLElement>('th:has([data-sort])')) {
        const isSorted = cell.querySelector<HTMLElement>('[data-sort]')!.dataset.sort === sort
        cell.ariaSort = isSorted ? (up ? 'ascending' : 'descending') : null
      }
    },
  }
}

/** Offers something beside the chips. Without an offer its place takes no room. */
export function offerBeside(id: string, offer: Markup | false): void {
  const place = $(id)
  if (!place) return
  place.hidden = !offer
  draw(place, html`${offer}`)
}

/** The bar over a list, for its search and for what is added to it. */
export function barOver(body: HTMLElement): HTMLElement {
  const id = `${body.id}-searchbar`
  const known = $(id)
  if (known) return known
  const bar = document.createElement('div')
  bar.id = id
  bar.className = 'cat-toolbar no-print'
  body.closest('table')!.before(bar)
  return bar
}

function head<Row>({ head: name, meant, as = '', sort, hint }: Column<Row>): Markup {
  // How its cells sit on a card is nothing to the head.
  const kind = as.split(' ').filter((one) => !['ac-title', 'ac-lead', 'ac-third', 'id'].includes(one))
  if (!name) return html`<td></td>`
  return html`<th class="${kind.join(' ')}"${meant && html` data-meant="${meant}"`}${hint && html` title="${hint}"`}>${sort ? html`<button type="button" data-sort="${sort}">${name}</button>` : name}</th>`
}

/** A label whose pictograph the page may leave out. */
function signed(label: string): Markup {
  const [, sign, rest] = /^(\p{Extended_Pictographic}\S*\s+|✓ |✕ )(.+)$/su.exec(label) ?? []
  return sign ? html`<span class="pic">${sign}</span>${rest}` : html`${label}`
}
