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

/** What a bookkeeping firm sees in its own console. */
export const ofFirms: PhraseFiles = {
  es: () => import('./phrases/firm/es'),
  fr: () => import('./phrases/firm/fr'),
  de: () => import('./phrases/firm/de'),
  hi: () => import('./phrases/firm/hi'),
  zh: () => import('./phrases/firm/zh'),
  ru: () => import('./phrases/firm/ru'),
}

/** What an office reads only once it has pressed something: help, questions and what came of it. */
export const answers: PhraseFiles = {
  es: () => import('./phrases/answers/es'),
  fr: () => import('./phrases/answers/fr'),
  de: () => import('./phrases/answers/de'),
  hi: () => import('./phrases/answers/hi'),
  zh: () => import('./phrases/answers/zh'),
  ru: () => import('./phrases/answers/ru'),
}
