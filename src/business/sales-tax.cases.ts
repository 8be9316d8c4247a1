import type { TaxSettings } from './sales-tax'

/** What each business charges, in percent, and whether its lines start taxed, and with both. Pages and database are held to the same table. */
export const TAX_CASES: [settings: TaxSettings, gst: number, pst: number, charged: boolean, doubled?: true][] = [
  [{}, 5, 0, false],
  [{ country: 'Canada', province: 'ON' }, 13, 0, true],
  [{ province: ' Québec ', gst_rate: null, pst_rate: null }, 5, 9.975, true, true],
  [{ province: 'BC' }, 5, 7, true],
  [{ province: 'mb' }, 5, 7, true],
  [{ province: 'Manitoba' }, 5, 7, true],
  [{ province: 'saskatchewan', gst_number: ' ' }, 5, 6, true],
  [{ province: 'Alberta', gst_number: '12345 RT' }, 5, 0, true],
  [{ province: 'Nova Scotia' }, 14, 0, true],
  [{ province: 'pe' }, 15, 0, true],
  [{ province: 'Newfoundland and Labrador' }, 15, 0, true],
  [{ province: 'Ontario', gst_rate: 5 }, 5, 0, true],
  [{ province: '', pst_rate: 7, gst_rate: 13 }, 13, 7, true],
  [{ gst_number: '12345 RT' }, 5, 0, true],
  [{ province: 'MB', pst_rate: 0, gst_rate: 0 }, 0, 0, false],
  [{ province: 'Ontario', country: 'United Kingdom' }, 0, 0, false],
  [{ province: 'Ontario', country: 'United Kingdom', gst_rate: 20 }, 20, 0, true],
]

const own = (name: string, pct: number) => ({ custom_taxes: [{ name, pct }] })

/** What papers call both taxes of a business that has set up one of its own. */
export const OWN_NAMES: [settings: TaxSettings, gst: number, pst: number, first: string, second: string][] = [
  [{ province: 'BC', ...own('Hotel levy', 5) }, 5, 7, 'GST (5%)', 'PST (7%)'],
  [{ province: 'BC', ...own('Hotel levy', 3) }, 5, 3, 'GST (5%)', 'Hotel levy (3%)'],
  [{ province: 'Quebec' }, 5, 9.975, 'GST (5%)', 'QST (9.975%)'],
  [{ province: 'Quebec', ...own('TVQ', 9.975) }, 5, 9.975, 'GST (5%)', 'TVQ (9.975%)'],
  [{ country: 'Germany', gst_rate: 19, ...own('MwSt.', 19) }, 19, 1, 'MwSt. (19%)', 'PST (1%)'],
]
