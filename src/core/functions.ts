import { supa } from './client'
import { isConnectionLost } from './failure'

export interface FunctionAnswer {
  ok?: boolean
  error?: string
  [field: string]: any
}

/** Calls whose answer got lost. They may have been carried out: the next one like it says that it comes again. */
const unanswered = new Set<string>()

/**
 * Calls a server-side function. `failure` says why the call itself failed, in the function's own words
 * where it gave any; what the function answered is in `answer`.
 */
export async function callFunction(
  name: string,
  body: Record<string, unknown>,
): Promise<{ answer: FunctionAnswer | null; failure: string | null }> {
  const asked = JSON.stringify([name, body])
  const again = unanswered.has(asked)
  const { data, error } = await supa.functions.invoke<FunctionAnswer>(name, { body: again ? { ...body, again } : body })
  const said = error?.context instanceof Response ? await error.context.text().catch(() => '') : ''
  const lost = error && (error.name === 'FunctionsFetchError' || isConnectionLost(said))
  if (lost) unanswered.add(asked)
  else unanswered.delete(asked)
  if (!error) return { answer: data, failure: null }
  if (lost) return { answer: null, failure: 'The connection dropped. Try again when there is signal.' }
  const { error: reason, message } = readWords(said)
  return { answer: null, failure: reason || message || error.message || String(error) }
}

function readWords(text: string): { error?: string; message?: string } {
  try {
    return JSON.parse(text) ?? {}
  } catch {
    return {}
  }
}
