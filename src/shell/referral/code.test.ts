/*
 * Checks the rules for referral codes as plain functions, table by table, without a page.
 */
import { expect, test } from 'vitest'
import { cleanCode, clickProcedure, codeInAddress, sharedDomain } from './code'

// An empty ref gives way to the next name, but "--" is not empty: it is chosen, then cleaned to
// nothing, and aff is not asked.
test.each([
  ['?ref=abc-123', 'ABC123'],
  ['?aff=one&partner=two', 'ONE'],
  ['?ref=&partner=two', 'TWO'],
  ['?ref=--&aff=one', ''],
  ['?goto=view-tasks', ''],
  [`?ref=${'x'.repeat(40)}`, 'X'.repeat(30)],
])('the address %s carries the code %j', (search, code) => expect(codeInAddress(search)).toBe(code))

test.each([
  ['hm123456', 'log_homeowner_link_open'],
  ['HM1234567', 'log_referral_click'],
])('a click on %s goes to %s', (code, procedure) => expect(clickProcedure(cleanCode(code))).toBe(procedure))

// The host must equal the domain or end in a dot and the domain, so notwrenfold.example shares
// nothing.
test.each([
  ['app.wrenfold.example', 'https://www.wrenfold.example/', 'wrenfold.example'],
  ['wrenfold.example', 'https://wrenfold.example', 'wrenfold.example'],
  ['notwrenfold.example', 'https://wrenfold.example', ''],
  ['localhost', 'http://localhost:8080', ''],
  ['localhost', undefined, ''],
])('on %s with the site %s the cookie is shared with %j', (host, site, domain) =>
  expect(sharedDomain(host, site)).toBe(domain),
)
