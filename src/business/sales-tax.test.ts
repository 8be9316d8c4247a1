/*
 * Checks how a business's place and settings decide the rates it charges and the names its
 * documents print beside them. Two imported tables feed the parametrised tests for rates and own
 * names. The other cases pin which name wins: a stored one with the same rate, then the business's
 * own tax, then the usual one for the place.
 */
import { expect, test } from 'vitest'
import { lacksProvince, salesTax, taxColumns, taxName } from './sales-tax'
import { OWN_NAMES, TAX_CASES } from './sales-tax.cases'
import { isHalfTaxed } from './tax-name'

// A rate inside the name or given as the third value outweighs the province: 5 keeps GST in
// Ontario, while 15 turns it into HST even for Alberta.
test.each([
  ['GST', { province: ' Ontario ' }, undefined, 'HST'],
  ['GST', { province: 'BC', country: 'Canada' }, undefined, 'GST'],
  ['GST', {}, undefined, 'GST'],
  ['GST (13%)', {}, undefined, 'HST (13%)'],
  ['GST (5%)', { province: 'ON' }, undefined, 'GST (5%)'],
  ['GST', { province: 'ON' }, 5, 'GST'],
  ['GST+PST', { province: 'Alberta' }, 15, 'HST+PST'],
  ['GST+PST', { province: 'Québec' }, undefined, 'GST+QST'],
  ['PST (9.975%)', {}, undefined, 'QST (9.975%)'],
  ['PST (7%)', { province: 'QC' }, undefined, 'PST (7%)'],
  ['GST (15%)', { province: 'Otago', country: 'New Zealand' }, undefined, 'GST (15%)'],
  ['GST (20%)', { country: 'United Kingdom' }, undefined, 'VAT (20%)'],
  ['Taxable — GST + PST', { country: 'UK' }, undefined, 'Taxable — VAT'],
  ['GST/HST #', { province: 'ON' }, undefined, 'GST/HST #'],
  ['VAT (13%)', { province: 'ON' }, undefined, 'VAT (13%)'],
])('%s in %o at %s is called %s', (known, place, rate, name) => expect(taxName(known, place, rate)).toBe(name))

test('nobody is offered to leave out the only tax of their country by the name of a second one', () => {
  const offered = (country?: string) =>
    ['both', 'gst', 'pst', 'exempt'].filter((choice) => !isHalfTaxed(choice, { country }))
  expect(['Germany', 'United States', undefined].map((country) => offered(country).length)).toEqual([2, 4, 4])
})

test.each(TAX_CASES)('%o charges %d and %d %%, from the start: %s', (settings, gst, pst, charged, doubled) => {
  expect(salesTax(settings)).toEqual({ gst, pst, charged, doubled: doubled ?? false })
  // Exemption is looked at before any rate, so even rows with rates set by hand come out as zeros.
  expect(salesTax(settings, { tax_exempt: true })).toEqual({ gst: 0, pst: 0, charged: false, doubled: false })
})

test.each([
  [{}, true],
  [{ province: 'BC' }, false],
  [{ province: '', pst_rate: 7 }, false],
])('%o lacks its province: %s', (settings, lacks) => expect(lacksProvince(settings)).toBe(lacks))

test('a tax that the business has named itself goes by that name on its documents', () => {
  const place = { province: 'Ontario', custom_taxes: [{ name: 'Tourism levy', pct: 8 }] }
  const taxes = { gst: 8, pst: 0, gstRate: 8, pstRate: 0 }
  // Ontario's usual rate is 13, so a tax of 8 is free to take the levy's name. The second tax has
  // amount 0 and therefore no name.
  expect(taxColumns(taxes, place)).toMatchObject({ tax_name: 'Tourism levy (8%)', tax_2_name: null })
  expect(taxColumns({ ...taxes, gstRate: 13 }, place).tax_name).toBe('HST (13%)')
})

test('a stored tax keeps its name as long as its rate stays, though the business has taken it off its list', () => {
  const stored = [
    { gst_pct: 5, tax_name: 'GST (5%)', tax_2_pct: 7, tax_2_name: null },
    { gst_pct: 5, tax_name: 'GST (5%)', tax_2_pct: 3, tax_2_name: 'Tourism levy (3%)' },
  ]
  const named = (gst: number, pstRate: number) => {
    const { tax_name, tax_2_name } = taxColumns({ gst, pst: 1, gstRate: 5, pstRate }, { province: 'BC' }, stored)
    return [tax_name, tax_2_name]
  }
  expect(named(1, 3)).toEqual(['GST (5%)', 'Tourism levy (3%)'])
  // An amount of 0 gives null although a stored name matches. The stored row at 7 has no second
  // name to keep, so the usual one is built.
  expect(named(0, 7)).toEqual([null, 'PST (7%)'])
})

test.each(OWN_NAMES)(
  '%o: %i %% of the first and %d %% of the second are %s and %s',
  (place, gstRate, pstRate, ...names) => {
    // Both amounts are 1 because a tax with amount 0 would get null instead of a name.
    const { tax_name, tax_2_name } = taxColumns({ gst: 1, pst: 1, gstRate, pstRate }, place)
    expect([tax_name, tax_2_name]).toEqual(names)
  },
)
