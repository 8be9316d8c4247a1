import { displayName } from '../core/format'
import { grouped } from '../core/lists/grouped'
import type { Person } from './team'

/**
 * The work and address of those whose name somebody else has, too, by their ids. For where two records of one person are to be found:
 * elsewhere these count as one.
 */
export function factsOfNamesakes(workers: Person[]): Map<string, string> {
  const called = grouped(workers, (person) => displayName(person).trim().replace(/\s+/g, ' ').toLowerCase())
  const factsOf = ({ job_title, trade, email }: Person) => [job_title || trade, email].filter(Boolean).join(' · ')
  const namesakes = [...called.values()].filter(({ length }) => length > 1).flat()
  return new Map(namesakes.map((person) => [person.id, factsOf(person)]))
}
