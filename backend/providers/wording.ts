import { type Phrasebook, type Phrases, phrasebook } from '../../src/shell/i18n/phrasebook'
import type { Message } from './carrier'

const FILES: Record<string, () => Promise<{ phrases: Phrases }>> = {
  es: () => import('../../src/shell/i18n/phrases/es'),
  fr: () => import('../../src/shell/i18n/phrases/fr'),
  de: () => import('../../src/shell/i18n/phrases/de'),
  hi: () => import('../../src/shell/i18n/phrases/hi'),
  zh: () => import('../../src/shell/i18n/phrases/zh'),
  ru: () => import('../../src/shell/i18n/phrases/ru'),
}

const books = new Map<string, Promise<Phrasebook>>()

async function bookOf(language: string): Promise<Phrasebook> {
  return phrasebook(Object.entries((await FILES[language]!()).phrases), language)
}

/** What the bell says, in the language in which somebody reads it there. */
export async function inTheirWords<Sent extends Pick<Message, 'kind' | 'body' | 'language'>>(
  message: Sent,
): Promise<Sent> {
  const { kind, body, language } = message
  if (!language || !Object.hasOwn(FILES, language)) return message
  if (!books.has(language)) books.set(language, bookOf(language))
  const book = await books.get(language)!
  const say = (text: string) => book(text) ?? text
  if (kind === 'text') return { ...message, body: body.split('\n').map(say).join('\n') }
  const shown = JSON.parse(body)
  // What somebody wrote in the chat stays as it is.
  if (shown.url.includes('view-messages/')) return message
  return { ...message, body: JSON.stringify({ ...shown, title: say(shown.title), body: say(shown.body) }) }
}
