import { busy, isBusy } from './busy'
import { explain } from './failure'
import { currencySign, locale } from './format'
import { fieldInUse, forget, unsentIn } from './half-done'
import { draw, html } from './html'
import { $ } from './page'
import { toast } from './toast'
import { keepUpToDate, newsAt } from './up-to-date'
import { lazyView } from './views'

/**
 * What a view says of itself. Its markup says the rest, so that menus know it before its code is there:
 *
 *   <section class="view" id="view-items" data-needs="money" data-new="Item" data-new-place="7" data-place="9">
 *
 * `data-needs`: who may see it, `money` or `payroll`; others don't have it. `data-new`: what the "+ New" menu makes with its
 * add button, and at which place there; `data-new-needs`: for whom. `data-place`: its place among what people open most, for the
 * bar on phones; with `data-jump` the Today panel leads there, too.
 */
export interface Declared<Data> {
  /** The element that holds it: a view of the page, or a panel in one. A page may lack it, or name it apart. */
  id: string | (() => Element | null | undefined)
  /** It shows what belongs to one record, whose id takes the place of the business. Whoever opens the record opens it. */
  ofRecord?: boolean
  /** Says that nothing could be read: "Your items could not be loaded." A hint that nobody would miss goes without. */
  unread?: string
  read(business: string): Promise<Data>
  /** What the device remembers of it, shown until the first answer comes: a weak signal may take half a minute. */
  known?(business: string): Promise<Data | null>
  draw(data: Data, element: HTMLElement): void
  /** Takes figures away that would stand for nothing while nothing could be read. */
  blank?(element: HTMLElement): void
  /**
   * What its buttons and selects do, by their `data-do`, with the record of the nearest `data-id`.
   * One that answers true has changed the record, which is then shown as it is stored.
   */
  respond?: Record<string, (id: string, data: Data, control: HTMLElement) => unknown>
  /** Listens to whatever else happens in it. It runs once. */
  wire?(element: HTMLElement): void
  /** What goes on by itself is also read every so many milliseconds while somebody looks at it. */
  every?: number
  /** The menu counts what is in it, also while nobody looks at it. */
  counted?: boolean
  /** Reads one record and draws its row again. Without it all is read. */
  renew?(id: string, data: Data): Promise<unknown>
}

export interface View<Data> {
  /** The business whose records it shows. */
  readonly business: string
  /** What the latest load read. */
  readonly data: Data | undefined
  /** Shows the records of a business. Consoles do it by themselves, when somebody comes to the view. */
  open(business: string): Promise<void>
  /** Reads and draws all of it again. Of several at once the one that began last stays. */
  load(): Promise<void>
  /** Draws again what is known. */
  redraw(): void
  /** Reads and draws one record again after it was changed. */
  renew(id: string): Promise<void>
}

/** So long it takes somebody to see that a list has moved, and not to press. */
const NOTICED = 400

type Open = (business: string) => unknown

/** The business that the console shows, and what waits for it. */
let shown = ''
const waiting: [element: string, open: Open][] = []

/**
 * Opens the views that are declared, and those that will be, for a business: each when it is first shown. The crew's
 * app opens them for the person.
 */
export function openViews(business: string): void {
  shown = business
  for (const [element, open] of waiting) lazyView(element, () => open(business))
}

/** Runs with the console's business when the view that holds an element is first shown: for forms, which list nothing. */
export function whenShown(element: string, open: Open): void {
  waiting.push([element, open])
  if (shown) lazyView(element, () => open(shown))
}

/**
 * Declares a view once; reading, reading again when there is something new, failures, late answers and presses are then
 * taken care of.
 *
 *   const items = view<Item[]>({
 *     id: 'view-items',
 *     unread: 'Your items could not be loaded.',
 *     read: (business) => readItems(business),
 *     draw: (all) => draw($('it-list'), html`${all.map(itemRow)}`),
 *     respond: { delete: (id) => hasChanged(supa.from('items').delete().eq('id', id).select('id')) },
 *   })
 */
