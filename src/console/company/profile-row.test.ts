/*
 * Runs typed form entries through profileOf and compares the outcome with the columns that should
 * be stored.
 */
import { expect, test } from 'vitest'
import { profileOf } from './profile-row'

/**
 * An empty rate is null but "0" is 0, and rates are held between 0 and 100, so 150 gives 100 and
 * -3 gives 0. Without a second rate, a typed 7 still gives 0. Dots go only from initials, which is
 * why "St. Gallen" keeps its own.
 */
const CASES: [typed: Record<string, string>, hasSecondRate: boolean, stored: object][] = [
  [{ gst_rate: '', pst_rate: '' }, true, { gst_rate: null, pst_rate: null }],
  [{ gst_rate: '0', pst_rate: '0' }, true, { gst_rate: 0, pst_rate: 0 }],
  [{ gst_rate: '5', pst_rate: '9.975' }, true, { gst_rate: 5, pst_rate: 9.975 }],
  [{ gst_rate: '150', pst_rate: '-3' }, true, { gst_rate: 100, pst_rate: 0 }],
  [{ gst_rate: '20', pst_rate: '7' }, false, { gst_rate: 20, pst_rate: 0 }],
  [{ business_name: ' Bow ', tagline: ' ' }, true, { business_name: 'Bow', tagline: null, city: null }],
  [{ province: ' B.C. ' }, true, { province: 'BC' }],
  [{ province: 'P. E. I' }, true, { province: 'PEI' }],
  [{ province: 'St. Gallen' }, false, { province: 'St. Gallen' }],
  [{ mileage_rate: '0', report_show_travel: '' }, true, { mileage_rate: null, report_show_travel: null }],
  [{ mileage_rate: '0.72', report_show_travel: '0' }, true, { mileage_rate: 0.72, report_show_travel: false }],
  [{ worker_can_invoice: 'on', report_show_travel: '1' }, true, { worker_can_invoice: true, report_show_travel: true }],
]

test.each(CASES)('%o', (typed, hasSecondRate, stored) => {
  // Columns that a case doesn't name go unchecked.
  expect(profileOf(typed, { hasSecondRate })).toMatchObject(stored)
})
