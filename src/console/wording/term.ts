import { currentPack } from '../packs/active'
import { documentTerms, markupWordingOf, wordingOf } from './reword'

/** The trade's word for exactly this one. */
export function term(word: string): string {
  const { terms } = currentPack()
  return Object.hasOwn(terms, word) ? terms[word]! : word
}

/** A title or label of a printed document in the trade's words. */
export function termText(text: unknown): string {
  return wordingOf(ofDocuments())(String(text ?? ''))
}

export function termHtml(markup: string): string {
  return markupWordingOf(ofDocuments())(markup)
}

function ofDocuments() {
  const { terms, docs } = currentPack()
  return documentTerms(terms, docs?.labels)
}
