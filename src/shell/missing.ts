import { applyBranding } from '../core/branding'
import { supa } from '../core/client'
import { $ } from '../core/page'
import { leaveFor } from './sign-in/go-home'

/** Stands where a page is asked for that Wrenfold doesn't have. */
export async function initMissing(): Promise<void> {
  applyBranding()
  // The sign-in page leads everybody to their console and would only lead back here.
  if (!/\/app\/(index\.html)?([?#]|$)/.test(document.referrer)) return
  const { data } = (await supa?.auth.getSession()) ?? {}
  if (!data?.session) return
  $('why')!.textContent =
    `You are signed in as ${data.session.user.email}, and the console for this account is still to come.`
  $('sign-out')!.hidden = false
  $('go-on')!.hidden = true
  $('sign-out')!.addEventListener('click', async () => {
    await supa.auth.signOut({ scope: 'local' }).catch(() => {})
    leaveFor('index')
  })
}
