/*
 * Holds filters against one row, then gives the parser texts that it must refuse.
 */
import { expect, test } from 'vitest'
import { matches, parseFilter } from './filter'

/**
 * `job` is null and `unknown` is absent, so neither matches, not even with `neq`.
 */
const row = { recipient: 'a-1', amount: 100, status: 'open', read: false, job: null }

test.each([
  ['recipient=eq.a-1', true],
  ['recipient=eq.a-2', false],
  ['recipient=neq.a-2', true],
  ['amount=gt.99', true],
  ['amount=lt.99', false],
  ['amount=gte.100', true],
  ['amount=lte.99.5', false],
  ['status=in.(new, open)', true],
  ['status=in.(new)', false],
  ['amount=in.(1, 100.0)', true],
  ['read=eq.false', true],
  ['job=neq.5', false],
  ['unknown=eq.1', false],
])('%s', (text, expected) => {
  expect(matches(parseFilter(text)!, row)).toBe(expected)
})

// The last text lists 101 values, one more than the parser takes.
test.each([
  'recipient',
  'recipient=a-1',
  'recipient=like.a%',
  'status=in.open',
  '"; drop table=eq.1',
  `status=in.(${'new,'.repeat(100)}open)`,
])('refuses %s', (text) => {
  expect(parseFilter(text)).toBe(null)
})
