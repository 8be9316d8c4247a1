import type { Language } from '../../core/language'
import type { Phrases } from './phrasebook'

/** A file a language, so that a phone loads its own alone. */
export type PhraseFiles = Record<Exclude<Language, 'en'>, () => Promise<{ phrases: Phrases }>>

/** What crews, customers and everybody at a sign-in may read. */
export const everywhere: PhraseFiles = {
  es: () => import('./phrases/es'),
  fr: () => import('./phrases/fr'),
  de: () => import('./phrases/de'),
  hi: () => import('./phrases/hi'),
  zh: () => import('./phrases/zh'),
  ru: () => import('./phrases/ru'),
}

/** What only an office sees. */
export const ofOffice: PhraseFiles = {
  es: () => import('./phrases/office/es'),
  fr: () => import('./phrases/office/fr'),
  de: () => import('./phrases/office/de'),
  hi: () => import('./phrases/office/hi'),
  zh: () => import('./phrases/office/zh'),
  ru: () => import('./phrases/office/ru'),
}
