import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'

export interface Source<Row> {
  /** What the list is called for those who hear the page. */
  label: string
  /** Milliseconds without a further keystroke before a search. */
  pause: number
  /** Called when the field is typed into, and before it is searched again because it was entered. */
  onSearch?: () => void
  /** Called when the text has changed and the pause is over. */
  onText?: () => void
  /** The rows for a text, or nothing to close the list. */
  find: (text: string) => Promise<Row[] | null>
  option: (row: Row) => Markup
  /** The label of the row that adds what was typed, or nothing where there is none. */
  addLabel: (text: string, rows: Row[]) => string | null
  /** What stands in for rows when there are none. */
  none?: string
  choose: (row: Row) => void
  add: (text: string) => void
}

export interface TypeAhead {
  /** Closes the list and forgets the search under way. */
  close: () => void
}

let lists = 0

/** The list that lies open, if any. A press anywhere else closes it. */
let open: { input: HTMLInputElement; list: HTMLElement; close: () => void } | undefined
document.addEventListener('mousedown', ({ target }) => {
  if (open && target !== open.input && !open.list.contains(target as Node)) open.close()
})

/** A list under a text field that follows what is typed. Rows are chosen by pointer or with the arrows and Enter. */
export function typeAhead<Row>(input: HTMLInputElement, source: Source<Row>): TypeAhead {
  const list = listUnder(input, source.label)
  let rows: Row[] = []
  let timer = 0
  let search = 0

  const close = () => {
    clearTimeout(timer)
    search++
    if (open?.list === list) open = undefined
    list.hidden = true
    input.setAttribute('aria-expanded', 'false')
    input.removeAttribute('aria-activedescendant')
  }
  const look = async () => {
    const mine = ++search
    const text = input.value.trim()
    const found = await source.find(text)
    if (mine !== search) return
    rows = found ?? []
    const addLabel = found && source.addLabel(text, rows)
    if (!found || (rows.length === 0 && !addLabel)) return close()
    draw(list, options(rows, source, addLabel))
    list.scrollTop = 0
    list.hidden = false
    open = { input, list, close }
    place(list, input)
    // On a phone the keyboard leaves little room beneath the field.
    list.scrollIntoView({ block: 'nearest' })
    input.setAttribute('aria-expanded', 'true')
    input.removeAttribute('aria-activedescendant')
  }
  const take = (option: Element | null) => {
    const { at, add } = (option as HTMLElement | null)?.dataset ?? {}
    if (at === undefined && add === undefined) return
    close()
    if (at === undefined) source.add(input.value.trim())
    else source.choose(rows[Number(at)]!)
  }

  input.addEventListener('input', () => {
    source.onSearch?.()
    clearTimeout(timer)
    timer = window.setTimeout(() => {
      source.onText?.()
      look()
    }, source.pause)
  })
  input.addEventListener('focus', () => {
    if (!input.value.trim()) return
    clearTimeout(timer)
    timer = window.setTimeout(() => {
      source.onSearch?.()
      look()
    }, source.pause)
  })
  // Whoever goes on by keyboard leaves no list lying open behind.
  input.addEventListener('blur', close)
  input.addEventListener('keydown', (event) => {
    if (list.hidden || event.isComposing) return
    const marked = list.querySelector('[aria-selected="true"]')
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') mark(input, list, marked, event.key === 'ArrowDown')
    else if (event.key === 'Enter' && marked) take(marked)
    else if (event.key === 'Escape') close()
    else return
    // A dialog around the field would close on the same key.
    event.preventDefault()
    event.stopPropagation()
  })
  // Pressed, not clicked: the choice must stand before the field loses the focus.
  list.addEventListener('mousedown', (event) => {
    event.preventDefault()
    take((event.target as Element).closest('[role="option"]'))
  })
  return { close }
}

function listUnder(input: HTMLInputElement, label: string): HTMLElement {
  const list = document.createElement('div')
  list.id = `cp-dd-${++lists}`
  list.className = 'menu cp-dd'
  list.hidden = true
  list.setAttribute('role', 'listbox')
  list.setAttribute('aria-label', label)
  input.autocomplete = 'off'
  input.removeAttribute('list')
  input.setAttribute('role', 'combobox')
  input.setAttribute('aria-autocomplete', 'list')
  input.setAttribute('aria-expanded', 'false')
  input.setAttribute('aria-controls', list.id)
  const frame = input.parentElement!
  if (getComputedStyle(frame).position === 'static') frame.style.position = 'relative'
  frame.append(list)
  return list
}

function options<Row>(rows: Row[], { option, none }: Source<Row>, addLabel: string | null): Markup {
  return html`${rows.map((row, at) => html`<div role="option" aria-selected="false" data-at="${at}">${option(row)}</div>`)}
    ${rows.length === 0 && none && html`<div role="option" aria-disabled="true" aria-selected="false">${none}</div>`}
    ${addLabel && html`<div role="option" aria-selected="false" data-add><span>${pictured(addLabel)}</span></div>`}`
}

function place(list: HTMLElement, input: HTMLInputElement): void {
  list.style.insetBlockStart = `${input.offsetTop + input.offsetHeight + 4}px`
  list.style.insetInlineStart = `${input.offsetLeft}px`
  list.style.inlineSize = `${Math.max(input.offsetWidth, 260)}px`
}

function mark(input: HTMLInputElement, list: HTMLElement, marked: Element | null, down: boolean): void {
  const choices = [...list.querySelectorAll<HTMLElement>('[role="option"]:not([aria-disabled])')]
  const at = marked ? choices.indexOf(marked as HTMLElement) + (down ? 1 : -1) : down ? 0 : choices.length - 1
  const next = choices[Math.max(0, Math.min(at, choices.length - 1))]!
  marked?.setAttribute('aria-selected', 'false')
  next.setAttribute('aria-selected', 'true')
  next.id ||= `${list.id}-${choices.indexOf(next)}`
  next.scrollIntoView({ block: 'nearest' })
  input.setAttribute('aria-activedescendant', next.id)
}

/** What tells a row from others of a similar name, beneath it. */
export function factsLine(facts: (string | null | undefined | false)[]) {
  const known = facts.filter(Boolean).join(' · ')
  return known && html`<small>${known}</small>`
}

/** What a form does with a choice can't undo the choice. */
export function attempt(act: () => unknown): void {
  try {
    act()
  } catch (error) {
    console.warn(error)
  }
}
