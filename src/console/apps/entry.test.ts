/*
 * Checks which business an office app opens for each kind of visitor, or with which words it
 * refuses, once for an app that needs the business's money and once for one that doesn't.
 */
import { expect, test } from 'vitest'
import { entryOf } from './entry'

test.each([
  [{ role: 'client' }, 'me', 'me'],
  [{ role: 'admin' }, 'me', 'me'],
  [{ role: 'staff', employer: 'firm', staff_role: 'bookkeeper' }, 'firm', 'firm'],
  [{ role: 'staff', employer: 'firm', staff_role: 'staff' }, 'whoever keeps the books', 'firm'],
  [{ role: 'worker', employer: 'firm' }, 'Use the crew app', 'Use the crew app'],
  [{ role: 'client', active: false }, 'suspended', 'suspended'],
])('%o gets the books app for %s and the others for %s', (profile, books, others) => {
  const opened = (needsMoney: boolean) => {
    // A refusal is a string and an opening an object, so both become one text here.
    const entry = entryOf({ id: 'me', ...profile }, needsMoney)
    return typeof entry === 'string' ? entry : entry.business
  }
  expect(opened(true)).toContain(books)
  expect(opened(false)).toContain(others)
})
