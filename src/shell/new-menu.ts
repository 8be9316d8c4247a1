import { draw, html } from '../core/html'
import { $, showView } from '../core/page'
import { drawing } from './icons'
import { isOffered, sideMenu, viewLinks } from './side-menu'

/** What can be made from anywhere: the view that makes it, its name here, and the words on that view's own add button. */
const CREATES: [view: string, label: string, words: RegExp][] = [
  ['view-invoices', 'Invoice', /new invoice/i],
  ['view-estimates', 'Estimate', /new estimate/i],
  ['view-expenses', 'Expense', /new expense/i],
  ['view-receipts', 'Sales receipt', /new receipt/i],
  ['view-recurring', 'Recurring invoice', /new recurring/i],
  ['view-customers', 'Customer', /add new|customer/i],
  ['view-items', 'Item / product', /add new|item/i],
  ['view-services', 'Recurring service', /new|service|visit|add/i],
  ['view-team-tasks', 'Task', /task|new|add/i],
  ['view-team-time', 'Time entry', /log time|time|new|add/i],
  ['view-team-workers', 'Team member', /invite|worker|new|add/i],
  ['view-team-materials', 'Material order', /material|order|new|add|purchase|po\b|supplies|supplier/i],
  ['view-team-workorders', 'Work order', /work order|new|add/i],
  ['view-support', 'Support request', /request|new|add/i],
]

declare global {
  interface Window {
    /** Shows a view and opens its create form. Missing where the person can create nothing. */
    __openCreate?: (view: string, words: RegExp) => void
  }
}

/** One launcher for whatever this person can create, at the top of the side menu. */
export function setUpNewMenu(): void {
  const menu = sideMenu()
  if (!menu || window.__openCreate) return
  const offered = new Set(
    viewLinks()
      .filter(isOffered)
      .map((link) => link.dataset.view),
  )
  const creates = CREATES.filter(([view]) => offered.has(view) && $(view))
  if (!creates.length) return
  window.__openCreate = openCreate
  menu.prepend(buildItem(creates))
}

function openCreate(view: string, words: RegExp): void {
  showView(view)
  // The view may build its toolbar only now, as it is shown for the first time.
  setTimeout(() => {
    const buttons = [...($(view)?.querySelectorAll<HTMLElement>('.cat-add') ?? [])]
    const add = buttons.find((button) => words.test(button.textContent ?? '')) ?? buttons[0]
    if (add && !add.classList.contains('open')) add.click()
  }, 90)
}

function buildItem(creates: typeof CREATES): HTMLLIElement {
  const item = document.createElement('li')
  item.className = 'menu-create'
  draw(
    item,
    html`<button type="button" class="menu-new" aria-haspopup="menu" aria-expanded="false">${drawing('add')}New</button>
      <div class="menu" role="menu" aria-label="New" hidden>${creates.map(
        ([, label]) => html`<button type="button" role="menuitem">${label}</button>`,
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
    openCreate(create[0], create[2])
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
