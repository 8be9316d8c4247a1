/*
 * Checks the labels of the setup steps and when each counts as done, with a tick in front of the
 * finished ones.
 */
import { expect, test } from 'vitest'
import { setupSteps } from './steps'

/**
 * Each case overrides only the counts it is about, so everything else stays undone.
 */
const NOTHING = { priced: 0, customers: 0, reachable: 0, people: 0, crew: 0, jobs: 0, estimates: 0, takes_jobs: false }
const labels = (known: object) =>
  setupSteps({}, { ...NOTHING, ...known }).map(({ done, label }) => `${done ? '✓ ' : ''}${label}`)

test.each([
  [{ priced: 2 }, 'Price your services (2 priced)'],
  [{ priced: 3 }, '✓ Price your services (3 priced)'],
  [{}, 'Add your first customers'],
  [{ customers: 3, reachable: 2 }, '✓ Add your first customers (3, 2 with a phone)'],
  [{ people: 1 }, '✓ Invite your crew'],
  [{}, 'Accept homeowner jobs'],
])('%o: %s', (known, label) => expect(labels(known)).toContain(label))
