import { keep } from '../../core/memory'
import { isLanguage, type Language } from './dictionary'

const KEY = 'wrenfold_lang'

/** The language that the page was written in, read before anything changes it. */
export const pageLanguage = (document.documentElement.lang || 'en').toLowerCase()

/** The chosen language; as long as none was chosen, the device's own. */
export function getLang(): Language {
  try {
    const chosen = localStorage.getItem(KEY)
    if (isLanguage(chosen)) return chosen
    const preferred = (navigator.language || '').slice(0, 2).toLowerCase()
    return isLanguage(preferred) ? preferred : 'en'
  } catch {
    return 'en'
  }
}

export function keepChoice(language: string): void {
  keep(KEY, language)
}

/** Whether the page's own words are the right ones. Machine translation always starts from English. */
export function needsNoTranslation(language: string): boolean {
  return language === 'en' || language === pageLanguage
}
