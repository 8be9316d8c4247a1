/*
 * Runs `placeOf` over one table of visitors and compares where each of them lands. A row holds a
 * title, a visitor built from `me`, `staff` or `agent`, and the expected place as a single string.
 * The callback turns the answer into the same form: the bare page name outside the business
 * console, otherwise the business, the capacity and, for staff, the tier and money. Rights are
 * then checked on the object as well.
 */
import { expect, test } from 'vitest'
import { placeOf, type Visitor } from './tenant'

const me = { id: 'me' }
const staff = { ...me, role: 'staff', employer: 'boss' }
/**
 * Nobody here lists "boss", so an agent asking for it matches neither clients nor own businesses
 * and falls back to the first client.
 */
const agent = { ...me, role: 'client', clients: ['first', 'second'], owned: ['side'] }

// Order decides the suspended rows. `placeOf` looks at `active` before anything else but exempts
// "admin" and "super_admin", so the suspended admin still reaches "first" as operator, while
// "worker_admin" stops at "suspended".
test.each<[who: string, visitor: Visitor, place: string]>([
  ['a new owner without a profile', me, 'me as owner'],
  ['an owner', { ...me, role: 'client', active: true }, 'me as owner'],
  ['an owner in a further business', { ...me, asked: 'side', owned: ['side'] }, 'side as owner'],
  ['an owner who asks for a business of others', { ...me, asked: 'first', owned: ['side'] }, 'me as owner'],
  ['an agent', agent, 'first as agent'],
  ['an agent who chose a client', { ...agent, asked: 'second' }, 'second as agent'],
  ['an agent in the own books', { ...agent, asked: 'me' }, 'me as agent'],
  ['an agent in a further business', { ...agent, asked: 'side' }, 'side as agent'],
  ['an agent who asks for a business of others', { ...agent, asked: 'boss' }, 'first as agent'],
  ['somebody new in a firm, without a client', { ...me, role: 'client', firmRole: 'viewer' }, 'agency'],
  ['the same in their own books', { ...me, role: 'client', firmRole: 'viewer', asked: 'me' }, 'me as owner'],
  [
    'an owner who helps in a firm',
    { ...me, role: 'client', firmRole: 'viewer', business: 'Bow Roofing' },
    'me as owner',
  ],
  ['an office admin', { ...staff, staff_role: 'admin' }, 'boss as staff: admin, money'],
  ['a bookkeeper', { ...staff, staff_role: 'bookkeeper' }, 'boss as staff: bookkeeper, money'],
  ['a team member', { ...staff, staff_role: 'staff' }, 'boss as staff: member'],
  ['office staff who ask for a business', { ...staff, asked: 'side', owned: ['side'] }, 'boss as staff: member'],
  ['office staff without an employer', { ...me, role: 'staff' }, 'me as staff: member'],
  ['office staff whom a firm gave a client', { ...staff, clients: ['first'] }, 'boss as staff: member'],
  ['office staff in the books of that client', { ...staff, clients: ['first'], asked: 'first' }, 'first as agent'],
  ['crew in the books of a client', { ...me, role: 'worker', clients: ['first'], asked: 'first' }, 'first as agent'],
  ['an operator in a business', { ...me, role: 'worker_admin', asked: 'first' }, 'first as operator'],
  ['an operator in their own business', { ...me, role: 'worker_admin', asked: 'me' }, 'me as owner'],
  ['an operator without one', { ...me, role: 'super_admin' }, 'admin'],
  ['crew', { ...me, role: 'worker', asked: 'first' }, 'worker'],
  ['a suspended owner', { ...me, active: false }, 'suspended'],
  ['suspended staff', { ...staff, active: false, staff_role: 'admin' }, 'suspended'],
  ['suspended crew', { ...me, role: 'worker', active: false }, 'suspended'],
  ['a suspended support admin', { ...me, role: 'worker_admin', asked: 'first', active: false }, 'suspended'],
  ['a suspended admin', { ...me, role: 'admin', asked: 'first', active: false }, 'first as operator'],
])('%s', (_who, visitor, expected) => {
  const place = placeOf(visitor)
  // This also narrows the type: only a dashboard place has the fields read below.
  if (place.page !== 'dashboard') return expect(place.page).toBe(expected)
  const { business, as, perm } = place
  const rights = as === 'staff' ? `: ${perm.tier}${perm.canMoney ? ', money' : ''}` : ''
  expect(`${business} as ${as}${rights}`).toBe(expected)
  const everything = { tier: 'owner', canMoney: true, canPayroll: true, canManageUsers: true }
  // No row sets `manages` to false. An agent's row that did would get the bookkeeper's rights and
  // fail the comparison with `everything`.
  if (as === 'staff') expect(perm.canManageUsers).toBe(false)
  else expect(perm).toEqual(everything)
})
