import { appSettings } from '../business/platform-settings'
import { supa } from '../core/client'
import { forget, keep, recallData } from '../core/memory'
import { lacksColumn } from '../core/missing-column'
import { crewFactsKey, type SignedIn } from '../core/person'
import type { Facts, Job, Profile } from './context'
import { isSignedIn, within } from './session'

const PROFILE =
  'full_name, role, employer, active, trade, level, pay_rate, is_lead, supervisor, is_apprentice, is_journeyman, is_master, ' +
  'cert_no, cert_expiry, pay_type, salary_amount, salary_basis, pay_cadence, hire_date'
const JOB =
  'id, name, customer_name, address, lat, lng, geofence_radius_m, assigned_to, lead_worker, phase, scheduled_date, ' +
  'scheduled_start_time, scheduled_end_time, schedule_ack_at, schedule_ack_by, required_specialties, en_route_at, ' +
  'en_route_eta_min, arrived_at, work_done_at, client_confirmed_at, report, report_at, photo_before, photo_after, visit_no'
const SETTINGS =
  'client_id, geofence_radius_m, auto_lunch, auto_lunch_threshold_min, auto_lunch_deduct_min, ot_enabled, ot_daily_reg, ' +
  'ot_daily_double, time_zone, industry_pack, brand_name, brand_logo_url, brand_color'

interface Answer {
  data: any
  error: { message: string } | null
}

const NOTHING: Facts = { profile: {}, tickets: [], jobs: [], crewOf: [], settings: null, platform: {} }

/** What this phone learned when it last had signal. */
export function keptFacts(person: string): Facts | null {
  return recallData(crewFactsKey(person))
}

export function forgetFacts(person: string): void {
  forget(crewFactsKey(person))
}

/** Reads everything anew. What can't be read stays as the phone knows it, or empty. */
export async function readFacts({ id }: SignedIn, kept: Facts | null): Promise<Facts> {
  if (!(await isSignedIn(id))) return kept ?? NOTHING
  const [profile, tickets, crewOf, settings, platform] = await Promise.all([
    columns(PROFILE, (list) => supa.from('profiles').select(list).eq('id', id).maybeSingle().retry(false)),
    readTickets(id),
    supa.from('job_crew').select('job_id').eq('worker', id).retry(false),
    supa.rpc('my_employer_settings').retry(false),
    within(appSettings(), {}, 3000),
  ])
  const person: Profile = profile.error ? (kept?.profile ?? {}) : (profile.data ?? {})
  const [jobs, direct] = await Promise.all([
    readJobs(person.employer),
    settings.data?.client_id ? settings : readSettings(person.employer),
  ])
  const facts: Facts = {
    profile: person,
    tickets: tickets.error ? (kept?.tickets ?? []) : tickets.data,
    jobs: jobs.error ? (kept?.jobs ?? []) : (jobs.data ?? []),
    crewOf: crewOf.error ? (kept?.crewOf ?? []) : crewOf.data.map(({ job_id }) => job_id),
    settings: direct.data ?? (direct.error || settings.error ? (kept?.settings ?? null) : null),
    platform: Object.keys(platform).length ? platform : (kept?.platform ?? {}),
  }
  keep(crewFactsKey(id), JSON.stringify({ ...facts, jobs: facts.jobs.map(withoutPictures) }))
  return facts
}

/** What the office holds of somebody's tickets. */
export function readTickets(person: string) {
  const tickets = supa.from('specialist_endorsements').select('type, is_verified, expiry_date')
  return tickets.eq('profile_id', person).retry(false)
}

async function readJobs(employer?: string | null): Promise<Answer> {
  if (!employer) return { data: [], error: null }
  return columns(JOB, (list) =>
    supa.from('jobs').select(list).eq('employer', employer).eq('active', true).order('created_at').retry(false),
  )
}

/** Crew members have no right to the row itself, but others who clock in may. */
async function readSettings(employer?: string | null): Promise<Answer> {
  if (!employer) return { data: null, error: null }
  return supa.from('client_settings').select(SETTINGS).eq('client_id', employer).maybeSingle().retry(false)
}

/** A database that lacks a newer column gives what it has. */
async function columns(list: string, read: (list: string) => PromiseLike<Answer>): Promise<Answer> {
  const answer = await read(list)
  return lacksColumn(answer.error) ? read('*') : answer
}

/** Pictures and reports would take the room that the rest needs. */
function withoutPictures({ photo_before: _before, photo_after: _after, report: _report, ...job }: Job): Job {
  return job
}
