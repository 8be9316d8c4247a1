/*
 * Draws a person's account panel into a given element and connects its buttons. The user is
 * fetched first, then the profile and alias together, then a referral link for workers, since that
 * depends on the role in the profile. Presses inside the panel reach their action through the name
 * in the button's data-do. The function is published for other code to call and is also tied to a
 * lazily shown view.
 */
import type { Client } from '../../core/client'
import { draw, html } from '../../core/html'
import { publish, WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { lazyView } from '../../core/views'
import { actionsOf } from './actions'
import { accountPanel } from './panel'
import { readProfile } from './profile'

declare module '../../core/namespace' {
  interface Namespace {
    mountAccountSettings?: typeof mountAccountSettings
  }
}

/** The person's own panel, the same in every console: photo, profile, sign-in e-mail and password. */
async function mountAccountSettings(client: Client, mount: HTMLElement | null): Promise<void> {
  if (!mount) return
  draw(mount, html`<p class="muted" role="status">Loading your account…</p>`)
  const { data, error } = await client.auth.getUser()
  if (!data.user) {
    // supabase-js uses this error name when the request itself failed, so a retry is offered only
    // then; without a user for another reason, the text asks for a sign-in.
    const offline = error?.name === 'AuthRetryableFetchError'
    const reason = offline
      ? 'Your account couldn’t be loaded. Check your connection, then try again.'
      : 'Please sign in to manage your account.'
    draw(
      mount,
      html`<p class="msg" role="status">${reason}</p>
        ${offline && html`<button type="button" class="btn quiet">Try again</button>`}`,
    )
    mount.querySelector('button')?.addEventListener('click', () => mountAccountSettings(client, mount))
    return
  }
  const { user } = data
  const [profile, alias] = await Promise.all([readProfile(client, user.id), readAlias(client)])
  const referralLink = profile?.role === 'worker' ? await readReferralLink(client) : ''
  draw(mount, accountPanel({ user, profile, alias, referralLink }))

  const actions = actionsOf(client, user, profile)
  const panel = mount.firstElementChild as HTMLElement
  // One listener on the root also serves buttons drawn inside it later, and closest() finds the
  // button when an icon within it was pressed.
  panel.addEventListener('click', (event) => {
    const button = (event.target as Element).closest<HTMLButtonElement>('button[data-do]')
    if (button) actions[button.dataset.do as keyof typeof actions]?.(button)
  })
  panel.addEventListener('change', (event) => {
    if ((event.target as Element).id === 'acc-file') actions.takePhoto()
  })
}

async function readAlias(client: Client): Promise<string> {
  const { data } = await client.rpc('my_alias')
  return typeof data === 'string' ? data : ''
}

async function readReferralLink(client: Client): Promise<string> {
  const { data } = await client.rpc('my_employer_referral')
  // The answer may be one row or a list. Null or an empty list becomes {}, which ends in an empty
  // link. A code "a b" gives ?ref=a%20b.
  const { ok, allowed, code } = (Array.isArray(data) ? data[0] : data) ?? {}
  return ok && allowed && code ? `${window.location.origin}/?ref=${encodeURIComponent(code)}` : ''
}

/** On a console the panel appears when its view is first shown, whichever way leads there. */
function autoWire(): void {
  lazyView('acc-mount', () => WF.supa && mountAccountSettings(WF.supa, $('acc-mount')))
}

publish({ mountAccountSettings })
if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', autoWire)
else autoWire()
