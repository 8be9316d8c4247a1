import { keptPapers } from '../business/crew-views'
import { withSteps } from '../business/visits/steps'
import { supa } from '../core/client'
import { forget, keep, recallData } from '../core/memory'
import { crewFactsKey, type SignedIn } from '../core/person'
import { keepRead, ownWaiting } from '../core/sync/reads'
import type { Facts, Job } from './context'
import { isSignedIn } from './session'
import type { Shift } from './shift'

const NOTHING: Facts = {
  profile: {},
  selves: [],
  tickets: [],
  jobs: [],
  crewOf: [],
  settings: null,
  platform: {},
  brand: null,
}

/** What this phone learned when it last had signal. The release that kept it may have known less than this one. */
export function keptFacts(person: string): Facts | null {
  const kept = recallData(crewFactsKey(person))
  return kept && { ...NOTHING, ...kept }
}

export function forgetFacts(person: string): void {
  forget(crewFactsKey(person))
  keepRead(keptPapers(person), null)
}

/** Notes how one job stands now, until everything is read again. */
export function keepJob(person: string, changed: Job): void {
  const kept = keptFacts(person)
  if (!kept) return
  keepFacts(person, { ...kept, jobs: kept.jobs.map((job) => (job.id === changed.id ? changed : job)) })
}

/** Where there is no room for both, the jobs come before the papers that are kept with them. */
function keepFacts(person: string, facts: Facts): void {
  const text = JSON.stringify({ ...facts, jobs: facts.jobs.map(withoutPictures) })
  if (keep(crewFactsKey(person), text)) return
  keepRead(keptPapers(person), null)
  keep(crewFactsKey(person), text)
}

/** What the backend says of a person in one answer. With a day it also says their hours since. */
interface Start extends Omit<Facts, 'crewOf'> {
  on_jobs: string[]
  time: string
  hours: Shift[] | null
}

/** Null when there is no answer. */
export async function askStart({ id }: SignedIn, since?: Date) {
  if (!(await isSignedIn(id))) return null
  // The phone is asked first: what is sent meanwhile is then in one of both.
  const [waiting, { data }] = await Promise.all([
    ownWaiting(),
    supa.rpc('crew_start', { p_since: since?.toISOString().slice(0, 10) }).retry(false),
  ])
  return data && { ...(data as Partial<Start>), waiting }
}

/** What isn't in the answer stays as the phone knows it, or empty. */
export async function readFacts({ id }: SignedIn, kept: Facts | null, asked: ReturnType<typeof askStart>) {
  const known = kept ?? NOTHING
  const data = await asked
  if (!data) return known
  const facts: Facts = {
    profile: data.profile ?? known.profile,
    selves: data.selves ?? known.selves,
    tickets: data.tickets ?? known.tickets,
    jobs: data.jobs ? withSteps<Job>(data.jobs, data.waiting) : known.jobs,
    crewOf: data.on_jobs ?? known.crewOf,
    settings: data.settings ?? known.settings,
    platform: data.platform ?? known.platform,
    brand: data.brand ?? null,
  }
  keepFacts(id, facts)
  return facts
}

/** What the office holds of somebody's tickets. */
export function readTickets(selves: string[]) {
  const tickets = supa.from('specialist_endorsements').select('type, is_verified, expiry_date')
  return tickets.in('profile_id', selves).retry(false)
}

/** Photos that lie inside their record would take the room that the rest needs. */
function withoutPictures(job: Job): Job {
  const isLight = ([, value]: [string, unknown]) => !(typeof value === 'string' && value.startsWith('data:'))
  return Object.fromEntries(Object.entries(job).filter(isLight)) as Job
}
