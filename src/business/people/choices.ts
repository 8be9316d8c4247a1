import { offerChoices } from '../../core/choices'
import { getLang } from '../../core/language'
import { WF } from '../../core/namespace'
import { nameToChoose, type Person, people, readPeople, whoWorks } from './people'

/** Lets a select choose who does some work. Whoever has it now stays a choice, though they may be none of the crew. */
export function offerCrew(
  select: HTMLSelectElement | null | undefined,
  business: string,
  { none = '— Unassigned —', nameless = 'Crew' } = {},
): Promise<void> {
  const read = () => people.remembered(['at work', business, getLang()], () => readWorded(business))
  return offerChoices(select, {
    label: people.label,
    none,
    async find(text, most) {
      const crew = whoWorks(await read()).map((person) => ({ id: person.id, name: nameToChoose(person, nameless) }))
      return crew.filter(({ name }) => name.toLowerCase().includes(text.toLowerCase())).slice(0, most)
    },
    async nameOf(id) {
      const person = (await read()).find((one) => one.id === id)
      return person && nameToChoose(person, nameless)
    },
  })
}

/** Of many people the chosen one stands in a field, and what fields hold is translated by no page. */
async function readWorded(business: string): Promise<Person[]> {
  const worded = async (fact: string | null) => fact && ((await WF.inLanguage?.(getLang(), fact)) ?? fact)
  const all = await readPeople(business)
  return Promise.all(all.map(async (one) => ({ ...one, told_apart_by: await worded(one.told_apart_by) })))
}
