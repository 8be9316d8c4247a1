import { expect, test } from 'vitest'
import { setupSteps } from './steps'

const nothing = { settings: {}, items: [], customers: [], people: [] }
const labels = (known: object) =>
  setupSteps({ ...nothing, ...known }).map(({ done, label }) => `${done ? '✓ ' : ''}${label}`)

test.each([
  [{ items: [{ rate: 80 }, { rate: 45 }, { rate: 0 }] }, 'Price your services (2 priced)'],
  [{ items: [{ rate: 80 }, { rate: 45 }, { rate: 5 }] }, '✓ Price your services (3 priced)'],
  [{}, 'Add your first customers'],
  [
    { customers: [{ phone: '403' }, { phone: '' }, { phone: null, mobile: '587' }] },
    '✓ Add your first customers (3, 2 with a phone)',
  ],
  [{ people: [{}] }, '✓ Invite your crew'],
  [{ acceptsJobs: false }, 'Accept homeowner jobs'],
])('%o: %s', (known, label) => expect(labels(known)).toContain(label))
