/*
 * Pins down which drawing a menu entry gets, how placeholders in a text are replaced, and how
 * labels are escaped and unknown names refused.
 */
import { expect, test } from 'vitest'
import { iconFor } from './icon-for'
import { icon, iconize } from './icons'

test.each([
  ['view-invoices Invoices', 'doc'],
  ['view-team-time Crew time', 'users'],
  ['view-clock Time clock', 'clock'],
  ['view-payments Payments received', 'money'],
  ['Plan', 'card'],
  ['Add customer', 'userplus'],
  ['Get paid', 'grid'],
])('the menu entry %s calls for %s', (label, name) => expect(iconFor(label)).toBe(name))

test('markup for a window of its own gets its drawings', () => {
  const drawn = iconize(
    '<i data-ic=print></i><i data-ic=bell class=x></i><i data-ic="mail"></i><i data-ic=nothing></i>',
  )
  // Of the four placeholders, the quoted name misses the pattern and the unregistered one is
  // handed back, so two are drawn.
  expect(drawn.match(/<svg/g)).toHaveLength(2)
  expect(drawn).toContain('<i data-ic="mail"></i><i data-ic=nothing></i>')
  expect(iconize(undefined)).toBe('')
})

test('a label is escaped and an unknown name gives nothing', () => {
  expect(icon('trash', { title: '"><b>', size: 40 })).toMatch(/aria-label="&quot;&gt;&lt;b&gt;".*/)
  // Every object inherits this name, so only a check for own keys turns it away.
  expect(icon('toString')).toBe('')
})
