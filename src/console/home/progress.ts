import { readToday } from '../start'
import type { Progress } from './first-steps'

/** What the console has read as it opened: the lists of first steps have their place from the start. */
let early: Progress | null | undefined

export function expectProgress(read: Progress | null | undefined): void {
  early = read
  setTimeout(() => {
    early = undefined
  }, 5000)
}

export async function readProgress(business: string): Promise<Progress> {
  const read = early ?? (await readToday(business)).steps
  // Nobody is asked again for what may be there: without an answer there are no steps.
  if (!read) throw new Error('The first steps could not be read')
  return read
}
