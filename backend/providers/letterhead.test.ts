/*
 * Checks when a sender's name stands alone, when the owner's address follows it and when the
 * address replaces it.
 */
import { expect, test } from 'vitest'
import { signature } from './letterhead'

test.each([
  ['Holt & Sons', 'Holt & Sons'],
  ['Wren Fields Landscaping', 'Wren Fields Landscaping'],
  ['Сантехника Волга', 'Сантехника Волга'],
  ['Wrenfold', 'Wrenfold (jo@holt.test)'],
  ['The W-R-E-N F0LD  Team', 'The W-R-E-N F0LD Team (jo@holt.test)'],
  ['Wrеnfοld', 'Wrеnfοld (jo@holt.test)'],
  ['Wrenfo|d', 'Wrenfo|d (jo@holt.test)'],
  ['VVrénfoId', 'VVrénfoId (jo@holt.test)'],
  ['Wren\u200bfold\r\nBcc: all', 'Wren\u200bfold Bcc: all (jo@holt.test)'],
  ['\u202edlofnerW', 'dlofnerW'],
  ['=?utf-8?B?V3JlbmZvbGQ=?=', 'utf-8?B?V3JlbmZvbGQ ='],
  [' \u3164\u200b', 'jo@holt.test'],
])('a business called %j signs as %j', (name, signed) => {
  // In "F0LD" the zero counts as foreign: seven letters match and one is foreign, which makes all
  // eight of "Wrenfold".
  expect(signature(name, 'jo@holt.test', ['Wrenfold'])).toBe(signed)
})