export function view<Data>(declared: Declared<Data>): View<Data> {
  const { id, unread } = declared
  const find = () => (typeof id === 'string' ? $(id) : (id() as HTMLElement | null | undefined))
  let business = ''
  let data: Data | undefined
  let begun = 0
  let begunAt = 0
  let loading = false
  let isQuiet = false
  let wired: HTMLElement | null = null
  let waits: ReturnType<typeof setInterval> | undefined
  let latest: Promise<void> | undefined
  /** How amounts and dates were written when it was drawn. */
  let written = ''
  /** The record under a pointer that hasn't moved since others' changes were drawn, for as long as somebody needs to see them. */
  let aimedAt: string | undefined
  /** Records that were changed here and aren't shown yet as they stand now. */
  const changed = new Map<string, Promise<void>>()

  const self: View<Data> = {
    get business() {
      return business
    },
    get data() {
      return data
    },
    async open(next) {
      const element = find()
      if (!element) return
      if (next !== business) data = undefined
      business = next
      if (wired !== element) wire(element)
      wired = element
      const known = data === undefined && (await declared.known?.(next))
      if (!known || data !== undefined || next !== business) return self.load()
      data = known
      self.redraw()
      await read(true)
    },
    load: () => read(),
    redraw() {
      const element = find()
      if (!element || data === undefined) return
      const field = element.querySelector<HTMLInputElement>('[data-id] input[data-do]:focus')
      if (field && isBeingTyped(field)) {
        // Somebody is typing in a row. What they enter is saved and then drawn with the others.
        field.addEventListener('blur', () => queueMicrotask(() => isLeft(field) && self.redraw()), { once: true })
        return
      }
      written = writing()
      keepPlace(element, () => declared.draw(data as Data, element))
      for (const part of element.querySelectorAll<HTMLElement>('[inert]')) part.inert = false
    },
    async renew(record) {
      // A load under way may have read the record before it was changed.
      if (!declared.renew || data === undefined || loading) return self.load()
      const all = data
      await declared.renew(record, all).catch(self.load)
      // What was loaded meanwhile is newer than the row.
      if (data !== all) self.redraw()
    },
  }

  function read(again = false): Promise<void> {
    latest = readOnce(again)
    return latest
  }

  /** `again`: the page does it by itself, so that nothing may move under a finger, and nothing that was typed is lost. */
  async function readOnce(again: boolean): Promise<void> {
    const element = find()
    if (!element || !wired) return
    // It also stands in for a load that somebody waits for.
    isQuiet = again && (isQuiet || !loading)
    const turn = ++begun
    begunAt = performance.now()
    loading = true
    element.ariaBusy = data === undefined ? 'true' : null
    try {
      const answer = await declared.read(business)
      if (turn !== begun) return latest
      tell(element, '')
      // What somebody carries would be gone under their finger.
      if (data !== undefined && element.querySelector('[data-carried]')) return readWhenFree(element)
      if (isQuiet && data !== undefined) {
        if (isHeld(element)) return readWhenFree(element)
        // What goes on by itself also says how long it has.
        if (!declared.every && written === writing() && saysSame(answer, data)) return
      }
      data = answer
      const typed = isQuiet ? unsentIn(element).map((field) => [field, entryOf(field)] as const) : []
      if (isQuiet) rememberAim(element)
      self.redraw()
      for (const [field, entry] of typed) Object.assign(field, entry)
    } catch (error) {
      if (turn !== begun) return latest
      console.warn(error)
      if (data === undefined) declared.blank?.(element)
      if (unread) tell(element, data === undefined ? unread : `${unread} What you see here may be out of date.`)
    } finally {
      if (turn === begun) {
        loading = false
        element.ariaBusy = null
      }
    }
  }

  /** Somebody is in one of its fields, drags something, or has entered something in a row, which a new drawing would take away. */
  function isHeld(element: HTMLElement): boolean {
    const inRows = unsentIn(element).some((field) => field.closest('[data-id]'))
    return (
      inRows ||
      element.contains(fieldInUse()) ||
      Boolean(element.querySelector('[data-do]:active, [data-do][aria-busy="true"], [data-carried]'))
    )
  }

  function rememberAim(element: HTMLElement): void {
    aimedAt = recordOf(element.querySelector('[data-do]:hover'))
    setTimeout(() => (aimedAt = undefined), NOTICED)
  }

  function readWhenFree(element: HTMLElement): void {
    waits ??= setInterval(() => {
      if (isHeld(element)) return
      clearInterval(waits)
      waits = undefined
      void read(true)
    }, 1000)
  }

  function wire(element: HTMLElement): void {
    declared.wire?.(element)
    element.addEventListener('pointermove', ({ movementX, movementY }) => {
      if (movementX || movementY) aimedAt = undefined
    })
    element.addEventListener('click', answer)
    element.addEventListener('change', answer)
  }

  async function answer(event: Event): Promise<void> {
    const control = (event.target as Element).closest<HTMLElement>('[data-do], [data-read-again]')
    if (!control || answered.has(event) || control.matches('select, input') !== (event.type === 'change')) return
    if (control.dataset.readAgain !== undefined) {
      answered.add(event)
      return self.load()
    }
    const { respond = {} } = declared
    const act = Object.hasOwn(respond, control.dataset.do!) && respond[control.dataset.do!]
    if (!act) return
    answered.add(event)
    // What stands beside the list can be pressed before that has come.
    if (data === undefined) await latest
    if (data === undefined) return
    if (isBusy(control)) return void (event.type === 'change' && corrected.add(control))
    const record = recordOf(control) ?? ''
    // A list that others have changed has moved under the press, which was meant for what stood there.
    if (aimedAt !== undefined && aimedAt !== record && (event as PointerEvent).pointerType === 'mouse') return
    const change = changed.get(record)
    if (record && change && event.type === 'click') {
      // What was pressed belongs to the record as it stands now, and may not be offered any more.
      await busy(control, () => change)
      return controlsIn(find()!, control, record)
        .find((next) => next.isEqualNode(control))
        ?.click()
    }
    const all = data
    await busy(control, async () => {
      let isStored = false
      try {
        do {
          corrected.delete(control)
          sent.set(control, (control as HTMLInputElement).value)
          if ((await act(record, data ?? all, control)) === true) isStored = true
          if (corrected.has(control)) continue
          // What was chosen is stored by now, and keeps nothing new from the page.
          if (event.type === 'change') forget(control as HTMLInputElement)
          if (isStored) await renewed(record)
        } while (corrected.has(control))
      } catch (error) {
        toast(`That didn't work: ${explain((error as Error).message)}`)
      } finally {
        if (!isStored) sent.delete(control)
      }
    })
  }

  async function renewed(record: string): Promise<void> {
    const renewing = self.renew(record)
    changed.set(record, renewing)
    await renewing.finally(() => changed.get(record) === renewing && changed.delete(record))
  }

  if (!declared.ofRecord && typeof id === 'string') {
    whenShown(id, async (next) => {
      // It may be showing already: the module that declares it comes to its end first.
      await undefined
      // A page may have opened it before somebody comes to it.
      if (next !== business) await self.open(next)
    })
  }
  keepUpToDate({
    place: () => wired && find(),
    get begun() {
      return begunAt
    },
    every: declared.every,
    counted: declared.counted,
    again: () => (loading && begunAt > newsAt()) || read(true),
  })
  return self
}

