/*
 * Renders a page with up to eight confirmed accounts that aren't banned, and a form for any other
 * address. Either choice is a GET to the callback with the same state and an email, which is how
 * comeBack in google.ts gets the account when no Google keys are set. Nothing is written here.
 */
import { html } from '../../src/core/html'
import type { Context } from '../context'
import { brand, localPage } from '../providers/page'
import type { User } from './users'

/** Stands in for Google until its keys are set. It asks for no password, so it answers only whoever runs the server. */
export async function chooseOwnAccount({ database }: Context, state: string): Promise<Response> {
  // Postgres puts nulls first in a descending order, so without "nulls last" people who never
  // signed in would head the list.
  const { rows } = await database.query<User>(
    `select * from auth.users where email_confirmed_at is not null and banned_until is null
     order by last_sign_in_at desc nulls last, email limit 8`,
  )
  // The relative address resolves beside the authorize address, to /auth/v1/callback.
  // URLSearchParams escapes the state and the email.
  const choose = ({ email, raw_user_meta_data: { full_name } }: User) => html`<li>
    <a class="btn quiet full" href="callback?${new URLSearchParams({ state, email })}"><span>${full_name ?? email}<br><small class="muted">${email}</small></span></a>
  </li>`
  return localPage(
    'Choose a Google account',
    html`<main class="door">${brand}
    <section class="fold">
      <h1>Choose an account</h1>
      <p>This page stands in for Google on your own server. No password is asked.</p>
      <ul class="accounts">${rows.map(choose)}</ul>
      <form action="callback">
        <div class="or">or another one</div>
        <input type="hidden" name="state" value="${state}">
        <div class="field"><label for="email">Email</label><input id="email" name="email" type="email" autocomplete="off" required></div>
        <div class="field"><label for="name">Name</label><input id="name" name="name" autocomplete="off"></div>
        <button class="btn full">Continue</button>
      </form>
    </section>
    </main>`,
    {
      styles:
        '.accounts { display: grid; gap: var(--s-2); margin-block-end: var(--s-4); } .accounts .btn { justify-content: start; text-align: start; } .accounts small { font-weight: 400; }',
    },
  )
}
