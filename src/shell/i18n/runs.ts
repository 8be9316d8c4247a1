import { firstText } from '../../core/first-text'

/**
 * The pieces of text on the page that machine translation may change. Each keeps the English it was first seen with
 * for as long as it exists: that is looked up, and put back when English returns.
 */
const sources = new WeakMap<Text, string>()

const NEVER = 'script, style, noscript, option, textarea, [data-i18n], .wrenfold-langbox, .wf-langsel'

/** The place of what people write. The application writes there, too: a text that is wholly its own is translated. */
export const WRITTEN = 'written'

/** A time of day reads the same in every language, and the service answers only a few texts at a time. */
const TIME = /^\d{1,2}:\d\d\s?[ap]\.?\s?m\.?$/i

export function collectRuns(root: Element = document.body): Text[] {
  if (root.closest(NEVER)) return []
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
    if (node instanceof Element) return node.matches(NEVER) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP
    // A run that was translated before may hold no Latin letter any more.
    if (sources.has(node as Text)) return NodeFilter.FILTER_ACCEPT
    const text = node.nodeValue!.trim()
    return text.length >= 2 && /[a-z]/i.test(text) && !TIME.test(text)
      ? NodeFilter.FILTER_ACCEPT
      : NodeFilter.FILTER_SKIP
  })
  const runs: Text[] = []
  while (walker.nextNode()) runs.push(walker.currentNode as Text)
  for (const run of runs) if (!sources.has(run)) sources.set(run, firstText(run).trim())
  return runs
}

export function sourceOf(run: Text): string {
  return sources.get(run)!
}

/** Gives every run the text that `wording` has for its source; blanks around it stay. */
export function reword(runs: Text[], wording: (source: string, place: string) => string | undefined): void {
  for (const run of runs) {
    const now = run.data.trim()
    // With a blank of its own it would never be what stands there, and be put in for ever.
    const text = wording(sourceOf(run), isWritten(run) ? WRITTEN : placeOf(run.parentElement))?.trim()
    if (text !== undefined && now && text !== now) run.data = run.data.replace(now, () => text)
  }
}

export const isWritten = (run: Text) => Boolean(run.parentElement?.closest('[data-no-tr]'))

/** Where a word stands tells what it means: "Open" is how something is in a pill, and what to do on a button. */
export function placeOf(element: Element | null): string {
  const place = element?.closest<HTMLElement>('[data-meant], .pill, .chips, option, .btn, .mini')
  return place?.dataset.meant ?? (place && (place.matches('.btn, .mini') ? 'step' : 'state')) ?? ''
}

/** What is on the screen comes first; otherwise the page's order stays. */
export function visibleFirst(runs: Text[]): Text[] {
  const width = window.innerWidth || 1200
  const height = window.innerHeight || 800
  const visible = new Set(
    runs.filter((run) => {
      const box = run.parentElement!.getBoundingClientRect()
      return box.right > 0 && box.bottom > 0 && box.left < width && box.top < height
    }),
  )
  return [...visible, ...runs.filter((run) => !visible.has(run))]
}
