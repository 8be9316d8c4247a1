import { supa } from '../../core/client'
import { pageAll } from '../../core/reading'
import { type Firm, type Job, midnight, type Person, type Shift } from './firm'

const running = new Map<string, Promise<Firm>>()

/** The panels of the safety view open at once and ask only once. */
export function readFirm(business: string): Promise<Firm> {
  const known = running.get(business)
  if (known) return known
  const reading = read(business).finally(() => running.delete(business))
  running.set(business, reading)
  return reading
}

async function read(business: string): Promise<Firm> {
  const [people, jobs, today] = await Promise.all([
    pageAll<Person>((from, to) =>
      supa
        .from('profiles')
        .select('id, full_name, business, email, trade, cert_expiry')
        .eq('employer', business)
        .order('full_name')
        .order('id')
        .range(from, to),
    ),
    pageAll<Job>((from, to) =>
      supa
        .from('jobs')
        .select('id, name, active')
        .eq('employer', business)
        .order('created_at')
        .order('id')
        .range(from, to),
    ),
    pageAll<Shift>((from, to) =>
      supa
        .from('time_entries')
        .select('worker, job_id')
        .eq('employer', business)
        .gte('clock_in', midnight().toISOString())
        .order('id')
        .range(from, to),
    ),
  ])
  return { people: new Map(people.map((person) => [person.id, person])), jobs, today }
}
