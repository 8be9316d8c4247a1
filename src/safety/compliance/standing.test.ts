/*
 * Checks the counts of standingOf and permitsOf against a fixed day, 2026-03-10, with rows that
 * hold little more than the fields being counted.
 */
import { expect, test } from 'vitest'
import { type Endorsement, type Member, type Permit, permitsOf, standingOf } from './standing'

const today = '2026-03-10'
const member = (of: Partial<Member>) => ({ cert_expiry: null, mentor_id: null, ...of }) as Member
const ticket = (expiry_date: string | null) => ({ expiry_date }) as Endorsement

test('tickets count through their last day, and from 90 days before it as ending', () => {
  const crew = [
    member({ is_master: true, cert_expiry: today }),
    member({ is_master: true, cert_expiry: '2026-03-09' }),
    member({ is_journeyman: true, cert_expiry: '2026-06-09' }),
    member({ is_apprentice: true, mentor_id: 'm' }),
    member({ is_apprentice: true }),
  ]
  // Ninety days after 10 March is 8 June, so this last ticket is ending while the journeyman's 9
  // June is not. The four that end are 10 March, 9 March, 10 February and 8 June; a null date
  // never does.
  const endorsements = [ticket(null), ticket('2026-02-10'), ticket('2026-06-08')]
  expect(standingOf(crew, endorsements, today)).toEqual({
    masters: 1,
    ending: 4,
    journeymen: 1,
    apprentices: 2,
    alone: 1,
  })
})

test('a closed permit is neither open nor ending, but expires like the others', () => {
  const permits: Permit[] = [
    { status: 'closed', expiry_date: '2026-03-01' },
    { status: 'closed', expiry_date: '2026-04-01' },
    { status: 'pulled', expiry_date: '2026-04-01' },
    { status: 'draft', expiry_date: null },
  ]
  expect(permitsOf(permits, today)).toEqual({ open: 2, ending: 1, expired: 1 })
})
