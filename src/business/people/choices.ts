import { offerChoices } from '../../core/choices'
import { nameAmong, type Person, people, readPeople, whoWorks } from './people'

/** Lets a select choose who does some work. Whoever has it now stays a choice, though they may be none of the crew. */
export function offerCrew(
  select: HTMLSelectElement | null | undefined,
  business: string,
  { none = '— Unassigned —', nameless = 'Crew' } = {},
): Promise<void> {
  const read = () => people.remembered(['at work', business], () => readPeople(business))
  const named = (all: Person[], id: string) => nameAmong(all, id, nameless)
  return offerChoices(select, {
    label: people.label,
    none,
    async find(text, most) {
      const all = await read()
      const crew = whoWorks(all).map(({ id }) => ({ id, name: named(all, id)! }))
      return crew.filter(({ name }) => name.toLowerCase().includes(text.toLowerCase())).slice(0, most)
    },
    nameOf: async (id) => named(await read(), id),
  })
}
