import { jobs } from '../../business/jobs/jobs'
import { people } from '../../business/people/people'
import { supa } from '../../core/client'
import { pageAll } from '../../core/reading'
import { type Firm, midnight, type Shift } from './firm'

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
  const [crew, all, today] = await Promise.all([
    people.all(business, ['id', 'full_name', 'business', 'email', 'trade', 'cert_expiry', 'active']),
    jobs.all(business, ['id', 'name', 'active']),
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
  return { people: new Map(crew.map((person) => [person.id, person])), jobs: all, today }
}
