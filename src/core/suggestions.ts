import { draw, html, type Markup } from './html'
import { pictured } from './label'

type TextField = HTMLInputElement | HTMLTextAreaElement

export interface Source<Row> {
  /** What the list is called for those who hear the page. */
  label: string
  /** Milliseconds without a further keystroke before a search. */
  pause: number
  /** The rows for a text, or nothing to close the list. */
  find: (text: string) => Promise<Row[] | null>
  option: (row: Row) => Markup | string
  choose: (row: Row, field: TextField) => void
  /** Stands in for rows when there are none. */
  none?: string
  /** The label of the row that adds what was typed, or nothing where there is none. */
  addLabel?: (text: string, rows: Row[]) => string | null
  add?: (text: string) => void
  /** Whether a field that holds a text is searched as soon as it is entered. */
  searchOnEntry?: boolean
  /** The field stands for one of the rows, as a select does: it opens when it is clicked, and Enter or Tab takes the first match. */
  isChoice?: boolean
  /** Called when the field is typed into, and before it is searched because it was entered. */
  onSearch?: () => void
  /** Called when the text has changed and the pause is over. */
  onText?: () => void
}

export interface Suggestions {
  /** Closes the list and forgets the search under way. */
  close: () => void
}

/** Between the field and its list, and between the list and the edge of the window. */
const GAP = 4
const NARROWEST = 320

const served = new WeakSet<Element>()
let lists = 0

/**
 * A list that follows what is typed into a field: under it, or above it where there is no room. Rows are chosen by
 * pointer, or with the arrows and Enter. Returns null for a field that has a list already.
 *
 *   suggest(input, {
 *     label: 'Items',
 *     pause: 130,
 *     find: (text) => findItems(text),
 *     option: (item) => html`<b>${item.name}</b>${factsLine([item.sku, item.unit])}`,
 *     choose: (item) => (input.value = item.name),
 *   })
 */
export function suggest<Row>(field: TextField, source: Source<Row>): Suggestions | null {
  if (served.has(field)) return null
  served.add(field)
  const list = listFor(field, source.label)
  let rows: Row[] = []
  let timer = 0
  let search = 0
  let open: AbortController | undefined

  const close = () => {
    clearTimeout(timer)
    search++
    open?.abort()
    open = undefined
    list.remove()
    tellState(field, list, false)
  }
  const show = (markup: Markup) => {
    draw(list, markup)
    if (!open) {
      open = new AbortController()
      const { signal } = open
      // A dialog lets nobody press what lies outside it.
      ;(field.closest('dialog, main') ?? document.body).append(list)
      list.showPopover()
      const follow = () => (field.isConnected ? place(list, field) : close())
      addEventListener('scroll', follow, { capture: true, passive: true, signal })
      visualViewport?.addEventListener('resize', follow, { signal })
      const closeFrom = ({ target }: Event) => target !== field && !list.contains(target as Node) && close()
      addEventListener('pointerdown', closeFrom, { capture: true, signal })
    }
    list.scrollTop = 0
    place(list, field)
    tellState(field, list, true)
  }
  const look = async (typed = false) => {
    const mine = ++search
    const text = field.value.trim()
    const found = await source.find(text)
    if (mine !== search) return
    rows = found ?? []
    const addLabel = found && source.addLabel?.(text, rows)
    if (rows.length || addLabel || (found && (source.isChoice || source.none))) show(options(rows, source, addLabel))
    else close()
    if (source.isChoice && typed && text && rows.length) mark(field, list, null, true)
  }
  const lookSoon = (before?: () => void) => {
    clearTimeout(timer)
    timer = window.setTimeout(() => {
      before?.()
      look(true)
    }, source.pause)
  }
  const take = ({ dataset: { at } }: HTMLElement) => {
    close()
    if (at === undefined) return source.add?.(field.value.trim())
    source.choose(rows[Number(at)]!, field)
    // What the choice wrote into the field is no search.
    clearTimeout(timer)
  }

  field.addEventListener('input', () => {
    source.onSearch?.()
    lookSoon(source.onText)
  })
  field.addEventListener('focus', () => {
    if (source.searchOnEntry && field.value.trim()) lookSoon(source.onSearch)
  })
  if (source.isChoice) {
    field.addEventListener('focus', () => field.select())
    field.addEventListener('click', () => open || look())
  }
  // Whoever goes on by keyboard leaves no list lying open behind.
  field.addEventListener('blur', close)
  field.addEventListener('keydown', (event) => {
    const { key, isComposing } = event as KeyboardEvent
    if (isComposing) return
    if (!open && source.isChoice && key === 'ArrowDown') {
      event.preventDefault()
      look()
    }
    if (!open) return
    const marked = list.querySelector<HTMLElement>('[aria-selected="true"]')
    if (key === 'ArrowDown' || key === 'ArrowUp') mark(field, list, marked, key === 'ArrowDown')
    else if (key === 'Enter' && marked) take(marked)
    else if (key === 'Tab' && marked && source.isChoice) return take(marked)
    else if (key === 'Escape') close()
    else {
      // It may confirm a dialog, and what that says mustn't lie under the list.
      if (key === 'Enter') close()
      return
    }
    // Neither the form nor a dialog around the field may act on it.
    event.preventDefault()
    event.stopPropagation()
  })
  // The field keeps the focus, and with it the phone's keyboard.
  list.addEventListener('mousedown', (event) => event.preventDefault())
  list.addEventListener('click', ({ target }) => {
    const option = (target as Element).closest<HTMLElement>('[role="option"]:not([aria-disabled])')
    if (option) take(option)
  })
  return { close }
}

