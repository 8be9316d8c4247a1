/*
 * Checks the account panel's rules on plain values, without page or backend, mostly at the edges
 * where an answer changes.
 */
import { expect, test } from 'vitest'
import { emailProblem, initials, passwordProblem, photoPath, photoProblem, roleLabel, waysIn } from './facts'

// Being an agency outranks the role. Roles the table doesn't know, such as "staff", read the same
// as none at all.
test.each([
  [{ role: 'worker', is_agency: true }, 'Agent'],
  [{ role: 'super_admin' }, 'Super-admin'],
  [{ role: 'worker' }, 'Worker'],
  [{ role: 'staff' }, 'Account holder'],
  [{ role: 'worker_admin' }, 'Account holder'],
  [{}, 'Account holder'],
])('the profile %j reads %s', (profile, label) => expect(roleLabel(profile)).toBe(label))

// A missing provider counts as e-mail. The last case shows that one e-mail identity is enough for
// a password sign-in beside Google.
test.each([
  ['a password account', {}, [], { social: false, byEmail: true }],
  ['a Google account', { provider: 'google' }, ['google'], { social: true, byEmail: false, provider: 'Google' }],
  ['a Google account with a password', { provider: 'google' }, ['google', 'email'], { social: true, byEmail: true }],
])('%s', (_case, app_metadata, providers, ways) => {
  const identities = providers.map((provider) => ({ provider }) as any)
  expect(waysIn({ app_metadata, identities })).toMatchObject(ways)
})

// A name without a dot is taken whole as its extension. In "x.../" the last piece is just a slash,
// which leaves nothing after cleaning, so "jpg" steps in. The limit itself is still allowed.
test('photos are named by their kind and checked for size', () => {
  expect(photoPath('u1', 'Me at work.JPEG', 5)).toBe('u1/avatar_5.jpeg')
  expect(photoPath('u1', 'photo', 5)).toBe('u1/avatar_5.photo')
  expect(photoPath('u1', 'x.../', 5)).toBe('u1/avatar_5.jpg')
  const limit = 3 * 1024 * 1024
  expect(photoProblem({ type: 'image/png', size: limit })).toBeNull()
  expect(photoProblem({ type: 'image/png', size: limit + 1 })).toBe('Image must be under 3 MB.')
  expect(photoProblem({ type: 'text/html', size: 1 })).toBe('Please choose an image file.')
})

test.each([
  ['ana@firm.ca', true],
  ['ana@firm', false],
  ['ana b@firm.ca', false],
  ['ana@firm.ca,bo@firm.ca', false],
])('%s can be an address: %s', (email, valid) => expect(emailProblem(email) === null).toBe(valid))

// The first pair is both too short and unequal; the length is reported first.
test('passwords and initials', () => {
  expect(passwordProblem('1234567', 'other')).toBe('Use at least 8 characters.')
  expect(passwordProblem('12345678', '12345679')).toBe("The two passwords don't match.")
  expect(passwordProblem('12345678', '12345678')).toBeNull()
  expect([initials('éva', 'x@y.z'), initials(' ', 'x@y.z'), initials()]).toEqual(['É', 'X', '?'])
})
