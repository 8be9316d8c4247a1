import { isLanguage, type Language } from '../../core/language'
import { de } from './texts/de'
import { en, type Texts } from './texts/en'
import { es } from './texts/es'
import { fr } from './texts/fr'
import { hi } from './texts/hi'
import { ru } from './texts/ru'
import { zh } from './texts/zh'

/** The languages in the order of the picker. A new one needs its code in `core/language.ts`, its name here and its texts below. */
export const LANGS: Record<Language, string> = {
  en: 'English',
  es: 'Español',
  fr: 'Français',
  de: 'Deutsch',
  hi: 'हिन्दी',
  zh: '中文',
  ru: 'Русский',
}

export const DICT: Record<Language, Texts> = { en, es, fr, de, hi, zh, ru }

/** The text of a key: in the language, else in English, else the key itself. */
export function textOf(key: string, language: string): string {
  const texts = isLanguage(language) ? DICT[language] : en
  return entry(texts, key) || entry(en, key) || key
}

function entry(texts: Texts, key: string): string | undefined {
  return Object.hasOwn(texts, key) ? texts[key as keyof Texts] : undefined
}
