import type { Configuration } from './client'
import type { Database } from './tables'

type Procedures = Database['public']['Functions']

export interface Answer<Data> {
  data: Data | null
  error: { message: string } | null
  /** 0 when nobody answered. */
  status: number
}

/** The little that small pages ask of the backend; its whole client is eight times as much to load. */
export interface PlainClient {
  rpc<Name extends keyof Procedures>(
    name: Name,
    args: Procedures[Name]['Args'],
  ): Promise<Answer<Procedures[Name]['Returns']>>
  /** Runs a server-side function. */
  invoke<Data>(name: string, body: object): Promise<Answer<Data>>
}

/**
 * Without a person's token it asks as a stranger. Somebody of the office may be signed in on the same device: their session is
 * neither used nor touched.
 */
export function connect(configuration: Configuration, person?: string): PlainClient | null {
  const { SUPABASE_URL: url, SUPABASE_ANON_KEY: key } = configuration
  if (!url || !key) return null
  const headers = { apikey: key, authorization: `Bearer ${person ?? key}`, 'content-type': 'application/json' }
  const post = async (path: string, given: object): Promise<Answer<any>> => {
    try {
      const response = await fetch(`${url}${path}`, { method: 'POST', headers, body: JSON.stringify(given) })
      const { ok, status, statusText } = response
      const text = await response.text()
      const answer = text && response.headers.get('content-type')?.includes('json') ? JSON.parse(text) : null
      return ok
        ? { data: answer, error: null, status }
        : { data: null, error: { message: answer?.message ?? answer?.error ?? statusText }, status }
    } catch (error) {
      return { data: null, error: { message: (error as Error).message }, status: 0 }
    }
  }
  return {
    rpc: (name, args) => post(`/rest/v1/rpc/${name}`, args),
    invoke: (name, body) => post(`/functions/v1/${name}`, body),
  }
}
