import { draw, html } from '../html'
import { $ } from '../page'
import { fillAddress, servedField } from './fields'
import { addrReady, type Suggestion, suggest } from './service'

const TYPING_PAUSE = 280
const FEWEST_LETTERS = 3
/** Between the field and the list. */
const GAP = 4

let field: HTMLInputElement | HTMLTextAreaElement | null = null
let offered: Suggestion[] = []
let selected = -1
let timer = 0
let request = 0
let filling = false

/** One set of listeners serves every address field of the page, whenever it is made. */
export function offerAddresses(): void {
  const ahead = { capture: true }
  document.addEventListener('input', onInput, ahead)
  document.addEventListener('keydown', onKey, ahead)
  document.addEventListener('focusout', ({ target }) => target === field && setTimeout(hideUnlessBack, 150), ahead)
  document.addEventListener('scroll', () => offered.length && place(), { ...ahead, passive: true })
  window.addEventListener('resize', hide)
}

function onInput({ target }: Event): void {
  const served = !filling && addrReady() ? servedField(target) : null
  if (!served) return
  field = served
  clearTimeout(timer)
  timer = window.setTimeout(search, TYPING_PAUSE)
}

async function search(): Promise<void> {
  const text = field?.value.trim() ?? ''
  const mine = ++request
  if (text.length < FEWEST_LETTERS) return hide()
  const found = await suggest(text)
  if (mine !== request) return
  if (found.length && document.activeElement === field) show(found)
  else hide()
}

function show(found: Suggestion[]): void {
  offered = found
  selected = -1
  const list = host()
  draw(
    list,
    html`${found.map(
      ({ formatted }, at) =>
        html`<div role="option" id="addr-option-${at}" data-at="${at}" aria-selected="false"><i data-ic="location"></i><span>${formatted}</span></div>`,
    )}`,
  )
  list.hidden = false
  list.scrollTop = 0
  field!.setAttribute('aria-controls', list.id)
  place()
}

function host(): HTMLElement {
  const existing = $('addr-suggestions')
  if (existing) return existing
  const made = document.createElement('div')
  made.id = 'addr-suggestions'
  made.className = 'menu places'
  made.setAttribute('role', 'listbox')
  made.setAttribute('aria-label', 'Addresses')
  // The field keeps the focus, and with it the phone's keyboard.
  made.addEventListener('mousedown', (event) => event.preventDefault())
  made.addEventListener('click', ({ target }) => {
    const row = (target as Element).closest<HTMLElement>('[data-at]')
    if (row) pick(Number(row.dataset.at))
  })
  document.body.append(made)
  return made
}

/** Below the field, or above it where the window ends or a phone's keyboard begins. */
function place(): void {
  const { left, top, bottom, width } = field!.getBoundingClientRect()
  const { offsetTop, height } = window.visualViewport!
  const room = { above: top - offsetTop - GAP, below: offsetTop + height - bottom - GAP }
  const list = host()
  const { style } = list
  style.left = `${left}px`
  style.minWidth = `${width}px`
  style.maxWidth = `${Math.max(width, 320)}px`
  style.maxHeight = ''
  const isAbove = room.below < list.offsetHeight && room.above > room.below
  if (isAbove) style.maxHeight = `${Math.min(room.above, list.offsetHeight)}px`
  style.top = `${isAbove ? top - GAP - list.offsetHeight : bottom + GAP}px`
}

function onKey(event: KeyboardEvent): void {
  if (!offered.length || event.target !== field) return
  if (event.key === 'ArrowDown') select(Math.min(selected + 1, offered.length - 1))
  else if (event.key === 'ArrowUp') select(Math.max(selected - 1, 0))
  else if (event.key === 'Enter' && selected >= 0) pick(selected)
  else if (event.key === 'Escape') hide()
  else {
    // It may confirm a dialog, and the field goes with it.
    if (event.key === 'Enter') hide()
    return
  }
  // Neither the form nor a dialog around the field may act on it.
  event.preventDefault()
  event.stopPropagation()
}

function select(row: number): void {
  selected = row
  const rows = [...host().children]
  rows.forEach((option, at) => {
    option.setAttribute('aria-selected', String(at === row))
  })
  rows[row]!.scrollIntoView({ block: 'nearest' })
  field!.setAttribute('aria-activedescendant', rows[row]!.id)
}

function pick(row: number): void {
  const picked = offered[row]
  if (!field || !picked) return
  clearTimeout(timer)
  request++
  filling = true
  try {
    fillAddress(field, picked)
  } finally {
    filling = false
    hide()
  }
}

function hideUnlessBack(): void {
  if (document.activeElement !== field) hide()
}

function hide(): void {
  offered = []
  selected = -1
  field?.removeAttribute('aria-controls')
  field?.removeAttribute('aria-activedescendant')
  const list = $('addr-suggestions')
  if (list) list.hidden = true
}
