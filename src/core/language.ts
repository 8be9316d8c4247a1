import { keep, recall } from './memory'

const LANGUAGES = ['en', 'es', 'fr', 'de', 'hi', 'zh', 'ru'] as const
export type Language = (typeof LANGUAGES)[number]

const KEY = 'wrenfold_lang'

export const isLanguage = (code: unknown): code is Language => LANGUAGES.includes(code as Language)

/** The language that somebody has chosen on this device, if they did. */
export function chosenLanguage(): Language | null {
  const chosen = recall(KEY)
  return isLanguage(chosen) ? chosen : null
}

export const keepChoice = (language: string) => void keep(KEY, language)

/** The chosen language; as long as none was chosen, the device's own. */
export function getLang(): Language {
  const preferred = globalThis.navigator?.language?.slice(0, 2)
  return chosenLanguage() ?? (isLanguage(preferred) ? preferred : 'en')
}
