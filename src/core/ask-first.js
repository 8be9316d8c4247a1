// Lets a page's head ask for what the page opens with while its code is still on its way. When that asks the same, it gets this
// answer (first-read.ts); in any other case, as with a session that has run out, it asks by itself.
window.askFirst = (procedure, values) => {
  const { SUPABASE_URL: url, SUPABASE_ANON_KEY: key } = window.WRENFOLD_CONFIG
  const session = JSON.parse(localStorage.getItem(`sb-${new URL(url).hostname.split('.')[0]}-auth-token`))
  if (!(session?.expires_at * 1000 > Date.now())) return
  const business = new URLSearchParams(location.search).get('as')
  const headers = { apikey: key, authorization: `Bearer ${session.access_token}`, 'content-type': 'application/json' }
  if (business) headers['x-wf-as'] = business
  const address = `${url}/rest/v1/rpc/${procedure}`
  const body = JSON.stringify(values)
  const answer = fetch(address, { method: 'POST', headers, body })
  // Whoever takes it over hears of a failure.
  answer.catch(() => {})
  window.firstRead = { address, body, headers, answer }
}
