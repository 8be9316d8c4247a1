/*
 * Checks the look-up function that `phrasebook` builds from pairs of English and translation,
 * without a browser. A text goes in, with a flag for labels and a place where they matter, and
 * either the whole translation comes out or undefined, which means that the text is not ours. One
 * German book serves most tests, and the last one builds its own for counted nouns.
 */
import { expect, test } from 'vitest'
import { phrasebook } from './phrasebook'

/**
 * `#` stands for a number, `{d}` for a date, `{p}` for a person and `{0}` for any words, which are
 * translated too if the book has them. Some entries compete on purpose: “proof: both” must win
 * over “proof: {0}”, and “state: Open” holds only in that place.
 */
const look = phrasebook(
  Object.entries({
    Today: 'Heute',
    Invoice: 'Rechnung',
    Saved: 'Gespeichert',
    'the site': 'der Baustelle',
    '# h left': 'noch # Std.',
    '{0} left the site': '{0} ist gegangen',
    'proof: {0}': 'Nachweis: {0}',
    'proof: both': 'Nachweis: Foto und Unterschrift',
    'Photo {0} of {1}': '{1} Fotos, hier das {0}.',
    '#/# signed': '# von # unterschrieben',
    'You are # from {0}.': '# bis zu {0}.',
    'Due {d}': 'Fällig am {d}',
    'Paid {d}.': 'Bezahlt am {d}.',
    'Paid {d}': 'Bezahlt am {d}',
    'By {p} · {0}': 'Von {p} · {0}',
    'Open {0}': '{0} öffnen',
    'Join {0}?': '{0} beitreten?',
    'Hi {p},': 'Guten Tag {p},',
    Open: 'Öffnen',
    'state: Open': 'Offen',
    'Nothing is lost.': 'Nichts ist verloren.',
    'No job': 'Kein Auftrag',
  }),
  'de',
)

// Figures change with their reading: 3.5 becomes 3,5 and $1,250.00 becomes $1.250,00. A bare 2,375
// could be either a fraction or thousands and stays as it is, while $2,500 turns into $2.500.
test.each([
  ['Today', 'Heute'],
  ['✓ Saved', '✓ Gespeichert'],
  ['Saved\u00a0↓', 'Gespeichert\u00a0↓'],
  ['Invoice:', 'Rechnung:'],
  ['Invoice ($)', 'Rechnung ($)'],
  ['2. Saved (14) ▾', '2. Gespeichert (14) ▾'],
  ['— No job —', '— Kein Auftrag —'],
  ['No job — PLN zł', 'Kein Auftrag — PLN zł'],
  ['⏱ 3.5 h left', '⏱ noch 3,5 Std.'],
  ['$1,250.00 h left', 'noch $1.250,00 Std.'],
  ['9.975% h left', 'noch 9,975% Std.'],
  ['$2,500 h left', 'noch $2.500 Std.'],
  ['$2.500 h left', 'noch $2.500 Std.'],
  ['2,375 h left', 'noch 2,375 Std.'],
  ['1.250 h left', 'noch 1.250 Std.'],
  ['Photo 2 of 5', '5 Fotos, hier das 2.'],
  ['2/3 signed', '2 von 3 unterschrieben'],
  ['You are 300\u00a0m from the site.', '300\u00a0m bis zu der Baustelle.'],
  ['You are 300\u00a0m from\n   Elm St.', '300\u00a0m bis zu Elm St.'],
  ['· proof: both · Today', '· Nachweis: Foto und Unterschrift · Heute'],
  ['Invoice · Acme · 2 h left', 'Rechnung · Acme · noch 2 Std.'],
  ['Nothing is lost. Nothing is lost.', 'Nichts ist verloren. Nichts ist verloren.'],
  ['Nothing is lost.\n\nSam left the site', 'Nichts ist verloren.\n\nSam ist gegangen'],
  ['Elm St\nNothing is lost.\nNo job', 'Elm St\nNichts ist verloren.\nKein Auftrag'],
  ['Elm St\nNo job\n\nOak Ave\nNo job\n\nToday', 'Elm St\nKein Auftrag\n\nOak Ave\nKein Auftrag\n\nHeute'],
  ['Due Dec 25, 2026', 'Fällig am 25.\u00a0Dez.\u00a02026'],
  ['Paid Dec 25.', 'Bezahlt am 25.\u00a0Dez.'],
  ['Invoice — Paid 25. Dez. 2026', 'Rechnung — Bezahlt am 25. Dez. 2026'],
  ['Saved · Friday, Dec 25', 'Gespeichert · Freitag,\u00a025.\u00a0Dez.'],
  ['proof: Today, Invoice', 'Nachweis: Heute, Rechnung'],
  ['proof: both ✓', 'Nachweis: Foto und Unterschrift ✓'],
  ['Join Acme?', 'Acme beitreten?'],
  ['By June · Today', 'Von June · Heute'],
  ['Hi Today,', 'Guten Tag Today,'],
  ['By the site · Today', 'Von der Baustelle · Heute'],
  ['By The site · Today', 'Von The site · Heute'],
  // Somebody's own words stay whole.
  ['Everybody left', undefined],
  ['Open the trench', undefined],
  ['Nothing is lost. The boiler leaks.', undefined],
  ['Nothing is lost.\nThe boiler leaks.', undefined],
  ['Elm St\nNo job\n\nThe boiler leaks.', undefined],
  ['Acme · Elm St', undefined],
  ['Today, Elm St', undefined],
  ['Paid to date: $500', undefined],
])('%s', (english, own) => {
  expect(look(english)).toBe(own)
})

