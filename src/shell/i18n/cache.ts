import { keep, recallData } from '../../core/memory'

type Translations = Map<string, string>

const held = new Map<string, Translations>()

/** Everything the device has ever had translated into a language, by its English text. */
export function translations(language: string): Translations {
  if (!held.has(language)) held.set(language, new Map(Object.entries<string>(recallData(keyOf(language)) ?? {})))
  return held.get(language)!
}

export function keepTranslations(language: string): void {
  keep(keyOf(language), JSON.stringify(Object.fromEntries(translations(language))))
}

const keyOf = (language: string) => `zb_tr_${language}`
