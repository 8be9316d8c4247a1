import { supa } from '../../core/client'
import { displayName } from '../../core/format'
import { pageAll } from '../../core/reading'
import { kindOf } from '../kind'

/** Everybody with a record: the crew and the office of a business, and its owner. */
export const people = kindOf({
  table: 'profiles',
  business: 'employer',
  label: 'People',
  order: [['full_name', true]],
  searched: ['full_name', 'business', 'email'],
  written: ['employer_add_managed_worker', 'employer_set_worker_details', 'merge_worker'],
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
  on_leave?: boolean | null
  /** What tells them from others of their name: their work, address or number. Nothing where nobody else is called so. */
  told_apart_by: string | null
}

/** Everybody who works for a business, in the order of their names, under each record that is kept of them. */
export function readPeople(business: string): Promise<Person[]> {
  return pageAll((from, to) => supa.rpc('people_of', { p_business: business }).range(from, to))
}

/** What somebody is called; whoever works here no longer isn't known. */
export function nameAmong(all: Person[], id: string | null | undefined, nameless: string): string | undefined {
  const person = all.find((one) => one.id === id)
  return person && (person.full_name || person.business || nameless)
}

/** What somebody is called where one is chosen, so that nobody takes a namesake: “Marc Tremblay · Roofer”. */
export function nameToChoose(person: Person, nameless = displayName(person)): string {
  const { full_name, business, told_apart_by } = person
  const name = full_name || business || nameless
  return told_apart_by ? `${name} · ${told_apart_by}` : name
}

/** Everybody once, under the record that reaches them: also who has left, for what they did before. */
export const eachOnce = (all: Person[]) => all.filter(({ id, reached_by }) => id === reached_by)

/** Who can be given work. */
export const whoWorks = (all: Person[]) => eachOnce(all).filter(({ active }) => active !== false)
