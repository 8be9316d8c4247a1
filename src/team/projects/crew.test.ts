/*
 * Checks the crew rules against a fixed day: which tickets count, what a new lead is warned of,
 * and what is said about apprentices. The first two tests share the `tickets` built by
 * `ticketsOf`, so its sorting is tested along with them.
 */
import { expect, test } from 'vitest'
import { coverageOf, leadWarning, supervisionOf, ticketsOf } from './crew'
import type { Person } from './project'

const today = '2026-03-09'
const held = (profile_id: string, type: string, expiry_date: string | null = null, is_verified = true) => ({
  profile_id,
  type,
  expiry_date,
  is_verified,
})
/**
 * Ana's ticket runs out today and still counts, Ben's two ran out yesterday, and Cy's is
 * unverified and therefore left out altogether.
 */
const tickets = ticketsOf(
  [
    held('ana', 'gas_a', today),
    held('ben', 'gas_a', '2026-03-08'),
    held('ben', 'fsr', '2026-03-08'),
    held('cy', 'backflow', null, false),
  ],
  today,
)

// Ben's expired ticket does no harm once Ana holds a valid one. Cy's crew gets the mark for a
// missing ticket, not for an expired one.
test.each([
  ['gas_a', ['ben', 'ana'], '✓'],
  ['gas_a', ['ben'], '⛔'],
  ['backflow', ['cy'], '⚠'],
])('a crew covers %s when somebody holds it today: %j', (ticket, crew, mark) => {
  expect(coverageOf(ticket, crew, tickets).mark).toBe(mark)
})

test('a new lead without the required tickets is told of, and of those that ran out', () => {
  const ben = { id: 'ben', full_name: 'Ben' } as Person
  const upper = (ticket: string) => ticket.toUpperCase()
  expect(leadWarning({ ...ben, id: 'ana' }, ['gas_a'], tickets, upper)).toBe('')
  // Ben never had the medical ticket, so it is listed as missing but not as expired.
  expect(leadWarning(ben, ['gas_a', 'medical'], tickets, upper).split('\n\n')).toEqual([
    '⚠ Crew-lead ticket check',
    "Ben is set as crew lead but doesn't hold: GAS_A, MEDICAL.",
    'This job requires those tickets. The assignment was saved — assign a ticketed lead, or make sure a qualified crew member covers it (shown in the Tickets row).',
    "⛔ Note: Ben's GAS_A ticket has EXPIRED — renew before relying on it.",
  ])
  expect(leadWarning(ben, ['gas_a', 'fsr'], tickets, upper)).toContain(
    'GAS_A, FSR tickets have EXPIRED — renew before relying on them.',
  )
})

test('apprentices need somebody to learn from', () => {
  const apprentice = { id: 'a', full_name: 'Ada', is_apprentice: true, mentor_id: 'j' } as Person
  const journeyman = { id: 'j', full_name: 'Joe', is_journeyman: true } as Person
  const said = (...crew: Person[]) => supervisionOf(crew).map(({ mark = '', text }) => mark + text)
  expect(said(journeyman)).toEqual([])
  expect(said(apprentice, journeyman)).toEqual(['✓ supervised · 1 app : 1 J/M'])
  // Two apprentices to one journeyman is too many; one to one was enough above.
  expect(said(apprentice, apprentice, journeyman)).toEqual(['supervision light · 2 app : 1 J/M'])
  expect(said({ ...apprentice, mentor_id: null })).toEqual(['1 apprentice · no journeyman on crew', 'no mentor: Ada'])
})
