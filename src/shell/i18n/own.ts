import { DICT, isLanguage, type Language } from './dictionary'
import { type Phrasebook, type Phrases, phrasebook } from './phrasebook'
import { en } from './texts/en'

type Files = Record<Exclude<Language, 'en'>, () => Promise<{ phrases: Phrases }>>

/** A file a language, so that a phone loads its own alone. */
const EVERYWHERE: Files = {
  es: () => import('./phrases/es'),
  fr: () => import('./phrases/fr'),
  de: () => import('./phrases/de'),
  hi: () => import('./phrases/hi'),
  zh: () => import('./phrases/zh'),
  ru: () => import('./phrases/ru'),
}

const files = [EVERYWHERE]

/** Further phrases for a page that shows more than crews and customers see. To be told while it starts. */
export function addPhrases(more: Files): void {
  files.push(more)
}

const books = new Map<string, Phrasebook>()
const loading = new Map<string, Promise<void>>()

/** Our own translation of an English text, wherever it stands on a page, as far as the language has been loaded. */
export function ownTranslation(source: string, language: string, isLabel = false, place = ''): string | undefined {
  return books.get(language)?.(source, isLabel, place)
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
  // The page may have more to tell that starts after this module.
  await null
  try {
    const loaded = await Promise.all(files.map((all) => all[language]()))
    books.set(language, phrasebook([...keyed, ...loaded.flatMap(({ phrases }) => Object.entries(phrases))]))
  } catch {
    loading.delete(language)
  }
}
