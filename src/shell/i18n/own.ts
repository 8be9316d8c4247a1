import { isLanguage, type Language } from '../../core/language'
import { DICT } from './dictionary'
import { everywhere, type PhraseFiles } from './phrase-files'
import { NAMELESS, type Phrasebook, phrasebook } from './phrasebook'
import { WRITTEN } from './runs'
import { en } from './texts/en'

const files = [everywhere]

interface Books {
  /** What the page says. */
  page: Phrasebook
  /** What the application writes into records. */
  records: Phrasebook
  /** From how many files that is. */
  files: number
}

const books = new Map<string, Books>()
const loading = new Map<string, Promise<void>>()

/** Further phrases for a page that shows more than crews and customers see. One that speaks already says them from now on. */
export function addPhrases(more: PhraseFiles): void {
  files.push(more)
  if (!loading.size) return
  loading.clear()
  window.dispatchEvent(new Event('wrenfold:phrases'))
}

/** Our own translation of an English text, wherever it stands on a page, as far as the language has been loaded. */
export function ownTranslation(source: string, language: string, isLabel = false, place = ''): string | undefined {
  const known = books.get(language)
  // Reminders that the application has put into a list.
  const lines = source.startsWith('• ') ? source.split('\n').map((line) => known?.records(line)) : [undefined]
  if (!lines.includes(undefined)) return lines.join('\n')
  return place === WRITTEN ? known?.records(source) : known?.page(source, isLabel, place)
}

/** Without a connection the page shows what it has, and asks again the next time. */
export async function loadPhrases(language: string): Promise<void> {
  if (!isLanguage(language) || language === 'en') return
  if (!loading.has(language)) loading.set(language, load(language))
  await loading.get(language)
}

async function load(language: Exclude<Language, 'en'>): Promise<void> {
  const keyed = Object.entries(en).map(([key, text]) => [text, DICT[language][key as keyof typeof en]] as const)
  if (!books.has(language)) learn(language, keyed, 0)
  // The page may have more to tell that starts after this module.
  await null
  try {
    const loaded = await Promise.all(files.map((all) => all[language]()))
    const phrases = loaded.flatMap((file) => Object.entries(file.phrases))
    // Whoever has asked for more since may have been faster.
    if (books.get(language)!.files < loaded.length) learn(language, [...keyed, ...phrases], loaded.length)
  } catch {
    loading.delete(language)
  }
}

function learn(language: Language, phrases: (readonly [string, string])[], from: number): void {
  const start = `${WRITTEN}: `
  const page = phrases.filter(([english]) => !english.startsWith(start))
  const records = phrases.filter(([english]) => english.startsWith(start) || NAMELESS.has(english))
  books.set(language, {
    page: phrasebook(page, language),
    records: phrasebook(
      records.map(([english, text]) => [english.replace(start, ''), text]),
      language,
    ),
    files: from,
  })
}
