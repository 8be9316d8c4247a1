/*
 * Takes somebody who recommends businesses from a form to a code, and from that code to a page of
 * links that carry it. `askForCode` posts `name`, `email` and `told`, the very keys that
 * `takeCode` reads, and the code that this returns is what `aboutCode` gets later. Nothing is kept
 * in memory between these steps: the code alone ties them together.
 */
import { html, type Markup } from '../../src/core/html'
import type { Context } from '../context'

/** A homeowner takes a code, says which business they told and where to pay them: the same that the homeowners' site would tell. */
export async function takeCode({ database }: Context, form: URLSearchParams): Promise<string> {
  const { rows } = await database.query<{ code: string }>('select homeowner_takes_code($1, $2) as code', [
    form.get('name'),
    form.get('email'),
  ])
  // The code has to exist first, since both calls below take it as their key.
  const { code } = rows[0]!
  const told = form.get('told')
  // A field left blank arrives as an empty string, so no business is named then and the code is
  // still taken.
  if (told) await database.query('select homeowner_names_business($1, $2, null)', [code, told])
  await database.query(`select homeowner_wants_payouts($1, 'e-transfer', $2)`, [code, form.get('email')])
  return code
}

export const askForCode = html`<p><a href="/homeowner/">All jobs</a></p><h1>Recommend a business</h1>
  <p>Take a code. Businesses sign up with it, and people whom you tell of a business send it jobs.</p>
  <form method="post">
    <div class="field"><label for="name">Your name</label><input id="name" name="name" value="Petra Voss" required></div>
    <div class="field"><label for="email">Your email</label><input id="email" name="email" type="email" value="petra.voss@example.com" required></div>
    <div class="field"><label for="told">Which business did you tell?</label><input id="told" name="told"></div>
    <button class="btn full">Take a code</button>
  </form>`

/** Where the code leads, and what it has earned. */
export async function aboutCode({ database }: Context, code: string): Promise<Markup> {
  // The list doesn't depend on the code: up to 50 businesses with an intake token and an
  // acceptance that isn't withdrawn.
  const { rows: businesses } = await database.query<{ name: string; token: string }>(
    `select wf.company(client_id) ->> 'business_name' as name, intake_token as token from client_settings
     where intake_token is not null and client_id in (select client_id from homeowner_connection_acceptances where withdrawn_at is null) limit 50`,
  )
  // A sum without grouping gives one row even when nothing matches, here 0, so `earned[0]!` holds
  // for an unknown code too. The cast makes it a number, which `toFixed` needs.
  const { rows: earned } = await database.query<{ amount: number }>(
    `select coalesce(sum(amount), 0)::float as amount from homeowner_rewards r join homeowner_referrers h on h.id = referrer_id where code = $1`,
    [code],
  )
  return html`<p><a href="/homeowner/">All jobs</a></p><h1>Your code is ${code}</h1>
    <p>So far it has earned you $${earned[0]!.amount.toFixed(2)}.</p>
    <h2>Send a job</h2>
    <ul>${businesses.map(({ name, token }) => html`<li><a href="/app/quote.html?t=${token}&amp;hm=${code}">${name}</a></li>`)}</ul>
    <h2>Tell a business</h2>
    <p><a href="/app/?ref=${code}">It signs up here</a></p>`
}
