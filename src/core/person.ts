import { supa } from './client'
import { recallData } from './memory'

export interface SignedIn {
  id: string
  email?: string
}

/**
 * Who is signed in on this device, told without a network. The client itself answers "nobody" while it can't
 * renew a session that has run out, which is every session after an hour without signal.
 */
export function personOnDevice(): SignedIn | null {
  // biome-ignore lint/complexity/useLiteralKeys: the client keeps the name of its storage to itself
  return supa && (recallData(supa['storageKey'])?.user ?? null)
}

/** Who the page was opened for. Somebody else may sign in from another tab while it stays open. */
export const openedFor = personOnDevice()?.id

/** Where the crew app keeps what it knows of a person. Their sign-in page looks there too. */
export const crewFactsKey = (person: string) => `wf_crew_facts_${person}`
