import { supa } from './client'

export interface FunctionAnswer {
  ok?: boolean
  error?: string
  [field: string]: any
}

/**
 * Calls a server-side function. `failure` says why the call itself failed, in the function's own words
 * where it gave any; what the function answered is in `answer`.
 */
export async function callFunction(
  name: string,
  body: Record<string, unknown>,
): Promise<{ answer: FunctionAnswer | null; failure: string | null }> {
  const { data, error } = await supa.functions.invoke<FunctionAnswer>(name, { body })
  if (!error) return { answer: data, failure: null }
  if (error.name === 'FunctionsFetchError') {
    return { answer: null, failure: 'The connection dropped. Try again when there is signal.' }
  }
  const said = error.context instanceof Response ? await error.context.json().catch(() => null) : null
  return { answer: null, failure: said?.error || said?.message || error.message || String(error) }
}
