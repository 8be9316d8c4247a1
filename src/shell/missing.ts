import { applyBranding } from '../business/branding'
import { supa } from '../core/client'
import { $ } from '../core/page'
import { leaveFor } from './sign-in/go-home'

/** Stands where a page is asked for that Wrenfold doesn't have. Its link leads everybody to where their account does. */
export async function initMissing(): Promise<void> {
  applyBranding()
  const { data } = (await supa?.auth.getSession()) ?? {}
  if (!data?.session) return
  const who = $('who')!
  who.querySelector('b')!.textContent = data.session.user.email ?? ''
  who.hidden = false
  const signOut = $('sign-out')!
  signOut.hidden = false
  signOut.addEventListener('click', async () => {
    await supa.auth.signOut({ scope: 'local' }).catch(() => {})
    leaveFor('/app/index')
  })
}
