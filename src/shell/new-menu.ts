import { draw, html } from '../core/html'
import { $, showView } from '../core/page'
import { fetchLaterAreas } from './areas'
import { drawing } from './icons'
import { offeredViews, sideMenu } from './side-menu'

declare global {
  interface Window {
    /** Shows a view and opens its create form. Missing where the person can create nothing. */
    __openCreate?: (view: string, words?: RegExp) => void
  }
}

/** One launcher for whatever this person can create, at the top of the side menu. */
export function setUpNewMenu(): void {
  const menu = sideMenu()
  if (!menu || window.__openCreate) return
  const creates = offeredViews('newPlace')
  if (!creates.length) return
  window.__openCreate = openCreate
  menu.prepend(buildItem(creates))
}

async function openCreate(view: string, words = wordsOf(view)): Promise<void> {
  showView(view)
  // Its code may still be on its way, and it builds its toolbar only as it is shown for the first time.
  await fetchLaterAreas()
  setTimeout(() => {
    const buttons = [...($(view)?.querySelectorAll<HTMLElement>('.cat-add') ?? [])]
    const add = buttons.find((button) => words.test(button.textContent ?? '')) ?? buttons[0]
    if (add && !add.classList.contains('open')) add.click()
  }, 90)
}

/** An add button says what it makes: "+ New invoice". */
function wordsOf(view: string): RegExp {
  return new RegExp($(view)?.dataset.new ?? '', 'i')
}

function buildItem(creates: HTMLElement[]): HTMLLIElement {
  const item = document.createElement('li')
  item.className = 'menu-create'
  draw(
    item,
    html`<button type="button" class="menu-new" aria-haspopup="menu" aria-expanded="false">${drawing('add')}New</button>
      <div class="menu" role="menu" aria-label="New" hidden>${creates.map(
        ({ dataset }) => html`<button type="button" role="menuitem">${dataset.new}</button>`,
      )}</div>`,
  )
  const toggle = item.querySelector('button') as HTMLButtonElement
  const list = item.querySelector('.menu') as HTMLElement
  const rows = [...list.children] as HTMLElement[]
  const open = (shown: boolean) => {
    const held = list.contains(document.activeElement)
    list.hidden = !shown
    toggle.setAttribute('aria-expanded', String(shown))
    if (!shown && held) toggle.focus()
  }

  toggle.addEventListener('click', (event) => {
    event.stopPropagation()
    open(Boolean(list.hidden))
  })
  list.addEventListener('click', (event) => {
    const create = creates[rows.indexOf(event.target as HTMLElement)]
    if (!create) return
    open(false)
    openCreate(create.id)
  })
  item.addEventListener('keydown', (event) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!step) return
    event.preventDefault()
    open(true)
    const place = rows.indexOf(document.activeElement as HTMLElement)
    rows.at(place < 0 && step < 0 ? -1 : (place + step) % rows.length)?.focus()
  })
  document.addEventListener('click', (event) => {
    if (!list.hidden && !item.contains(event.target as Node)) open(false)
  })
  document.addEventListener('keydown', (event) => {
    if (event.key === 'Escape' && !list.hidden) open(false)
  })
  return item
}
