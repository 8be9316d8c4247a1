import { keep, recall } from '../../core/memory'

type Translations = Map<string, string>

const held = new Map<string, Translations>()

/** Everything the device has ever had translated into a language, by its English text. */
export function translations(language: string): Translations {
  if (!held.has(language)) held.set(language, read(language))
  return held.get(language)!
}

export function keepTranslations(language: string): void {
  keep(`zb_tr_${language}`, JSON.stringify(Object.fromEntries(translations(language))))
}

function read(language: string): Translations {
  try {
    return new Map(Object.entries(JSON.parse(recall(`zb_tr_${language}`) ?? '{}')))
  } catch {
    return new Map()
  }
}
