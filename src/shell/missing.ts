import { applyBranding } from '../business/branding'
import { supa } from '../core/client'
import { $ } from '../core/page'
import { leaveFor } from './sign-in/go-home'

/** Stands where a page is asked for that Wrenfold doesn't have, the consoles of some roles among them. */
export async function initMissing(): Promise<void> {
  applyBranding()
  const { data } = (await supa?.auth.getSession()) ?? {}
  if (!data?.session) return
  const who = $('who')!
  who.querySelector('b')!.textContent = data.session.user.email ?? ''
  who.hidden = false
  // The sign-in page would lead back here. The business console takes partners, too, but not the platform's admins.
  const goOn = $<HTMLAnchorElement>('go-on')!
  goOn.href = '/app/dashboard.html'
  goOn.hidden = /\/(admin|boss)\.html$/.test(window.location.pathname)
  const signOut = $('sign-out')!
  signOut.hidden = false
  signOut.classList.toggle('quiet', !goOn.hidden)
  signOut.addEventListener('click', async () => {
    await supa.auth.signOut({ scope: 'local' }).catch(() => {})
    leaveFor('/app/index')
  })
}
