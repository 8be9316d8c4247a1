import { DICT, isLanguage, type Language } from './dictionary'
import { type Phrasebook, type Phrases, phrasebook } from './phrasebook'
import { en } from './texts/en'

/** A file a language, so that a phone loads its own alone. */
const FILES: Record<Exclude<Language, 'en'>, () => Promise<{ phrases: Phrases }>> = {
  es: () => import('./phrases/es'),
  fr: () => import('./phrases/fr'),
  de: () => import('./phrases/de'),
  hi: () => import('./phrases/hi'),
  zh: () => import('./phrases/zh'),
  ru: () => import('./phrases/ru'),
}

const books = new Map<string, Phrasebook>()
const loading = new Map<string, Promise<void>>()

/** Our own translation of an English text, wherever it stands on a page, as far as the language has been loaded. */
export function ownTranslation(source: string, language: string, isLabel = false): string | undefined {
  return books.get(language)?.(source, isLabel)
}

/** Without a connection the page shows what it has, and asks again the next time. */
export async function loadPhrases(language: string): Promise<void> {
  if (!isLanguage(language) || language === 'en') return
  if (!loading.has(language)) loading.set(language, load(language))
  await loading.get(language)
}

async function load(language: Exclude<Language, 'en'>): Promise<void> {
  const keyed = Object.entries(en).map(([key, text]) => [text, DICT[language][key as keyof typeof en]] as const)
  books.set(language, phrasebook(keyed))
  try {
    const { phrases } = await FILES[language]()
    books.set(language, phrasebook([...keyed, ...Object.entries(phrases)]))
  } catch {
    loading.delete(language)
  }
}
