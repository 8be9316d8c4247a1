import { throughout } from '../core/whole-page'

declare global {
  interface Window {
    /** Looks for wide tables under an element and lets them become cards on phones. */
    WFAutoCard?: typeof cardTables
  }
}

const TYPED = 'textarea, input:not([type="checkbox"], [type="radio"])'

/** Watches the panels' tables from now on: whenever one gets other rows or another language, it is labelled again. */
export function keepTablesCarded(): void {
  window.WFAutoCard = cardTables
  const labelAgain = (changes: MutationRecord[]) => {
    const changed = new Set(changes.map(({ target }) => target.parentElement?.closest('table')))
    for (const table of changed) if (table) cardTable(table)
  }
  const watch = new MutationObserver(labelAgain)
  const words = new MutationObserver(labelAgain)
  throughout(() => {
    for (const table of document.querySelectorAll<HTMLTableElement>('.panel table')) {
      cardTable(table)
      for (const body of table.tBodies) {
        watch.observe(body, { childList: true })
        words.observe(body, { characterData: true, subtree: true })
      }
      if (table.tHead) watch.observe(table.tHead, { childList: true, subtree: true, characterData: true })
    }
  })
}

function cardTables(root: ParentNode = document): void {
  for (const table of root.querySelectorAll<HTMLTableElement>('.panel table')) cardTable(table)
}

/** On a phone a row of five columns or more reads better as a card: the cells say their column, and the first is the title unless another is. */
function cardTable(table: HTMLTableElement): void {
  // A column of buttons has no name, so its head is a plain cell.
  const heads = [...(table.tHead?.querySelectorAll('th, td') ?? [])].map((head) => head.textContent?.trim() ?? '')
  const bodies = [...table.tBodies]
  for (const { cells } of bodies.flatMap((body) => [...body.rows])) {
    tellSpare([...cells], heads)
    for (const cell of cells) cell.classList.toggle('endless', isEndless(cell))
  }
  if (table.classList.contains('nocard') || heads.length < 5 || bodies.some((body) => body.querySelector(TYPED))) return
  table.classList.add('ac')
  const first = Math.max(0, heads.findIndex(Boolean))
  for (const { cells } of bodies.flatMap((body) => [...body.rows])) {
    if (cells.length === 1 && cells[0]!.colSpan > 1) continue
    const own = [...cells].findIndex((cell) => cell.matches('.ac-title'))
    const title = own < 0 ? first : own
    for (const [column, cell] of [...cells].entries()) {
      // Buttons say themselves what they do.
      cell.dataset.label = cell.matches(':has(> .acts:only-child)') ? '' : (heads[column] ?? '')
      cell.classList.toggle('ac-title', column === title)
      // Without its label a dash says nothing.
      if (cell.textContent?.trim() === '—') cell.classList.remove('ac-lead')
    }
  }
}

/** Whether somebody has pasted a link there: no language has such words, and no mail address such a part. */
function isEndless(cell: HTMLElement): boolean {
  const texts = document.createTreeWalker(cell, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) if (/[!-?A-~]{40}/.test(texts.currentNode.nodeValue!)) return true
  return false
}

/**
 * Where there is no room for the columns marked as spare, the cell that says what the row is about tells what they hold:
 * nobody should approve a cost without its job.
 */
function tellSpare(cells: HTMLElement[], heads: string[]): void {
  const spare = cells.filter((cell) => cell.matches('.ac-off'))
  if (!spare.length) return
  const told = spare.flatMap((cell) => {
    const text = cell.textContent!.replace(/\s+/g, ' ').trim()
    return text && text !== '—' ? [[heads[cells.indexOf(cell)], text].filter(Boolean).join(': ')] : []
  })
  const teller =
    cells.find((cell) => !cell.matches('.ac-off, .num, .date, .id, :has(input, > .pill:first-child)')) ?? cells[0]!
  if (told.length) teller.dataset.more = told.join(' · ')
  else delete teller.dataset.more
}
