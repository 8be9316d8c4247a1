import { supa } from '../core/client'
import { displayName } from '../core/format'
import { portions } from '../core/reading'

/** What somebody is called, when that can be read. */
export async function nameOf(person: string | null | undefined): Promise<string | undefined> {
  return (await namesOf([person])).get(person ?? '')
}

/** The same for many people, by their ids. Who can't be read is missing. */
export async function namesOf(people: (string | null | undefined)[]): Promise<Map<string, string>> {
  const ids = [...new Set(people.flatMap((id) => id || []))]
  const read = (some: string[]) => supa.from('profiles').select('id, full_name, business').in('id', some)
  const found = (await Promise.all(portions(ids).map(read))).flatMap(({ data }) => data ?? [])
  return new Map(found.map((person) => [person.id, displayName(person)]))
}

/** What jobs are called, by their ids. Those without a name are missing. */
export async function jobNamesOf(jobs: (string | null | undefined)[]): Promise<Map<string, string>> {
  const ids = [...new Set(jobs.flatMap((id) => id || []))]
  const read = (some: string[]) => supa.from('jobs').select('id, name').in('id', some)
  const found = (await Promise.all(portions(ids).map(read))).flatMap(({ data }) => data ?? [])
  return new Map(found.flatMap(({ id, name }) => (name ? [[id, name]] : [])))
}

/** The names around records that somebody made for a job. */
export async function namesAround(records: { job_id: string | null; created_by: string | null }[]) {
  const [jobs, people] = await Promise.all([
    jobNamesOf(records.map(({ job_id }) => job_id)),
    namesOf(records.map(({ created_by }) => created_by)),
  ])
  return { jobs, people }
}

/** What a business calls itself. Empty when that can't be read. */
export async function businessName(business: string | null | undefined): Promise<string> {
  const { data } = await supa.from('profiles').select('business, full_name').eq('id', business!).maybeSingle()
  return data?.business || data?.full_name || ''
}
