import { firstText } from '../../core/first-text'
import { delayed } from '../../core/pause'
import { throughout } from '../../core/whole-page'
import { currentPack } from '../packs/active'
import { applySafetyPresets } from '../packs/presets'
import { wordingOf } from './reword'

/**
 * The parts of a page that speak the trade's words: menus, titles, labels and buttons, the heads of tables and what stands there
 * while they are empty. Views and modules mark more with `data-term-scope`.
 */
const SCOPES = `.side-menu, .botnav, #tr-tabs, .stabs, .cat-add, .cat-back, .sheet > button, [data-term-scope],
  :is(.view, .dlg) :is(.field > label, .btn, .mini, header > h2), .view:not(#view-today) > .hello,
  .view :is(thead, tr[data-nohit]:only-child, .empty, .none, .tile > :is(span, small)), .cockpit :is(h2, .panel > .muted)`
/** What people are called and write is theirs. */
const NEVER = 'input, textarea, select, script, style, [data-no-tr], [data-first-words], #greeting'

/** The page's own markup, looked up before anybody's data stands among it. */
const written = new Map<Element, Text[]>()
throughout(() => {
  for (const view of globalThis.document?.querySelectorAll('.view:not(:has(> script))') ?? []) {
    if (written.has(view)) continue
    written.set(view, textsIn(view))
  }
})

/** What each text was last given here. */
const given = new WeakMap<Text, string>()
const hints = new WeakMap<HTMLInputElement, { first: string; given: string }>()
/** Most industries use the page's own words, and looking at every text of a console takes a phone long. */
let wasReworded = false

/** Puts the page into the words of the active industry, always from the text that stood there first. */
export function applyTerminology(root: ParentNode = document): void {
  try {
    applySafetyPresets()
    wasReworded ||= hasWords()
    if (!wasReworded) return
    reword(root)
    watchPage()
  } catch (error) {
    console.warn('The page keeps its own words', error)
  }
}

function hasWords(): boolean {
  return Object.keys(currentPack().terms).length > 0
}

function reword(root: ParentNode): void {
  const wording = wordingOf(currentPack().terms)
  const around = root instanceof Element && root.closest(SCOPES)
  for (const scope of around ? [around] : root.querySelectorAll(SCOPES)) {
    for (const text of textsIn(scope)) if (text.data.trim() && !isOwn(text, scope)) lay(text, wording)
  }
  for (const text of root === document ? [...written.values()].flat() : []) {
    if (text.isConnected && text.data.trim() && !text.parentElement!.closest(NEVER)) lay(text, wording)
  }
  for (const field of root.querySelectorAll<HTMLInputElement>('.main [placeholder]')) layPlaceholder(field, wording)
}

/** A hint in an empty field is the page's own. */
function layPlaceholder(field: HTMLInputElement, wording: (text: string) => string): void {
  const known = hints.get(field)
  if (known && field.placeholder !== known.given) return
  const first = known?.first ?? field.placeholder
  const own = wording(first)
  if (field.placeholder !== own) field.placeholder = own
  hints.set(field, { first, given: own })
}

let watched: Element | null = null

/** Views draw the heads of their lists when somebody comes to them, and dialogs come and go beside them. */
function watchPage(): void {
  const main = document.querySelector('.main')
  if (!main || main === watched) return
  watched = main
  // Looking at the whole console after every key that somebody presses would take a phone too long.
  const changed = new Set<Element>()
  const rewordChanged = delayed(() => {
    if (hasWords()) for (const place of changed) if (!liesWithin(place, changed)) reword(place)
    changed.clear()
  }, 30)
  const watch = new MutationObserver((changes) => {
    for (const { target, addedNodes } of changes) {
      for (const place of target === document.body ? addedNodes : [target]) {
        if (place instanceof Element) changed.add(place)
      }
    }
    rewordChanged()
  })
  watch.observe(main, { childList: true, subtree: true })
  watch.observe(document.body, { childList: true })
}

function lay(text: Text, wording: (text: string) => string): void {
  const first = firstText(text)
  // Anything else is a translation, which has the last word.
  if (text.data !== first && text.data !== given.get(text)) return
  const own = wording(first)
  if (text.data !== own) text.data = own
  given.set(text, own)
}

function liesWithin(place: Element, others: Set<Element>): boolean {
  for (let around = place.parentElement; around; around = around.parentElement) if (others.has(around)) return true
  return false
}

function textsIn(element: Element): Text[] {
  const all = document.createNodeIterator(element, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  for (let text = all.nextNode(); text; text = all.nextNode()) texts.push(text as Text)
  return texts
}

/** Whether somebody wrote it, within a part whose own words are the page's. */
function isOwn(text: Text, scope: Element): boolean {
  const own = text.parentElement!.closest(NEVER)
  return own !== null && own !== scope && scope.contains(own)
}
