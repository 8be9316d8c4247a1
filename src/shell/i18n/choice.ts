/** The language that the page was written in, read before anything changes it. */
export const pageLanguage = (document.documentElement.lang || 'en').toLowerCase()

/** Whether the page's own words are the right ones. Machine translation always starts from English. */
export function needsNoTranslation(language: string): boolean {
  return language === 'en' || language === pageLanguage
}
