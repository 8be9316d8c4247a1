import { expect, test } from 'vitest'
import { backendForTest } from '../../tests/backend'
import { firm } from '../seed/world'
import { letter } from './letter'
import { letterheadOf, signature } from './letterhead'

test.each([
  ['Holt & Sons', 'Holt & Sons'],
  ['Wren Fields Landscaping', 'Wren Fields Landscaping'],
  ['Сантехника Волга', 'Сантехника Волга'],
  ['Wrenfold', 'Wrenfold (jo@holt.test)'],
  ['The W-R-E-N F0LD  Team', 'The W-R-E-N F0LD Team (jo@holt.test)'],
  ['Wrеnfοld', 'Wrеnfοld (jo@holt.test)'],
  ['VVrénfoId', 'VVrénfoId (jo@holt.test)'],
  ['Wren\u200bfold\r\nBcc: all', 'Wren\u200bfold Bcc: all (jo@holt.test)'],
  ['\u202edlofnerW', 'dlofnerW'],
  ['=?utf-8?B?V3JlbmZvbGQ=?=', 'utf-8?B?V3JlbmZvbGQ ='],
  [' \u3164\u200b', 'jo@holt.test'],
])('a business called %j signs as %j', (name, signed) => {
  expect(signature(name, 'jo@holt.test', ['Wrenfold'])).toBe(signed)
})

test('an address of a hundred thousand lines makes no longer letter', async () => {
  const { context, client } = await backendForTest()
  const address = '\n'.repeat(100_000)
  await client('owner').from('client_settings').update({ address }).eq('client_id', firm).throwOnError()
  expect(letter(await letterheadOf(context, firm), { text: [] }).length).toBeLessThan(100_000)
})
