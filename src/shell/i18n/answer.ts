/** What came of one request: a text to show, nothing, or the sign to ask no more on this page. */
export type Answer = { text: string } | 'nothing' | 'stop'

const SCRIPTS: Record<string, RegExp> = {
  ru: /[\u0400-\u04ff]/,
  hi: /[\u0900-\u097f]/,
  zh: /[\u4e00-\u9fff]/,
}

/**
 * Judges an answer of the translation service. It reports its troubles as translations, and its memory holds entries
 * in wrong languages and of texts that were only similar, with another date or amount; what can't be translated keeps
 * its own words, so that it isn't asked for again.
 */
export function judge(status: number, body: any, source: string, language: string): Answer {
  if (status === 429 || status === 403) return 'stop'
  if (status < 200 || status > 299) return 'nothing'
  const text = String(body?.responseData?.translatedText ?? '')
  const spent = /USED ALL AVAILABLE|MYMEMORY WARNING/i.test(text)
  const refused = /QUERY LENGTH LIMIT|INVALID/i.test(text)
  if (Number(body?.responseStatus) === 200 && text && !spent && !refused) {
    return { text: looksLike(text, language) && hasFigures(text, source) ? text : source }
  }
  if (refused) return { text: source }
  return spent ? 'stop' : 'nothing'
}

function looksLike(text: string, language: string): boolean {
  return SCRIPTS[language]?.test(text) ?? true
}

/** In any order: languages write a date's parts and an amount's separators differently. */
function hasFigures(text: string, source: string): boolean {
  return (source.match(/\d+/g) ?? []).every((figure) => text.includes(figure))
}
