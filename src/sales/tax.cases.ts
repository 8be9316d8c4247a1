/*
 * Holds worked sums of documents as plain data, so that one set of expectations can be put to
 * several calculations. An entry pairs lines and two rates with the rounded subtotal, taxes and
 * total, and its first text names the rule that it pins down. No entry has a discount, shipping or
 * an adjustment.
 */
import type { PricedLine } from './tax'

/**
 * The letters tick the taxes: "g" for gst, "p" for pst, and an empty text for neither. So
 * line(0.335, 'gp', 30) is 30 units at 0.335, which come to 10.05 and count towards both bases.
 */
const line = (rate: number, taxes: string, qty = 1): PricedLine => ({
  qty,
  rate,
  gst: taxes.includes('g'),
  pst: taxes.includes('p'),
})

/** What lines come to at two rates in percent. Invoices, estimates and the database are held to the same table. */
export const SUMS: [
  what: string,
  lines: PricedLine[],
  gstRate: number,
  pstRate: number,
  sums: { sub: number; gst: number; pst: number; total: number },
][] = [
  [
    'each tax is charged on its own lines',
    [line(60, 'g'), line(40, 'p'), line(15, '')],
    5,
    7,
    { sub: 115, gst: 3, pst: 2.8, total: 120.8 },
  ],
  [
    'a tie that the machine holds a hair too low',
    [line(20.1, 'gp')],
    5,
    7,
    { sub: 20.1, gst: 1, pst: 1.41, total: 22.51 },
  ],
  [
    'the total adds the rounded parts',
    [line(0.335, 'gp', 30)],
    5,
    9.975,
    { sub: 10.05, gst: 0.5, pst: 1, total: 11.55 },
  ],
  [
    'amounts of lines are added before they are rounded',
    [line(0.004, 'g'), line(0.004, 'g')],
    5,
    0,
    { sub: 0.01, gst: 0, pst: 0, total: 0.01 },
  ],
  [
    'a rate of five digits on parts of an hour',
    [line(85.5, 'gp', 2.25), line(19.99, 'gp', 3)],
    5,
    9.9975,
    { sub: 252.35, gst: 12.62, pst: 25.23, total: 290.2 },
  ],
  ['a credit lowers the taxes', [line(200, 'gp'), line(-50, 'g')], 5, 7, { sub: 150, gst: 7.5, pst: 14, total: 171.5 }],
  [
    'halves below zero go up',
    [line(-0.125, ''), line(-100.1, 'g')],
    5,
    0,
    { sub: -100.22, gst: -5, pst: 0, total: -105.22 },
  ],
  ['nothing is charged at 0 %', [line(100, 'gp')], 0, 0, { sub: 100, gst: 0, pst: 0, total: 100 }],
]
