import { keep, recallData } from '../../core/memory'

type Translations = Map<string, string>

const held = new Map<string, Translations>()

/** Everything the device has ever had translated into a language, by its English text. */
export function translations(language: string): Translations {
  if (!held.has(language)) {
    const kept = Object.entries<string>(recallData(keyOf(language)) ?? {})
    held.set(language, new Map(kept.filter(([source, text]) => !isMark(source, text))))
  }
  return held.get(language)!
}

export function keepTranslations(language: string): void {
  keep(keyOf(language), JSON.stringify(Object.fromEntries(translations(language))))
}

/** Earlier releases kept "Invoices [fr]" where no service translated. */
const isMark = (source: string, text: string) =>
  text.startsWith(`${source} [`) && /^ \[\S+\]$/.test(text.slice(source.length))

const keyOf = (language: string) => `zb_tr_${language}`
