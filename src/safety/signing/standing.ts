import { WF } from '../../core/namespace'
import type { Ack, Crews } from './papers'

/** How far somebody has got with a paper. What they did without signal is an entry of its own. */
export function standingOf(acks: Ack[], worker: string): 'signed' | 'read' | 'new' {
  const own = acks.filter((ack) => ack.worker === worker)
  if (own.some(({ signed_at }) => signed_at)) return 'signed'
  return own.some(({ read_at }) => read_at) ? 'read' : 'new'
}

/**
 * Whose signatures a lead collects: the own, and those of the job's crew who use the app. Without the others, who can never sign
 * there, nothing could be submitted. Null when the crew can't be read.
 */
export function signersOf(job: string | null, crews: Crews, lead: string): string[] | null {
  if (!crews.known) return null
  return [
    ...new Set([
      ...crews.places.flatMap(({ job_id, worker, signs }) => (job_id === job && signs !== false ? worker : [])),
      lead,
    ]),
  ]
}

export function unsignedOf(signers: string[], acks: Ack[]): string[] {
  return signers.filter((worker) => standingOf(acks, worker) !== 'signed')
}

/** On paper, "You" would be whoever reads it. */
export function namesOnPaper({ people }: Crews): Map<string, string> {
  const { user, profile } = WF.worker!
  const named = [...people, { ...profile, id: user.id }].flatMap(({ id, full_name, business }) => {
    const name = full_name || business
    return name ? [[id, name] as const] : []
  })
  return new Map(named)
}

export function nameIn({ people }: Crews, worker: string, me: string): string {
  const person = people.find(({ id }) => id === worker)
  return person?.full_name || person?.business || (worker === me ? 'You' : 'Worker')
}
