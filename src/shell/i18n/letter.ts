import { publish } from '../../core/namespace'
import { loadPhrases, ownTranslation } from './own'
import { collectRuns, reword } from './runs'

/** A letter or its subject in the language of whoever gets it. */
async function inLanguage(language: string, letter: string): Promise<string> {
  await loadPhrases(language)
  const wording = (text: string, place?: string) => ownTranslation(text, language, false, place)
  if (!letter.includes('<')) return wording(letter) ?? letter
  const draft = document.createElement('template')
  draft.innerHTML = letter
  // A sentence with names and amounts in it stands in another order elsewhere, so it is looked up whole.
  for (const part of draft.content.querySelectorAll('p, th, td, h1, h2, small, div')) {
    const own = part.childElementCount > 0 && !part.closest('[data-no-tr]') && wording(part.innerHTML.trim())
    if (own) part.innerHTML = own
  }
  for (const part of draft.content.children) reword(collectRuns(part), wording)
  return draft.innerHTML
}

declare module '../../core/namespace' {
  interface Namespace {
    inLanguage?: typeof inLanguage
  }
}
publish({ inLanguage })
