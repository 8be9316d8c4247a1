import { asEssential } from './room'
import type { Work } from './scheduled-work'

/** A phone ends a forgotten shift of the crew. In the warehouse there may be none that could. */
export const forgottenShifts: Work = {
  name: 'forgotten_shifts',
  schedule: '*/10 * * * *',
  every: 600_000,
  run: ({ database }) => asEssential(() => database.query('select wf.end_forgotten_shifts()')),
}
