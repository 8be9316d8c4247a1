import { Markup } from '../../core/html'
import { currentPack } from '../packs/active'
import { documentTerms, escapedTerms, markupWordingOf, wordingOf } from './reword'

/** The trade's word for exactly this one. */
export function term(word: string): string {
  const { terms } = currentPack()
  return Object.hasOwn(terms, word) ? terms[word]! : word
}

/** A title or label of a printed document in the trade's words. */
export function termText(text: unknown): string {
  return wordingOf(ofDocuments())(String(text ?? ''))
}

/** The same for all of a document but what people wrote into it. */
export function termHtml(markup: string | Markup): string {
  const terms = ofDocuments()
  return markup instanceof Markup ? markup.reworded(wordingOf(escapedTerms(terms))) : markupWordingOf(terms)(markup)
}

function ofDocuments() {
  const { terms, docs } = currentPack()
  return documentTerms(terms, docs?.labels)
}
