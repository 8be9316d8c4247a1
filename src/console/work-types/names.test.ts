/*
 * Checks the texts made from kinds of work, for a record's line and for a picker's choices, on
 * three kinds of one trade. The third has no French label and so shows its English one even in
 * French.
 */
import { expect, test } from 'vitest'
import { choicesOf, type KindOfWork, lineOf } from './names'

const plumbing = { trade_key: 'plumbing', trade_en: 'Plumbing', trade_fr: 'Plomberie', own: false }
const KINDS: KindOfWork[] = [
  { ...plumbing, id: '1', key: 'leak', label_en: 'Leak repair', label_fr: 'Réparation de fuite' },
  { ...plumbing, id: '2', key: 'other', label_en: 'Something else', label_fr: 'Autre chose' },
  { ...plumbing, id: '3', key: 'own_x', label_en: 'Thawing', label_fr: null, own: true },
]

// An unknown service such as "gone" falls back to the trade's name, found through another kind of
// that trade. "masonry" has none, so the key itself is shown.
test.each([
  ['plumbing', '1', false, 'Plumbing — Leak repair'],
  ['plumbing', '1', true, 'Plomberie — Réparation de fuite'],
  [null, '3', true, 'Plomberie — Thawing'],
  [null, '2', false, 'Plumbing'],
  ['plumbing', 'gone', true, 'Plomberie'],
  ['masonry', null, false, 'masonry'],
  [null, null, false, ''],
])('trade %s and service %s, in French %s: %s', (trade, service, french, line) => {
  expect(lineOf(KINDS, french, trade, service)).toBe(line)
})

test.each([
  [undefined, ['— Not set —', 'Plumbing › Leak repair', 'Plumbing › Something else', 'Plumbing › Thawing ★']],
  ['3', ['— Not set —', 'Plumbing › Thawing ★  (suggested)', 'Plumbing › Leak repair', 'Plumbing › Something else']],
])('with %s suggested', (suggested, labels) => {
  expect(choicesOf(KINDS, false, suggested).map(({ label }) => label)).toEqual(labels)
})
