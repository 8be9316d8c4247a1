import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { logOut } from '../../core/log-out'
import { $, say, untilGone } from '../../core/page'
import { entered } from '../../shell/sign-in/fields'
import { describe } from '../../shell/sign-in/form'
import '../later'

// What the card in front of the partner pages asks the backend.

/** A connection that dropped says nothing about it. */
export async function isSignedIn(): Promise<boolean> {
  const { data, error } = await supa.auth.getSession()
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

/** Comes back to the page that it was started on. */
export async function withGoogle(): Promise<void> {
  await busy($('google-btn'), async () => {
    const redirectTo = window.location.origin + window.location.pathname
    const { error } = await supa.auth.signInWithOAuth({ provider: 'google', options: { redirectTo } })
    if (error) say('msg', describe(error), 'err')
    else await untilGone()
  })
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
