import { supa } from '../core/client'
import { pageAll } from '../core/reading'
import { keeping } from './choices'

export interface Person {
  id: string
  full_name: string | null
  business: string | null
  role: string | null
  /** False for those who were archived: they are known by name, and sent nowhere. */
  active: boolean | null
}

/** Everybody who works for a business, in the order of their names. */
export function readPeople(business: string): Promise<Person[]> {
  return pageAll((from, to) =>
    supa
      .from('profiles')
      .select('id, full_name, business, role, active')
      .eq('employer', business)
      .order('full_name')
      .order('id')
      .range(from, to),
  )
}

/** What somebody is called; whoever works here no longer isn't known. */
export function nameAmong(people: Person[], id: string | null | undefined, nameless: string): string | undefined {
  const person = people.find((one) => one.id === id)
  return person && (person.full_name || person.business || nameless)
}

/** Who can be sent, for a dialog's field. Whoever goes now stays a choice, though they may be none of the crew. */
export function whoGoes(people: Person[], nameless: string, now?: string | null) {
  return keeping(now, [
    { value: '', label: '— Unassigned —' },
    ...people
      .filter(({ id, active }) => active !== false || id === now)
      .map(({ id }) => ({ value: id, label: nameAmong(people, id, nameless)! })),
  ])
}
