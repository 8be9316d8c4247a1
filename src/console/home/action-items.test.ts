/*
 * Checks the items that the builders make from sample rows, under a fixed clock. Most cases share
 * one table, whose builders run while the table is being put together, so the clock and the
 * stubbed window must be set above it. `told` then flattens the items found to lines of severity,
 * age and plain text. Two further tests cover the count of unread quotes and the field that the
 * tax setup leads to.
 */
import { expect, test, vi } from 'vitest'
import * as items from './action-items'

/**
 * Months count from zero, so 2 is March.
 */
const NOW = new Date(2026, 2, 15, 9, 30)

// Imports are hoisted, so this runs after the modules have loaded but before the table calls the
// builders.
vi.stubGlobal('window', {})
vi.setSystemTime(NOW)

/** A date so many days before today. */
const day = (days: number) => {
  // `Date` rolls a day out of range into another month: `day(30)` asks for day −15 of March, which
  // is 13 February. A negative count gives a day ahead.
  const date = new Date(2026, 2, 15 - days)
  return `${date.getFullYear()}-${String(date.getMonth() + 1).padStart(2, '0')}-${String(date.getDate()).padStart(2, '0')}`
}
/** An instant so many days ago. */
const ago = (days: number) => new Date(Number(NOW) - days * 86_400_000).toISOString()

/**
 * Drops the pictograph with the space inside its span, and the bold tags, so that the expected
 * texts read as on the page.
 */
const told = (found: items.Item[]) =>
  found.map(({ sev, age, text }) => `${sev} ${age} ${text.text.replace(/<span class="pic">.*?<\/span>|<\/?b>/g, '')}`)

/**
 * Passes as it stands: approved, with money due, and decided 3.5 days ago, which counts as 3. The
 * cases change a field or more of it to see what drops out.
 */
const change = {
  job_id: 'barn',
  title: '',
  status: 'approved',
  due: 50,
  signer_name: null,
  decided_at: ago(3.5),
  created_at: ago(9),
}

// Each row has a title, the items found and the lines expected. Several cases sit on both sides of
// a limit: incidents at 7 and 6.9 days, quotes at 7 and 6, warranties at 60 and 61 days ahead.
test.each<[string, items.Item[], string[]]>([
  ['no invoice', items.overdueInvoices({ count: 0, total: 0, oldest: null }), []],
  [
    'one due yesterday',
    items.overdueInvoices({ count: 1, total: 100, oldest: day(1) }),
    ['3 1 1 overdue invoice — $100.00 owed (oldest 1d past due)'],
  ],
  [
    'several invoices',
    items.overdueInvoices({ count: 2, total: 130, oldest: day(30) }),
    ['3 30 2 overdue invoices — $130.00 owed (oldest 30d past due)'],
  ],
  [
    'change orders, each on its own',
    items.unbilledChangeOrders([
      change,
      { ...change, title: 'Sink', status: 'pending_client', signer_name: 'Ida', decided_at: null },
      { ...change, status: 'pending_client' },
      { ...change, due: 0 },
      { ...change, decided_at: ago(2.9) },
    ]),
    [
      '3 3 Change order “extra work” approved 3d ago, not billed ($50.00)',
      '3 9 Change order “Sink” approved 9d ago, not billed ($50.00)',
    ],
  ],
  [
    'incidents',
    items.openIncidents([
      { status: 'open', occurred_at: ago(7) },
      { status: 'Resolved', occurred_at: ago(20) },
      { status: 'open', occurred_at: ago(6.9) },
    ]),
    ['3 7 Safety incident open 7d — needs review / close'],
  ],
  [
    'a quote without an answer',
    items.unansweredEstimates([
      { id: '7', number: 'EST-7', issued_on: day(7) },
      { id: '8', number: 'EST-8', issued_on: day(6) },
    ]),
    ['2 7 Quote EST-7 — sent 7d ago, still no answer'],
  ],
  ['shifts', items.unapprovedTime([{ clock_out: ago(3) }]), ['2 3 1 time entry awaiting approval (oldest 3d)']],
  [
    'tasks that the office has not sent out',
    items.lateTasks([
      { status: 'triage', due_date: day(9) },
      { status: 'open', due_date: day(0) },
    ]),
    [],
  ],
  [
    'work done, by whichever time is known',
    items.unverifiedTasks([
      { done_at: null, completed_at: ago(4) },
      { done_at: null, completed_at: null },
    ]),
    ['1 4 1 completed task awaiting sign-off (oldest 4d) — verify the work'],
  ],
  [
    'tools, by their latest checkout',
    items.toolsLongOut([
      { equipment_id: 'drill', at: ago(2) },
      { equipment_id: 'drill', at: ago(90) },
      { equipment_id: 'saw', at: ago(31) },
    ]),
    ["1 31 1 tool checked out over 30 days (oldest 31d) — confirm it's still on site, not lost"],
  ],
  [
    'warranties from today to sixty days ahead',
    items.endingWarranties([-61, -60, -20, 0, 1].map((days) => ({ expiry_date: day(days) }))),
    ['1 60 3 warranties expiring within 60 days — offer a renewal or service check'],
  ],
  [
    'a receipt of today',
    items.unapprovedReceipts([{ created_at: ago(0.2) }]),
    ['2 0 1 receipt from the field awaiting approval'],
  ],
  [
    'certificates, one of them expired long ago',
    items.endingCertificates([-31, -30, 400].map((days) => ({ expires_on: day(days) }))),
    ['2 30 2 crew certificates expired or expiring within 30 days — book the renewal'],
  ],
  [
    'a certificate that ends today',
    items.endingCertificates([{ expires_on: day(0) }]),
    ['1 30 1 crew certificate expiring within 30 days — book the renewal'],
  ],
])('%s', (_case, found, texts) => {
  // Compares whole lists in their order, so an item too many fails as surely as one missing.
  expect(told(found)).toEqual(texts)
})

// The first item carries 1500 − 2 = 1498 others and the second none, so the sum is 1 + 1498 + 1 =
// 1500. The panel's badge adds up the same way.
test('of many quotes without an answer the list reads the oldest, and counts them all', () => {
  const rows = [9, 8].map((days) => ({ id: `${days}`, number: `EST-${days}`, issued_on: day(days), waiting: 1500 }))
  expect(items.unansweredEstimates(rows).reduce((sum, { others = 0 }) => sum + 1 + others, 0)).toBe(1500)
})

// No field means no item. A province of spaces counts as missing, a rate of 0 counts as set, and
// no country counts as Canada.
test.each([
  [{}, 'cset-province'],
  [{ province: ' ' }, 'cset-province'],
  [{ province: 'Alberta' }, undefined],
  [{ pst_rate: 0 }, undefined],
  [{ country: 'ca' }, 'cset-province'],
  [{ country: 'Ireland' }, 'cset-tax1'],
  [{ country: 'Ireland', gst_rate: 0 }, undefined],
])('the tax setup of %o asks for %s', (settings, field) => {
  // Gives an empty string for a country it doesn't know, so Ireland also tests the fallback to the
  // stored name.
  const normalize = (country: string) => (country === 'ca' ? 'Canada' : '')
  expect(items.taxSetup(settings, normalize)[0]?.focus).toBe(field)
})
