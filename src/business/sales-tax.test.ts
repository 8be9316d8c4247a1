import { expect, test } from 'vitest'
import { taxName } from './sales-tax'

test.each([
  ['GST', { province: ' Ontario ' }, undefined, 'HST'],
  ['GST', { province: 'BC', country: 'Canada' }, undefined, 'GST'],
  ['GST', {}, undefined, 'GST'],
  ['GST (13%)', {}, undefined, 'HST (13%)'],
  ['GST (5%)', { province: 'ON' }, undefined, 'GST (5%)'],
  ['GST', { province: 'ON' }, 5, 'GST'],
  ['GST+PST', { province: 'Alberta' }, 15, 'HST+PST'],
  ['GST (15%)', { province: 'Otago', country: 'New Zealand' }, undefined, 'GST (15%)'],
  ['VAT (13%)', { province: 'ON' }, undefined, 'VAT (13%)'],
])('%s in %o at %s is called %s', (known, place, rate, name) => expect(taxName(known, place, rate)).toBe(name))
