/*
 * Checks how complianceOf turns shifts, assessments and talks into two shares and a number of
 * uncovered jobs, with a fixed clock and a firm reduced to a few fields.
 */
import { expect, test } from 'vitest'
import { complianceOf } from './compliance'
import type { Firm } from './firm'

const now = new Date(2026, 2, 10, 15)
/**
 * An hour before midnight, so no paper counts as filed today and its own date alone decides.
 */
const earlier = new Date(2026, 2, 9, 23).toISOString()
const at = (...jobs: string[]) =>
  ({
    people: new Map(),
    jobs: [{ id: 'a' }, { id: 'b' }, { id: 'done', active: false }],
    today: jobs.map((job_id) => ({ worker: 'sam', job_id })),
  }) as unknown as Firm
const assessed = (job_id: string, assessment_date = '2026-03-10') => ({ job_id, assessment_date, created_at: earlier })
const talk = (job_id: string | null, active = true) => ({
  job_id,
  active,
  topic_date: '2026-03-10',
  created_at: earlier,
})

// In the second row job a is clocked in twice but counts once: one of two jobs is assessed, 50%,
// and b is the one missing.
test.each([
  ['nobody at work', at(), [], [talk(null)], { flhaPct: null, talkPct: null, missing: 0 }],
  ['a talk for everybody', at('a', 'b', 'a'), [assessed('a')], [talk(null)], { flhaPct: 50, talkPct: 100, missing: 1 }],
  ['a withdrawn talk', at('a'), [assessed('a')], [talk(null, false)], { flhaPct: 100, talkPct: 0, missing: 1 }],
  ['yesterday’s papers', at('a'), [assessed('a', '2026-03-09')], [], { flhaPct: 0, talkPct: 0, missing: 1 }],
  ['a job that is over', at('done'), [], [], { flhaPct: null, talkPct: null, missing: 0 }],
])('%s', (_what, firm, assessments, talks, expected) => {
  expect(complianceOf(firm, assessments, talks, now)).toEqual(expected)
})
