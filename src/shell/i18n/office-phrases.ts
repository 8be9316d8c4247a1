import { addPhrases } from './own'

addPhrases({
  es: () => import('./phrases/office/es'),
  fr: () => import('./phrases/office/fr'),
  de: () => import('./phrases/office/de'),
  hi: () => import('./phrases/office/hi'),
  zh: () => import('./phrases/office/zh'),
  ru: () => import('./phrases/office/ru'),
})
