/*
 * Lays altered values over what a customer signed and compares the entries that
 * `changedSinceSigned` lists, in their order and stripped of markup.
 */
import { expect, test } from 'vitest'
import { changedSinceSigned } from './changed-since'

const line = (id: string, qty: number, description: string, more = {}) => ({
  id,
  qty,
  unit: 'hr',
  description,
  ...more,
})
/**
 * Lines are matched by id: `a` can change, while a missing `b` is taken out and an unknown `c` put
 * in.
 */
const read = { customer_id: 'dana', customer_name: 'Dana', line_items: [line('a', 2, 'Drain'), line('b', 1, 'Trap')] }

test.each<[what: string, now: object, told: string[]]>([
  ['rates and billing marks', { line_items: read.line_items.map((own) => ({ ...own, rate: 95, billed: true })) }, []],
  ['a corrected name', { customer_name: 'Dana Ltd' }, []],
  ['a deleted record', { customer_id: null }, []],
  ['another customer', { customer_id: 'bo', customer_name: 'Bo' }, ['Customer: Dana → Bo']],
  [
    'more work, other work and less',
    { line_items: [line('a', 20, 'Drain'), line('c', 18, 'Pipe')] },
    ['Changed: 2 hr Drain → 20 hr Drain', 'Taken out: 1 hr Trap', 'Put in: 18 hr Pipe'],
  ],
])('a signed work order tells of %s what the customer has not read', (_what, now, told) => {
  // Each case overrides only what it names. Where nothing differs the answer is false, which
  // becomes an empty list here.
  const said = changedSinceSigned({ ...read, ...now, client_read: read })
  const items = [...(said ? said.text : '').matchAll(/<li>(.*?)<\/li>/gs)]
  expect(items.map(([, item]) => item!.replace(/<[^>]+>/g, '').trim())).toEqual(told)
})
