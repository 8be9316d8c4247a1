import { firstText } from '../../core/first-text'
import { currentPack } from '../packs/active'
import { applySafetyPresets } from '../packs/presets'
import { wordingOf } from './reword'

/** The parts of a page that speak the trade's words. Views and modules mark theirs with `data-term-scope`. */
const SCOPES = '.side-menu, .tr-tabs, #tr-tabs, [data-term-scope]'
const NEVER = 'input, textarea, select, script, style'

/** What each text was last given here. */
const given = new WeakMap<Text, string>()

/** Puts the page into the words of the active industry, always from the text that stood there first. */
export function applyTerminology(root: ParentNode = document): void {
  try {
    applySafetyPresets()
    const reword = wordingOf(currentPack().terms)
    for (const scope of root.querySelectorAll(SCOPES)) for (const text of textsIn(scope)) lay(text, reword)
  } catch (error) {
    console.warn('The page keeps its own words', error)
  }
}

function lay(text: Text, reword: (text: string) => string): void {
  const first = firstText(text)
  // Anything else is a translation, which has the last word.
  if (text.data !== first && text.data !== given.get(text)) return
  const own = reword(first)
  if (text.data !== own) text.data = own
  given.set(text, own)
}

function textsIn(scope: Element): Text[] {
  const walker = document.createTreeWalker(scope, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
    if (node instanceof Element) return node.matches(NEVER) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP
    return node.nodeValue?.trim() ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP
  })
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  return texts
}
