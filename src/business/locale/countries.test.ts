/*
 * Checks how country names, however they are typed, lead to a currency, a code, tax labels,
 * deductions and options, and that the tables behind them agree.
 */
import { expect, test } from 'vitest'
import {
  ccyForCountry,
  countryCode,
  countryOptions,
  dedPresets,
  normalizeCountry,
  symbolFor,
  taxLabels,
} from './countries'
import { CCY, COUNTRIES } from './tables'

// "constructor" is a property that plain objects inherit, so it shows that a name is never taken
// from there.
test.each([
  ['  canada ', 'Canada'],
  ['u.k.', 'United Kingdom'],
  ['Czech Republic', 'Czechia'],
  ['CÔTE D’IVOIRE'.replace('’', "'"), 'Ivory Coast'],
  [null, ''],
  [' Narnia ', 'Narnia'],
  ['constructor', 'constructor'],
])('the country %j is listed as %j', (given, listed) => expect(normalizeCountry(given)).toBe(listed))

// "Other" isn't in the list and falls back to USD.
test.each([
  ['Ecuador', 'USD'],
  ['usa', 'USD'],
  ['Eurozone (EUR)', 'EUR'],
  ['Other', 'USD'],
])('%s pays in %s', (country, currency) => expect(ccyForCountry(country)).toBe(currency))

// Luxembourg has its code from `UNLISTED`; the eurozone entry has none.
test.each([
  ['Germany', 'DE'],
  ['Turkey', 'TR'],
  ['Hong Kong', 'HK'],
  ['Serbia', 'RS'],
  ['Vietnam', 'VN'],
  ['u.k.', 'GB'],
  ['Luxembourg', 'LU'],
  ['Eurozone (EUR)', undefined],
  ['Other', undefined],
  [null, undefined],
])('services outside know %s as %s', (country, code) => expect(countryCode(country)).toBe(code))

test('every country has a known currency and every currency a country', () => {
  expect(new Set(COUNTRIES.map(({ ccy }) => ccy))).toEqual(new Set(Object.keys(CCY)))
  // The eurozone entry is one of the 79. Whoever adds a country raises this number.
  expect(COUNTRIES).toHaveLength(79)
})

test.each([
  ['', 'GST / HST', 'PST / QST'],
  ['usa', 'State sales tax', 'City / county tax'],
  ['Hong Kong', 'GST', null],
  ['Czech Republic', 'VAT', null],
])('the tax fields of %j are %j and %j', (country, one, two) => expect(taxLabels(country)).toMatchObject({ one, two }))

test('deductions go by the exact name', () => {
  expect(dedPresets('Canada')).toEqual(['Income tax', 'CPP', 'EI'])
  // Both miss the table, one by its small letter and one as an inherited property, and get the
  // general labels.
  expect(dedPresets('canada')).toEqual(dedPresets('toString'))
})

test('the options mark only a listed country', () => {
  const markup = countryOptions('Sweden').text
  expect(markup).toContain('<option value="Sweden" selected>Sweden — SEK kr</option>')
  expect(markup.match(/ selected/g)).toHaveLength(1)
  expect(countryOptions('sweden').text).not.toContain(' selected')
  // The sign keeps its blank here, while the option above shows it trimmed.
  expect(symbolFor('SEK')).toBe('kr ')
})
