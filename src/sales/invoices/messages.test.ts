/*
 * Checks the wording of the reminder mail and of the text messages. Wherever a text depends on
 * whether the invoice is late, the test hands in its own `today`, so the result doesn't change
 * with the calendar. Mails are compared without tags, text messages as they are.
 */
import { expect, test, vi } from 'vitest'
import { fmtDate } from '../../core/format'
import { reminderMail, textMessage } from './messages'

// The currency's symbol is looked for on the page.
vi.stubGlobal('window', { __clientSettings: { 'day first': { date_format: 'DD/MM/YYYY' } } })

/**
 * 1200 less the 200 already paid leaves the $1,000.00 that reminders ask for. The casts widen two
 * fields so that cases can put either null or a string there.
 */
const invoice = {
  owner: 'bow',
  number: 'INV-7',
  customer_name: 'Osei & Sons',
  status: 'unpaid',
  due_on: '2026-03-01' as string | null,
  amount: 1200,
  amount_paid: 200,
  pay_url: null as string | null,
}
/**
 * Turns the mail into plain text to compare with. Of the escaped characters only the ampersand is
 * put back, the one in the customer's name.
 */
const unescaped = (markup: unknown) =>
  String(markup)
    .replaceAll('&amp;', '&')
    .replace(/<[^>]+>/g, '')

test.each([
  [
    'past due',
    invoice,
    '2026-03-02',
    `Hi Osei & Sons,\nThis is a friendly reminder that invoice INV-7 for $1,000.00 is now past due (was due ${fmtDate('2026-03-01')}).`,
  ],
  ['due today', invoice, '2026-03-01', `$1,000.00 is due ${fmtDate('2026-03-01')}.`],
  ['in the order of the business', { ...invoice, owner: 'day first' }, '2026-03-01', '$1,000.00 is due 01/03/2026.'],
  ['without a date', { ...invoice, due_on: null }, '2026-03-01', '$1,000.00 is due —.'],
  ['without a name', { ...invoice, customer_name: null }, '2026-03-01', 'Hi,\n'],
])('a reminder of an invoice %s', (_case, row, today, text) => {
  // The cases give only a part of the mail, hence `toContain`.
  expect(unescaped(reminderMail(row, 'Bow Plumbing', '', today))).toContain(text)
})

test('a reminder links to where the invoice is paid, which is an address of the web, and signs with a name that is known', () => {
  const mail = (pay_url: string, business = '') => String(reminderMail({ ...invoice, pay_url }, business, 'LINK'))
  // Collects the address of every link, so a second link beside the expected one would fail the
  // test.
  const links = (pay_url: string) => [...mail(pay_url).matchAll(/href="(.*?)"/g)].map(([, address]) => address)
  expect(links('https://pay.example/7?a=1&b=2')).toEqual(['https://pay.example/7?a=1&amp;b=2'])
  expect(links('javascript:alert(1)')).toEqual(['LINK'])
  // Without a business the line with the dash is left out; a name holding tags comes out escaped.
  expect([mail('').includes('— '), mail('', '<b>Bow</b>').includes('— &lt;b&gt;Bow')]).toEqual([false, true])
})

test.each([
  ['send', invoice, 'Bow', "Bow: Here's your invoice INV-7 for $1,200.00. View & pay: LINK"],
  ['send', invoice, '', "Here's your invoice INV-7 for $1,200.00. View & pay: LINK"],
  ['remind', invoice, 'Bow', 'Bow: Reminder — invoice INV-7 for $1,000.00 is past due. View & pay: LINK'],
  [
    'remind',
    { ...invoice, due_on: '2026-04-01' },
    '',
    `Reminder — invoice INV-7 for $1,000.00 is due ${fmtDate('2026-04-01')}. View & pay: LINK`,
  ],
  ['remind', { ...invoice, due_on: null }, '', 'Reminder — invoice INV-7 for $1,000.00 is due. View & pay: LINK'],
] as const)('the text to %s an invoice', (mode, row, business, text) => {
  // On 20 March an invoice due on the 1st is past due, while one due on 1 April is not.
  expect(textMessage(mode, row, { business, link: 'LINK', today: '2026-03-20' })).toBe(text)
})
