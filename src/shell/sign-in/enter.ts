import { busy } from '../../core/busy'
import { notConfigured, supa } from '../../core/client'
import { html } from '../../core/html'
import { $, say, untilGone } from '../../core/page'
import { nativeGoogleSignIn } from '../phone-shell'
import { attachReferral } from '../referral/attach'
import { credentials } from './fields'
import { describe, sendReset, showForm, submit, tellOfBrokenLink } from './form'
import { gotoHome, leaveFor } from './go-home'
import { invitation } from './invitation'
import { agreeOnTheWay, settleInvitation } from './joining'
import { judgeSession } from './session-gate'
import { signUp } from './sign-up'

// What the front door asks the backend.

export { INVITATION_OVER, readInvitation } from './form'

export const askForReset = () => sendReset('/app/reset.html')

/** Signs in whoever the form names, or makes their account first. */
export function send(isNew: boolean): Promise<void> {
  return submit($<HTMLButtonElement>('submit-btn')!, async () => {
    if (isNew ? await signUp() : await signIn()) await enter()
  })
}

/** Whoever is still signed in goes straight on to their console. */
export async function welcomeBack(): Promise<void> {
  tellOfBrokenLink()
  const { data } = (await supa?.auth.getSession()) ?? {}
  if (!data?.session) return showForm()
  const verdict = await judgeSession(data.session).catch(() => 'allowed')
  if (verdict === 'allowed') return enter({ isHeld: true })
  await supa.auth.signOut({ scope: 'local' }).catch(() => {})
  showForm()
  say(
    'msg',
    verdict === 'gone'
      ? 'That account no longer exists — it was removed. Sign in with a different account, or create a new one.'
      : "We couldn't finish setting up your Google account just now — please try again in a moment, or sign up with your email.",
    'err',
  )
}

/** False when the person belongs elsewhere; what to do then has been said. */
async function signIn(): Promise<boolean> {
  const { data, error } = await supa.auth.signInWithPassword(credentials())
  if (error) throw error
  // Whoever was invited comes by this door, whatever their login opens by now.
  if (invitation) return true
  const { data: profile } = await supa.from('profiles').select('role').eq('id', data.user.id).maybeSingle()
  if (profile?.role !== 'worker') return true
  await supa.auth.signOut({ scope: 'local' }).catch(() => {})
  say(
    'msg',
    html`This portal is for <b data-meant="sentence">Clients</b> only. Crew members please sign in via the <a href="worker-login.html">Worker Portal →</a>`,
    'err',
  )
  return false
}

async function enter(session?: { isHeld: boolean }): Promise<void> {
  const next = await settleInvitation(session)
  if (!next) return
  await attachReferral()
  if (next === 'home') await gotoHome()
  else leaveFor(next)
  await untilGone()
}

export function withGoogle(): Promise<void> {
  return busy($('google-btn'), continueWithGoogle)
}

async function continueWithGoogle(): Promise<void> {
  if (!supa) return notConfigured()
  say('msg', 'Opening Google…')
  agreeOnTheWay()
  const page = invitation ? `/app/?${new URLSearchParams({ invite: invitation })}` : '/app/'
  try {
    // Google refuses its page inside the phone app, which has a way of its own.
    if (nativeGoogleSignIn) {
      // What it asks comes a little later than the button.
      await import('../../business')
      await nativeGoogleSignIn(page)
      return say('msg')
    }
    const { error } = await supa.auth.signInWithOAuth({
      provider: 'google',
      options: { redirectTo: window.location.origin + page },
    })
    if (error) throw error
    await untilGone()
    say('msg')
  } catch (error) {
    const text = describe(error, "Couldn't start Google sign-in.")
    const off = /not enabled|provider/i.test(text)
    say('msg', off ? "Google sign-in isn't switched on yet — use your email and password for now." : text, 'err')
  }
}
