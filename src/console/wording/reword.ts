import { esc } from '../../core/html'

/** What a business's trade calls things, by the word of the pages. */
export type Terms = Record<string, string>

type Wording = (text: string) => string

/** Where the pages say "Job / project", a trade may have one word for both. */
const TWICE = /\b([a-z]{3,}) \/ \1\b/gi

/** Puts the trade's words in place of the pages' own: whole words in exactly this writing, the longest first. */
export function wordingOf(terms: Terms): Wording {
  const words = Object.keys(terms).sort((one, other) => other.length - one.length)
  if (!words.length) return (text) => text
  // A job title is a person's, whatever the work is called.
  const pattern = new RegExp(`\\b(?:([Aa])n? )?(${words.map(literally).join('|')})\\b(?! (?:title|role)s?\\b)`, 'g')
  const reword = (all: string, article: string | undefined, word: string, at: number) => {
    const own = terms[word]!
    if (article) return `${article}${/^[aeiou]/i.test(own) ? 'n' : ''} ${own}`
    // What "FLHA" stands for begins small.
    return at === 0 && /^[A-Z]/.test(all) ? own.charAt(0).toUpperCase() + own.slice(1) : own
  }
  return (text) => text.replace(pattern, reword).replace(TWICE, '$1')
}

/** What is told in the cells of a document, and what is marked, is somebody's own: "The Clean Crew" is no team. */
const OWN_OR_TEXT = /<td\b.*?<\/td>|<(\w+)[^<>]* data-no-tr.*?<\/\1>|(?<=>)[^<>]+(?=<)/gs

/** As words stand in markup. */
export function escapedTerms(terms: Terms): Terms {
  return Object.fromEntries(Object.entries(terms).map((pair) => pair.map(esc)))
}

/** The same for the text between the tags of a piece of markup. */
export function markupWordingOf(terms: Terms): Wording {
  const reword = wordingOf(escapedTerms(terms))
  return (markup) => markup.replace(OWN_OR_TEXT, (part) => (part.startsWith('<') ? part : reword(part)))
}

/** The words for printed documents. Only titles and labels are changed in them, which begin with a capital. */
export function documentTerms(terms: Terms, labels: Terms = {}): Terms {
  return { ...Object.fromEntries(Object.entries(terms).filter(([word]) => /^[A-Z]/.test(word))), ...labels }
}

function literally(word: string): string {
  return word.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')
}
