import { appSettings } from '../business/platform-settings'
import { withSteps } from '../business/visits/steps'
import { supa } from '../core/client'
import { forget, keep, recallData } from '../core/memory'
import { crewFactsKey, type SignedIn } from '../core/person'
import { ownWaiting } from '../core/sync/reads'
import type { Facts, Job } from './context'
import { isSignedIn, within } from './session'

const NOTHING: Facts = { profile: {}, tickets: [], jobs: [], crewOf: [], settings: null, platform: {} }

/** What this phone learned when it last had signal. */
export function keptFacts(person: string): Facts | null {
  return recallData(crewFactsKey(person))
}

export function forgetFacts(person: string): void {
  forget(crewFactsKey(person))
}

/** Notes how one job stands now, until everything is read again. */
export function keepJob(person: string, changed: Job): void {
  const kept = keptFacts(person)
  if (!kept) return
  const jobs = kept.jobs.map((job) => (job.id === changed.id ? withoutPictures(changed) : job))
  keep(crewFactsKey(person), JSON.stringify({ ...kept, jobs }))
}

/** Reads everything anew. What can't be read stays as the phone knows it, or empty. */
export async function readFacts({ id }: SignedIn, kept: Facts | null): Promise<Facts> {
  const known = kept ?? NOTHING
  if (!(await isSignedIn(id))) return known
  // Read before the backend is asked: what is sent meanwhile is then in one of both.
  const waiting = await ownWaiting()
  const [{ data }, platform] = await Promise.all([supa.rpc('crew_start').retry(false), within(appSettings(), {}, 3000)])
  const facts: Facts = {
    profile: data?.profile ?? known.profile,
    tickets: data?.tickets ?? known.tickets,
    jobs: data ? withSteps<Job>(data.jobs, waiting) : known.jobs,
    crewOf: data?.on_jobs ?? known.crewOf,
    settings: data?.settings ?? known.settings,
    platform: Object.keys(platform).length ? platform : known.platform,
  }
  keep(crewFactsKey(id), JSON.stringify({ ...facts, jobs: facts.jobs.map(withoutPictures) }))
  return facts
}

/** What the office holds of somebody's tickets. */
export function readTickets(person: string) {
  const tickets = supa.from('specialist_endorsements').select('type, is_verified, expiry_date')
  return tickets.eq('profile_id', person).retry(false)
}

/** Photos that lie inside their record would take the room that the rest needs. */
function withoutPictures(job: Job): Job {
  const isLight = ([, value]: [string, unknown]) => !(typeof value === 'string' && value.startsWith('data:'))
  return Object.fromEntries(Object.entries(job).filter(isLight)) as Job
}