test('a label is ours whatever it names', () => {
  // The same text is undefined in the table above: in running text somebody may have written it,
  // in a label it is the application's.
  expect(look('Open the trench', true)).toBe('the trench öffnen')
})

test('a question about many projects is ours, however long it is', () => {
  // Eighty pairs of an unknown line and a known one; the unknown ones must come back unchanged.
  const [asked, own] = ['No job', 'Kein Auftrag'].map((line) => Array(80).fill(`Elm St\n${line}`).join('\n\n'))
  expect(look(asked!)).toBe(own)
})

test('a text that somebody filled with figures holds nobody up', () => {
  const started = performance.now()
  // Digits and slashes resemble “#/# signed” without ever matching it. The long text has 200,000
  // characters, so matching that tries every split would exceed the limit by far.
  for (const times of [400, 100_000]) expect(look('1/'.repeat(times))).toBeUndefined()
  expect(performance.now() - started).toBeLessThan(2000)
})

// “Open” has no entry for a step and falls back to the general one.
test.each([
  ['Open', 'step', 'Öffnen'],
  ['Open (3)', 'state', 'Offen (3)'],
  ['Open · Today', 'state', 'Offen · Heute'],
])('%s, as a %s', (english, place, own) => {
  expect(look(english, false, place)).toBe(own)
})

test.each([
  ['fr', '1 task overdue', '1 tâche en retard'],
  ['fr', '1\u202f250 tasks overdue', '1\u202f250 tâches en retard'],
  ['fr', '⚠ 2 tasks overdue:', '⚠ 2 tâches en retard\u00a0:'],
  ['ru', '1 task overdue', 'Просрочена 1 задача'],
  ['ru', '3 tasks overdue', 'Просрочено 3 задачи'],
  ['ru', '11 tasks overdue', 'Просрочено 11 задач'],
])('%s: %s', (language, english, own) => {
  // The number picks the form in brackets. Russian 1, 3 and 11 take the first, second and third
  // noun; where only two forms are given, 3 and 11 share the last.
  const texts = { fr: '# [tâche|tâches] en retard', ru: '[Просрочена|Просрочено] # [задача|задачи|задач]' }
  const counting = phrasebook([['# task{1} overdue', texts[language as keyof typeof texts]]], language)
  expect(counting(english)).toBe(own)
})
