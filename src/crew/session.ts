import { supa } from '../core/client'
import { isOffline } from '../core/sync/replay'

/** How long the crew app waits for an answer before it goes on with what the phone knows. */
const PATIENCE = 10_000

/**
 * Whether the backend answers as this person. While a session that has run out can't be renewed, it would answer
 * as to a stranger: with nothing, which must not be taken for "no shifts".
 */
export async function isSignedIn(person: string): Promise<boolean> {
  if (isOffline()) return false
  const session = supa.auth.getSession().then(({ data }) => data.session)
  return (await within(session, null))?.user.id === person
}

/** The answer, or what stands in for it when it fails or takes too long. */
export function within<Answer>(answer: PromiseLike<Answer>, instead: Answer, patience = PATIENCE): Promise<Answer> {
  const tooLong = new Promise<Answer>((resolve) => setTimeout(resolve, patience, instead))
  return Promise.race([Promise.resolve(answer).catch(() => instead), tooLong])
}