/** Serves every field that a selector names, also those that dialogs and rows bring later. */
export function suggestWherever<Row>(fields: string, source: Source<Row>): void {
  const serve = ({ target }: Event) => {
    if (target instanceof Element && target.matches(fields)) suggest(target as TextField, source)
  }
  document.addEventListener('focusin', serve)
  // One may have been entered before this code was there.
  document.addEventListener('input', serve, { capture: true })
}

/** What tells a row from others of a similar name, beneath it. */
export function factsLine(facts: (string | null | undefined | false)[]): Markup | '' {
  const known = facts.filter(Boolean).join(' · ')
  return known && html`<small>${known}</small>`
}

function listFor(field: TextField, label: string): HTMLElement {
  const list = document.createElement('div')
  list.id = `suggestions-${++lists}`
  list.className = 'menu suggestions'
  list.popover = 'manual'
  list.role = 'listbox'
  list.ariaLabel = label
  field.autocomplete = 'off'
  field.removeAttribute('list')
  field.ariaAutoComplete = 'list'
  // Text of several lines can't be a combobox.
  if (field instanceof HTMLInputElement) field.role = 'combobox'
  tellState(field, list, false)
  return list
}

function tellState(field: TextField, list: HTMLElement, isOpen: boolean): void {
  if (field instanceof HTMLInputElement) field.ariaExpanded = String(isOpen)
  if (isOpen) field.setAttribute('aria-controls', list.id)
  else field.removeAttribute('aria-controls')
  field.removeAttribute('aria-activedescendant')
}

function options<Row>(rows: Row[], { option, none }: Source<Row>, addLabel: string | null | undefined): Markup {
  return html`${rows.map((row, at) => html`<div role="option" aria-selected="false" data-at="${at}">${option(row)}</div>`)}
    ${rows.length === 0 && none && html`<div role="option" aria-selected="false" aria-disabled="true">${none}</div>`}
    ${addLabel && html`<div role="option" aria-selected="false" data-add><span>${pictured(addLabel)}</span></div>`}`
}

/** Below the field, or above it where the window ends or a phone's keyboard begins. */
function place(list: HTMLElement, field: TextField): void {
  const { left, top, bottom, width } = field.getBoundingClientRect()
  const { offsetTop, height } = visualViewport!
  const { clientWidth } = document.documentElement
  const room = { above: top - offsetTop - 2 * GAP, below: offsetTop + height - bottom - 2 * GAP }
  const { style } = list
  const inlineSize = Math.min(Math.max(width, NARROWEST), clientWidth - 2 * GAP)
  style.inlineSize = `${inlineSize}px`
  style.left = `${Math.max(GAP, Math.min(left, clientWidth - inlineSize - GAP))}px`
  style.maxBlockSize = ''
  const isAbove = room.below < list.offsetHeight && room.above > room.below
  style.maxBlockSize = `${Math.min(list.offsetHeight, isAbove ? room.above : room.below)}px`
  style.top = `${isAbove ? top - GAP - list.offsetHeight : bottom + GAP}px`
}

function mark(field: TextField, list: HTMLElement, marked: HTMLElement | null, down: boolean): void {
  const choices = [...list.querySelectorAll<HTMLElement>('[role="option"]:not([aria-disabled])')]
  const at = marked ? choices.indexOf(marked) + (down ? 1 : -1) : down ? 0 : choices.length - 1
  const next = choices[Math.max(0, Math.min(at, choices.length - 1))]
  if (!next) return
  if (marked) marked.ariaSelected = 'false'
  next.ariaSelected = 'true'
  next.id ||= `${list.id}-${choices.indexOf(next)}`
  next.scrollIntoView({ block: 'nearest' })
  field.setAttribute('aria-activedescendant', next.id)
}
