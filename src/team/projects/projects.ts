import { dayOf } from '../../business/calendar'
import { type Person as Crew, readPeople, whoWorks } from '../../business/people/people'
import { readSettingsOf } from '../../business/read-settings'
import { supa } from '../../core/client'
import { type Declared, view } from '../../core/view'
import { placeOf } from '../manager'
import { type Tickets, ticketsOf } from './crew'
import { type Health, jobHealth } from './health'
import type { Answer, Person, Project } from './project'
import { type Signals, signalsOf } from './signals'

/** The projects of a business, and all that says how they stand. */
export interface Projects {
  business: string
  /** The oldest first. */
  jobs: Project[]
  byId: Map<string, Project>
  /** Crew and office people, those who left included. */
  people: Map<string, Person>
  /** Those who can be given something to do, by name. */
  activeWk: Crew[]
  tickets: Tickets
  signals: Signals
  health: Map<string, Health>
}

interface Part {
  draw?(all: Projects): void
  wire?(): unknown
  /** Takes away what stood there while nothing could be read. */
  blank?(): void
}

/** What is drawn from each load, and what its buttons do: every part of the view adds its own. */
export const parts: Part[] = []
export const actions: NonNullable<Declared<Projects>['respond']> = {}

export const projects = view<Projects>({
  id: () => placeOf('jobsList'),
  unread: 'Your projects could not be loaded.',
  read: readProjects,
  draw(all) {
    for (const part of parts) part.draw?.(all)
  },
  blank() {
    for (const part of parts) part.blank?.()
  },
  wire() {
    for (const part of parts) part.wire?.()
  },
  respond: actions,
})

async function readProjects(business: string): Promise<Projects> {
  const [{ data, error }, everybody, rules] = await Promise.all([
    supa.rpc('list_projects', { p_employer: business }),
    readPeople(business),
    readSettingsOf(business),
  ])
  if (error) throw new Error(error.message)
  const read: Answer = data
  const now = new Date()
  const signals = signalsOf(read, rules, now)
  return {
    business,
    jobs: read.jobs,
    byId: new Map(read.jobs.map((job) => [job.id, job])),
    people: new Map(read.people.map((person) => [person.id, person])),
    activeWk: whoWorks(everybody),
    tickets: ticketsOf(read.tickets, dayOf(now, rules)),
    signals,
    health: new Map(read.jobs.map((job) => [job.id, jobHealth(job, signals, now)])),
  }
}

/** The lead, if there is one, and everybody on the crew. Somebody may be both. */
export function crewOf({ id, lead_worker }: Project, { signals }: Projects): string[] {
  const crew = (signals.crewByJob.get(id) ?? []).map(({ worker }) => worker)
  return lead_worker ? [lead_worker, ...crew] : crew
}
