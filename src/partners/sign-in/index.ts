import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { logOut } from '../../core/log-out'
import { tab } from '../../core/memory'
import { $, say, untilGone } from '../../core/page'
import { entered } from '../../shell/sign-in/fields'
import { describe } from '../../shell/sign-in/form'
import '../later'

// What the card in front of the partner pages asks the backend.

/** A connection that dropped says nothing about it. */
export async function isSignedIn(): Promise<boolean> {
  const { data, error } = await supa.auth.getSession()
  if (data.session) goOnToView()
  return data.session !== null || error?.name === 'AuthRetryableFetchError'
}

export async function signIn(enter: () => Promise<void>): Promise<void> {
  const password = $<HTMLInputElement>('password')!
  const button = $('login-form')!.querySelector<HTMLElement>('.btn')
  await busy(
    button,
    async () => {
      const { error } = await supa.auth.signInWithPassword({ email: entered('email'), password: password.value })
      if (error) return say('msg', describe(error), 'err')
      say('msg')
      await enter()
    },
    'Signing in…',
  )
}

export async function leave(): Promise<void> {
  if (await logOut()) window.location.reload()
}

const ASKED = 'wf_asked_view'

/** Comes back to the page that it was started on, with the answer where the address named a view. */
export async function withGoogle(): Promise<void> {
  await busy($('google-btn'), async () => {
    tab.keep(ASKED, window.location.hash)
    const redirectTo = window.location.origin + window.location.pathname
    const { error } = await supa.auth.signInWithOAuth({ provider: 'google', options: { redirectTo } })
    if (error) say('msg', describe(error), 'err')
    else await untilGone()
  })
}

/** For whoever is signed in: names the view again that they came for. */
export function goOnToView(): void {
  const asked = tab.recall(ASKED)
  tab.forget(ASKED)
  if (asked && !window.location.hash) window.history.replaceState(null, '', asked)
}

/** Where the mailed link leads, and what the card says meanwhile: each console has words of its own. */
interface Reset {
  page: string
  asks: string
  sent: (email: string) => string
}

const FOR_PARTNERS: Reset = {
  // The page behind it leads back to whoever's sign-in this is.
  page: '/app/reset.html?role=affiliate',
  asks: 'Enter your email above first, then tap this.',
  sent: (email) => `✓ Password-reset link sent to ${email} — set a new password from that email.`,
}

/** Mails a link to a new password. */
export async function askForReset({ page, asks, sent } = FOR_PARTNERS): Promise<void> {
  const email = entered('email')
  if (!email) return say('msg', asks, 'err')
  await busy($('forgot'), async () => {
    say('msg', 'Sending reset link…')
    const redirectTo = window.location.origin + page
    const { error } = await supa.auth.resetPasswordForEmail(email, { redirectTo })
    if (error) say('msg', describe(error), 'err')
    else say('msg', sent(email), 'ok')
  })
}
