import { DICT, isLanguage, type Language } from '../../src/shell/i18n/dictionary'
import type { Service } from '../context'
import { json } from '../http'

const MARKS: Record<Language, string> = { en: 'en', es: 'es', fr: 'fr', de: 'de', hi: 'हि', zh: '中', ru: 'ру' }

/**
 * Stands in for the free translation service. It knows the texts of the dictionary and marks every other one
 * with its language, so that one sees on the page what the real service would have translated.
 */
export const translation: Service = async (_request, { path, url }) => {
  const source = url.searchParams.get('q') ?? ''
  const language = url.searchParams.get('langpair')?.split('|')[1]?.slice(0, 2)
  if (path !== '/get' || !source || !isLanguage(language)) {
    return json({ responseStatus: '403', responseData: { translatedText: 'INVALID LANGUAGE PAIR OR QUERY' } })
  }
  return json({ responseStatus: 200, responseData: { translatedText: translate(source, language) } })
}

function translate(source: string, language: Language): string {
  const known = Object.entries(DICT.en).find(([, text]) => text === source)
  return known ? DICT[language][known[0] as keyof typeof DICT.en] : `${source} [${MARKS[language]}]`
}
