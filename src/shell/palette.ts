/*
 * Builds a dialog that finds entries of the side menu by typed letters and follows the chosen one
 * by clicking its link. The state lives in the closure of `setUpPalette`: opening reads the menu
 * into `pages`, `filter` narrows that to `results` and draws them, and `select` marks one row.
 * Rows and `results` share their order, so the place of a row is its index in `results`.
 */
import { draw, html } from '../core/html'
import { showModal } from '../core/modal'
import { $ } from '../core/page'
import { drawing } from './icons'
import { firstWordsOf, isOffered, labelOf, sideMenu, viewLinks } from './side-menu'

const MOST = 60

export interface Page {
  label: string
  link: HTMLElement
  /** Title of the menu group that holds it. */
  group: string
  /** What the page itself is called, and what its entry says in other trades: people look for either. */
  alias: string
}

declare global {
  interface Window {
    __cmdkOpen?: () => void
  }
}

/** The pages whose name or group holds the typed text, in the order of the menu. */
function findPages(pages: Page[], query: string): Page[] {
  // An empty text is part of every string, so the palette opens with the whole menu, up to `MOST`
  // entries.
  const text = query.trim().toLowerCase()
  return pages
    .filter(({ label, group, alias }) => `${label} ${group} ${alias}`.toLowerCase().includes(text))
    .slice(0, MOST)
}

/** Jump to any view by typing a few letters of its name: Ctrl+K, or "Search…" in the side menu. */
export function setUpPalette(): void {
  // A second call would add another dialog and another listener for the shortcut, and the two
  // would answer the same key.
  if (window.__cmdkOpen) return
  const dialog = buildDialog()
  const input = dialog.querySelector('input') as HTMLInputElement
  const list = dialog.querySelector('[role="listbox"]') as HTMLElement
  const nothing = dialog.querySelector('.none') as HTMLElement
  let pages: Page[] = []
  let results: Page[] = []
  let selected = 0

  const open = () => {
    pages = readMenu()
    input.value = ''
    // Setting `value` from code fires no input event, so the list has to be drawn from here.
    filter()
    showModal(dialog)
  }
  const filter = () => {
    results = findPages(pages, input.value)
    nothing.hidden = results.length > 0
    list.hidden = !results.length
    draw(
      list,
      html`${results.map(
        ({ label, group }, place) =>
          html`<div role="option" id="cmdk-${place}">${label}${group && html` <small>${group}</small>`}</div>`,
      )}`,
    )
    select(0)
  }
  const select = (place: number) => {
    // Keeps the place within the rows without wrapping: with 5 results, going down from 4 stays at
    // 4. Without results the upper bound is -1, which is lifted to 0, and no row is found there.
    selected = Math.max(0, Math.min(place, results.length - 1))
    for (const [index, row] of [...list.children].entries())
      row.setAttribute('aria-selected', String(index === selected))
    const row = list.children[selected]
    row?.scrollIntoView({ block: 'nearest' })
    // Focus stays in the input while the arrows move. This attribute tells screen readers which
    // row is meant, and goes when no row is left.
    if (row) input.setAttribute('aria-activedescendant', row.id)
    else input.removeAttribute('aria-activedescendant')
  }
  const choose = (page: Page | undefined) => {
    if (!page) return
    // Closes first, so that the view comes up without a modal dialog over it.
    dialog.close()
    page.link.click()
  }

  input.addEventListener('input', filter)
  input.addEventListener('keydown', (event) => {
    const act = {
      ArrowDown: () => select(selected + 1),
      ArrowUp: () => select(selected - 1),
      Enter: () => choose(results[selected]),
      Escape: () => dialog.close(),
    }[event.key]
    // Other keys go on to the input as usual. While an input method is composing a word, Enter and
    // the arrows belong to it.
    if (!act || event.isComposing) return
    event.preventDefault()
    act()
  })
  dialog.addEventListener('click', (event) => {
    // Each filtering draws the rows anew, so one listener on the dialog serves them all.
    const row = (event.target as Element).closest('[role="option"]')
    if (row) choose(results[[...list.children].indexOf(row)])
  })
  document.addEventListener('keydown', (event) => {
    // With Shift or Caps Lock the key arrives as "K", hence the lower case. The default is
    // prevented because browsers may use this shortcut themselves.
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'k') return
    event.preventDefault()
    if (dialog.open) dialog.close()
    else open()
  })
  window.__cmdkOpen = open
  addTrigger(open)
}

function buildDialog(): HTMLDialogElement {
  const dialog = document.createElement('dialog')
  dialog.setAttribute('aria-label', 'Command palette')
  draw(
    dialog,
    html`<section class="palette">
      <label>${drawing('search')}<input autofocus placeholder="Search or jump to a page…" aria-label="Search pages" role="combobox" aria-expanded="true" aria-controls="cmdk-list" aria-autocomplete="list" autocomplete="off" spellcheck="false"></label>
      <div role="listbox" id="cmdk-list" aria-label="Pages" data-no-tr></div>
      <p class="none" role="status" hidden>No matching pages</p>
      <footer><span>↑ ↓ navigate</span><span data-meant="step">↵ open</span><span>esc close</span></footer>
    </section>`,
  )
  document.body.append(dialog)
  return dialog
}

function addTrigger(open: () => void): void {
  const menu = sideMenu()
  // Without a side menu there is no button, and the shortcut still works.
  if (!menu || menu.querySelector('.menu-find')) return
  const item = document.createElement('li')
  draw(
    item,
    html`<button type="button" class="menu-find">${drawing('search')}Search…<kbd data-no-tr>Ctrl K</kbd></button>`,
  )
  item.addEventListener('click', open)
  menu.prepend(item)
}

/**
 * Lists the offered entries that have a label. `alias` joins the heading of the view with the
 * first words of its entry; it is searched but not shown.
 */
function readMenu(): Page[] {
  return viewLinks()
    .filter(isOffered)
    .map((link) => ({
      label: labelOf(link),
      link,
      group: labelOf(link.closest('.nav-group')?.querySelector('.nav-head')),
      alias: `${$(link.dataset.view!)?.querySelector('h1')?.textContent ?? ''} ${firstWordsOf(link)}`,
    }))
    .filter(({ label }) => label)
}
