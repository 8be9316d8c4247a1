// Asks for what the console opens with while its code is still on its way. When that asks the same, it gets this answer
// (core/first-read.ts); in any other case, as with a session that has run out, it asks by itself.
try {
  const { SUPABASE_URL: url, SUPABASE_ANON_KEY: key } = window.WRENFOLD_CONFIG
  const session = JSON.parse(localStorage.getItem(`sb-${new URL(url).hostname.split('.')[0]}-auth-token`))
  const business = new URLSearchParams(location.search).get('as')
  const now = new Date()
  const today = [now.getFullYear(), now.getMonth() + 1, now.getDate()].map((part) => String(part).padStart(2, '0'))
  const headers = { apikey: key, authorization: `Bearer ${session.access_token}`, 'content-type': 'application/json' }
  if (business) headers['x-wf-as'] = business
  const address = `${url}/rest/v1/rpc/console_start`
  const body = JSON.stringify({ p_today: today.join('-') })
  if (session.expires_at * 1000 > Date.now()) {
    const answer = fetch(address, { method: 'POST', headers, body })
    // Whoever takes it over hears of a failure.
    answer.catch(() => {})
    window.firstRead = { address, body, headers, answer }
  }
} catch {
  // Nobody is signed in.
}
