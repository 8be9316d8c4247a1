/*
 * Holds the phrase tables against each other and then checks what a phrasebook makes of whole
 * texts. The first test takes each area with its loaders by language and uses the German table as
 * the measure for the rest. The next one sends composed English texts through a single German
 * book. The last builds a new book for each language from two areas together, since one question
 * needs phrases of both.
 */
import { expect, test } from 'vitest'
import * as areas from './phrase-files'
import { phrasebook } from './phrasebook'
import { phrases } from './phrases/de'

/**
 * Finds "#" and values of one character such as "{d}" or "{0}". A text without any gives an empty
 * list, so its translation may not bring one in.
 */
const valuesIn = (text: string): string[] => text.match(/\{\w\}|#/g) ?? []

test.each(Object.entries(areas))(
  'every language has every phrase of %s, with its values and no blank around it',
  async (_area, files) => {
    // German sets the list of keys, so a phrase that only another language has fails there, just
    // as a lacking one does.
    const all = Object.keys((await files.de()).phrases).sort()
    for (const [language, load] of Object.entries(files)) {
      const { phrases } = await load()
      expect(Object.keys(phrases).sort(), language).toEqual(all)
      const odd = Object.entries(phrases).filter(([english, text]) => {
        const known = valuesIn(english)
        // The phrasebook puts translated parts together with the separators of the English, so a
        // blank at the edge of a translation would stand there twice. It is allowed only where the
        // English has one at an edge itself.
        const hasBlank = text !== text.trim() && english === english.trim()
        // This goes one way only: a translation may leave a value out, as German does with the
        // "{1}" that takes an English plural "s", but it may not name one that the English lacks.
        // How often a value stands there isn't compared.
        return !text || hasBlank || valuesIn(text).some((value) => !known.includes(value))
      })
      // Comparing with an empty list makes a failure show the pairs at fault and, by the message,
      // their language.
      expect(odd, language).toEqual([])
    }
  },
)

/**
 * One book serves all the cases below, and so does its store of texts already looked up. A case
 * must not count on being the first to ask.
 */
const german = phrasebook(Object.entries(phrases), 'de')

/** They are put together from pieces, and each must find its phrase as it stands there. */
test.each([
  ['approved 29. Dez. 2026', 'freigegeben am 29. Dez. 2026'],
  ['signed by the worker · 29. Dez. 2026', 'vom Mitarbeiter unterschrieben · 29. Dez. 2026'],
  [
    'June\n\nAdjust this shift for the worker. Your name, the time, and your reason are recorded on the entry for the pay trail.\n\nSigned by the worker: June Bell',
    'June\n\nKorrigieren Sie diese Schicht. Ihr Name, die Uhrzeit und der Grund werden vermerkt.\n\nVom Mitarbeiter unterschrieben: June Bell',
  ],
  ['Verified by June · 29. Dez. 2026', 'Geprüft von June · 29. Dez. 2026'],
  [
    "⛔ This job requires certifications you don't have valid:\n\n• Gas A — expired 3. Dez. 2026\n• Fire Watch — not on file\n\nAsk the office to update your tickets before you clock in — you're not cleared for this work yet.",
    '⛔ Für diesen Auftrag fehlen Ihnen gültige Nachweise:\n\n• Gas A — abgelaufen am 3. Dez. 2026\n• Brandwache — nicht hinterlegt\n\nBitten Sie das Büro, Ihre Nachweise zu erneuern – noch dürfen Sie diese Arbeit nicht machen.',
  ],
  [
    "GPS puts you about 300 m from Elm St (site limit 150 m). You can still clock in — just tell the office why. It's recorded on this shift.",
    'Laut GPS sind Sie etwa 300 m entfernt von: Elm St (Grenze 150 m). Sie können trotzdem einstempeln – sagen Sie dem Büro, warum. Es wird bei der Schicht vermerkt.',
  ],
  [
    'I confirm I have the required PPE on site: Hard hat, Gloves',
    'Ich habe die nötige Schutzausrüstung dabei: Helm, Handschuhe',
  ],
  ['Approved on site by client · 29. Dez. 2026', 'Vor Ort freigegeben vom Kunden · 29. Dez. 2026'],
  ['invoice INV-000471 from Bow & Elbow', 'Rechnung INV-000471 von Bow & Elbow'],
  ['Account portal — Elm Lodge from Bow & Elbow', 'Kundenportal von Bow & Elbow – Elm Lodge'],
  [
    "Online payment isn't set up yet (this business doesn’t take cards here). Please contact the sender.",
    'Online-Zahlung ist noch nicht eingerichtet (dieser Betrieb nimmt hier keine Karten an). Bitte wenden Sie sich an den Absender.',
  ],
  [
    'Too many requests have come in within the last hour. Please try again later, or call (403) 555-0100.',
    'In der letzten Stunde kamen zu viele Anfragen. Bitte versuchen Sie es später oder rufen Sie an: (403) 555-0100.',
  ],
])('%s', (english, own) => {
  // Without the label flag, patterns that have a single word beside a value stay out of play, as
  // they do for any text that somebody may have written. A text that isn't found gives undefined
  // and fails here.
  expect(german(english)).toBe(own)
})

test('a question that names its record is asked in one language', async () => {
  for (const [language, load] of Object.entries(areas.answers)) {
    // Where both tables have the same English, the one from "everywhere" holds: it comes later,
    // and the phrasebook's map keeps the last entry of a key. The cast only satisfies the type; at
    // run time the language of the loop is loaded.
    const files = [await load(), await areas.everywhere[language as 'de']()]
    const phrases = files.flatMap((file) => Object.entries(file.phrases))
    const ask = phrasebook(phrases, language)
    for (const vendor of ['Bow River Fuel', 'Materials']) {
      // The phrasebook looks up the two lines separately. The second must be found sentence by
      // sentence, while the first may stay as it is, because it can name what the other is about.
      const question = `${vendor} · 94,10 $ · 21. Dez. 2026\nIts attached receipt is removed too. This can't be undone.`
      // With the "s" flag the lookahead reads past the line break, so neither English word may be
      // left anywhere. The vendor may come out in any wording, but amount and day must stay as
      // given, in every language.
      expect(ask(question), language).toMatch(/^(?!.*(receipt|undone)).+94,10 \$ · 21. Dez. 2026\n/s)
    }
  }
})
