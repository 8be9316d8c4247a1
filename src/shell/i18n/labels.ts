import { placeOf, WRITTEN } from './runs'

/** Hints in fields, names for those who hear the page, what a choice is called: words that are no text of the page. */
const WORDS = ['placeholder', 'aria-label', 'title', 'alt', 'label']
/** The heads that columns have on a phone are the page's own also beside what somebody wrote. */
const HEADS = ['data-label']

export const LABELS = [...WORDS, ...HEADS]

const SELECTOR = [...LABELS.map((name) => `[${name}]`), 'option'].join()

/** The English that a label had, and what stands in its place. */
const known = new WeakMap<Element, Map<string, { english: string; shown: string; text?: string }>>()

type Wording = (english: string, place: string) => string | undefined

/** Gives every label the text that `wording` has for its English. */
export function relabel(root: Element, wording: Wording): void {
  for (const element of [root, ...root.querySelectorAll(SELECTOR)]) {
    for (const name of element.closest('[data-no-tr]') ? HEADS : LABELS) {
      const english = englishOf(element, name)
      const shown =
        english && (isRecord(element) ? recordIn(english, wording) : (wording(english, placeOf(element)) ?? english))
      if (!english || shown === textOf(element, name)) continue
      known.set(
        element,
        (known.get(element) ?? new Map()).set(name, { english, shown, text: optionText(element, name) }),
      )
      element.setAttribute(name, shown!)
    }
  }
}

/** A choice whose value is a record's id is called what somebody called that. */
const isRecord = (element: Element) =>
  element instanceof HTMLOptionElement && /^[\da-f]{8}-[\da-f]{4}-/.test(element.value)

/** What is known of the record stands behind its name: “Bill · no login”. */
const recordIn = (english: string, wording: Wording) =>
  english
    .split(' · ')
    .map((part, at) => wording(part, at ? '' : WRITTEN) ?? part)
    .join(' · ')

/** The text of an option stays as it is for the code that reads it: people see its label. */
function textOf(element: Element, name: string): string | null {
  const text = element.getAttribute(name)
  return text ?? optionText(element, name) ?? null
}

function englishOf(element: Element, name: string): string | null {
  const text = textOf(element, name)
  const before = known.get(element)?.get(name)
  if (before?.shown !== text) return text
  const ownText = optionText(element, name)
  // A page may call an option something else than its text, until that changes.
  return ownText === before!.text ? before!.english : ownText!
}

const optionText = (element: Element, name: string) =>
  name === 'label' && element instanceof HTMLOptionElement ? element.text : undefined
