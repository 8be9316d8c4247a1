import { crewView } from '../../business/crew-views'
import { visitKey } from '../../business/visits/planned'
import { keep, recallData } from '../../core/memory'
import { mergeQueuedAcks } from '../../core/sync/reads'
import { isOffline } from '../../core/sync/replay'
import { crew } from './crew'
import { type Plan, type Visit, withLater } from './route'

export const VISITS = 'crew_service_visits'

/** What is known of the person's round: as the backend said it last, with what this phone wrote since. */
export interface Round {
  plans: Plan[]
  visits: Visit[]
  /** Visits with something that is still on this phone. */
  waiting: Set<string>
}

let known: Round | null = null
let readings = 0

const keptAt = () => `wf_visits_${crew().user.id}`
export const keyOf = ({ schedule_id, visit_date }: Visit) => visitKey(schedule_id, visit_date)

/** At once as far as this phone knows it. Fails when it knows nothing and there is no answer. */
export async function knownRound(): Promise<Round> {
  known ??= (await keptRound()) ?? (await readRound())
  return known
}

/** Whether this phone can show anything before the backend has answered. */
export function hasRound(): boolean {
  return known !== null || Boolean(recallData(keptAt()))
}

/** Reads it anew. Without an answer it stays as it is known. */
export async function refreshRound(): Promise<void> {
  const reading = ++readings
  const read = isOffline() ? await keptRound() : await readRound().catch(keptRound)
  // What somebody did meanwhile has begun a newer reading.
  if (reading === readings && read) known = read
}

/** What this phone has just written is known, whether or not it can be read back. */
export function noteVisit(visit: Visit, waits: boolean): void {
  if (!known) return
  readings++
  known.visits = withLater(known.visits, [visit])
  if (waits) known.waiting.add(keyOf(visit))
  keepRound(known)
}

export function dropVisit(visit: Visit): void {
  if (!known) return
  readings++
  known.visits = known.visits.filter((one) => keyOf(one) !== keyOf(visit))
  keepRound(known)
}

export function waitingVisits(): Promise<Visit[]> {
  return mergeQueuedAcks<Visit>([], VISITS)
}

async function keptRound(): Promise<Round | null> {
  const kept: Round | null = recallData(keptAt())
  return kept && merged(kept, await waitingVisits())
}

async function readRound(): Promise<Round> {
  // Read before the backend is asked: what is sent meanwhile is then in one of both.
  const waiting = await waitingVisits()
  const read = await crewView<Pick<Round, 'plans' | 'visits'>>('round')
  keepRound(read)
  return merged(read, waiting)
}

function merged({ plans, visits }: Pick<Round, 'plans' | 'visits'>, waiting: Visit[]): Round {
  return { plans, visits: withLater(visits, waiting), waiting: new Set(waiting.map(keyOf)) }
}

/** Photos that couldn't be stored yet would take the room that the rest needs. */
function keepRound({ plans, visits }: Pick<Round, 'plans' | 'visits'>): void {
  const isLight = ([, value]: [string, unknown]) => !String(value).startsWith('data:')
  const light = visits.map((visit) => Object.fromEntries(Object.entries(visit).filter(isLight)))
  keep(keptAt(), JSON.stringify({ plans, visits: light }))
}
