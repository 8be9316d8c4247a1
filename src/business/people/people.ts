import { supa } from '../../core/client'
import { kindOf } from '../kind'

/** Everybody with a record: the crew and the office of a business, and its owner. */
export const people = kindOf({
  table: 'profiles',
  business: 'employer',
  label: 'People',
  order: [['full_name', true]],
  searched: ['full_name', 'business', 'email'],
})

export interface Person {
  id: string
  full_name: string | null
  business: string | null
  role: string | null
  /** False for those who were archived: they are known by name, and sent nowhere. */
  active: boolean | null
  /** The record under which the person signs in: their own, unless it is an older one of theirs. */
  reached_by: string | null
}

/** Everybody who works for a business, in the order of their names, under each record that is kept of them. */
export async function readPeople(business: string): Promise<Person[]> {
  const { data, error } = await supa.rpc('people_of', { p_business: business })
  if (error) throw new Error(error.message)
  return data
}

/** What somebody is called; whoever works here no longer isn't known. */
export function nameAmong(all: Person[], id: string | null | undefined, nameless: string): string | undefined {
  const person = all.find((one) => one.id === id)
  return person && (person.full_name || person.business || nameless)
}

/** Who can be given work: everybody once, under the record that reaches them. */
export const whoWorks = (all: Person[]) =>
  all.filter(({ id, active, reached_by }) => active !== false && id === reached_by)

/** The same for a dialog's field. Whoever has it now stays a choice, though they may be none of the crew. */
export function whoGoes(all: Person[], nameless: string, now?: string | null) {
  const named = (id: string) => ({ value: id, label: nameAmong(all, id, nameless) ?? 'As before' })
  const offered = whoWorks(all).map(({ id }) => named(id))
  const isOffered = !now || offered.some(({ value }) => value === now)
  return [{ value: '', label: '— Unassigned —' }, ...offered, ...(isOffered ? [] : [named(now)])]
}
