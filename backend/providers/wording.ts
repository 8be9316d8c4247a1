/*
 * Translates a notification just before somebody reads it. `inTheirWords` picks the phrasebook of
 * the message's language, which `bookOf` builds from two phrase files, and returns a copy with the
 * known phrases replaced. English and unknown languages get the message back untouched.
 */
import { isLanguage, type Language } from '../../src/core/language'
import { everywhere, ofOffice } from '../../src/shell/i18n/phrase-files'
import { type Phrasebook, phrasebook } from '../../src/shell/i18n/phrasebook'
import type { Message } from './carrier'

const books = new Map<string, Promise<Phrasebook>>()

async function bookOf(language: Exclude<Language, 'en'>): Promise<Phrasebook> {
  const loaded = await Promise.all([everywhere[language](), ofOffice[language]()])
  return phrasebook(
    loaded.flatMap(({ phrases }) => Object.entries(phrases)),
    language,
  )
}

/** What the bell says, in the language in which somebody reads it there. */
export async function inTheirWords<Sent extends Pick<Message, 'kind' | 'body' | 'language'>>(
  message: Sent,
): Promise<Sent> {
  const { kind, body, language } = message
  if (!isLanguage(language) || language === 'en') return message
  // The promise is stored before it settles, so messages that come in meanwhile share one load.
  if (!books.has(language)) books.set(language, bookOf(language))
  const book = await books.get(language)!
  // A phrase that the book doesn't know stays as it was.
  const say = (text: string) => book(text) ?? text
  // Looked up line by line, so one unknown line doesn't keep the others from being translated.
  if (kind === 'text') return { ...message, body: body.split('\n').map(say).join('\n') }
  const shown = JSON.parse(body)
  // What somebody wrote in the chat stays as it is.
  if (shown.url.includes('view-messages/')) return message
  return { ...message, body: JSON.stringify({ ...shown, title: say(shown.title), body: say(shown.body) }) }
}