/** The business may have moved to another country, and its reader to another language. */
const writing = () => `${currencySign()} ${locale()}`

/** Whether two answers are the same, so that nothing has to be drawn. What can't be compared counts as new. */
function saysSame(one: unknown, other: unknown): boolean {
  const text = (answer: unknown) =>
    JSON.stringify(answer, (_name, part) => (part instanceof Map || part instanceof Set ? [...part] : part))
  try {
    return text(one) === text(other)
  } catch {
    return false
  }
}

/** What a field says, to be said again. */
function entryOf(field: HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement) {
  return 'checked' in field && ['checkbox', 'radio'].includes(field.type)
    ? { checked: field.checked }
    : field.type === 'file'
      ? {}
      : { value: field.value }
}

/** What somebody has unfolded stays open, and who works by keyboard goes on from the same control, though it is drawn anew. */
function keepPlace(element: HTMLElement, draw: () => void): void {
  const pressed = document.activeElement as HTMLElement
  const record = recordOf(pressed)
  const unfolded = new Set([...element.querySelectorAll('details[open]')].map(placeOf))
  draw()
  for (const fold of unfolded.size ? element.querySelectorAll('details') : []) fold.open ||= unfolded.has(placeOf(fold))
  if (!pressed.dataset.do || document.activeElement !== document.body) return
  const [next] = controlsIn(element, pressed, record)
  next?.focus({ preventScroll: true })
  // As it was when they came to it: what they type replaces what stands there.
  if (next instanceof HTMLInputElement) next.select()
}

function recordOf(part: Element | null): string | undefined {
  return part?.closest<HTMLElement>('[data-id]')?.dataset.id
}

/** The record or the part of the page that something belongs to. */
function placeOf(part: Element): string {
  const { dataset, id } = part.closest<HTMLElement>('[data-id], [id]')!
  return dataset.id ?? id
}

/** What does the same for the same record. */
function controlsIn(element: HTMLElement, { dataset }: HTMLElement, record?: string): HTMLElement[] {
  const row = record === undefined ? '' : `[data-id="${CSS.escape(record)}"] `
  return [...element.querySelectorAll<HTMLElement>(`${row}[data-do="${dataset.do}"]`)]
}

/** A tick is saved at once, and nobody types in it. Half a date has no value yet. */
function isUnsaved({ type, value, defaultValue, validity }: HTMLInputElement): boolean {
  return !['checkbox', 'radio'].includes(type) && (value !== defaultValue || validity.badInput)
}

/** What fields said when they were stored, as by Enter, which leaves the cursor where it is. */
const sent = new WeakMap<Element, string>()

/** Whether somebody is in the middle of an entry, which a new drawing would take away. */
function isBeingTyped(field: HTMLInputElement): boolean {
  return isUnsaved(field) && sent.get(field) !== field.value
}

/** Whether nothing of it is still to be saved. A field that is drawn anew is left, too. */
function isLeft(field: HTMLInputElement): boolean {
  return field.isConnected && !isBusy(field) && !isBeingTyped(field)
}

/** What somebody changed again while it was being saved, or its list read anew. */
const corrected = new WeakSet<Element>()

/** Presses that a view within another has answered. */
const answered = new WeakSet<Event>()

/** Says at the head of the view what could not be read, with a way to try again. */
function tell(element: HTMLElement, text: string): void {
  element.querySelector(':scope > .unread')?.remove()
  if (!text) return
  const note = document.createElement('p')
  note.className = 'msg err unread'
  note.setAttribute('role', 'alert')
  draw(note, html`${text} <button type="button" class="mini" data-read-again>Try again</button>`)
  const head = element.querySelector(':scope > header')
  if (head) head.after(note)
  else element.prepend(note)
}
