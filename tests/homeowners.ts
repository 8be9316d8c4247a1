import type { TestBackend } from './backend'

/** What homeowners do, told as their own site tells it: with the service key. */
export async function homeowner(backend: TestBackend, event: string, details: object): Promise<any> {
  const { url, context } = backend
  const key = context.keys.service
  const headers = { apikey: key, authorization: `Bearer ${key}`, 'content-type': 'application/json' }
  const answer = await fetch(`${url}/rest/v1/rpc/homeowner_${event}`, {
    method: 'POST',
    headers,
    body: JSON.stringify(details),
  })
  const said = await answer.json().catch(() => null)
  if (!answer.ok) throw new Error(said.message)
  return said
}
