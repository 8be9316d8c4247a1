/*
 * Opens the drivers' page: it wires the reset link and the log-out button, then hands enter to the
 * sign-in card. enter swaps the card for the main part, starts the runs and reads the driver's
 * profile, which decides the name shown, the news followed and whether the account may stay.
 * Without a backend client, only a message on the card appears.
 */
import { applyBranding } from '../../business/branding'
import { supa } from '../../core/client'
import { logOut, watchSession } from '../../core/log-out'
import { followNews } from '../../core/news'
import { $, say } from '../../core/page'
import { openByCard, showCard, wireLogOut } from '../../shell/sign-in/card'
import { onLink } from '../../shell/sign-in/fields'
import { describe } from '../../shell/sign-in/form'
import { runs } from './runs'

const CARD = 'dv-'

/** The drivers' own page: the runs of whoever signs in, from the shelf to the customer's door. */
export async function openDriverApp(): Promise<void> {
  if (!supa) return showCard(CARD, "Couldn't connect. Refresh and try again.")
  void applyBranding()
  onLink('dv-forgot', sendReset)
  wireLogOut($('dv-logout')!)
  await openByCard(CARD, enter)
}

async function enter(): Promise<void> {
  const { user } = (await supa.auth.getSession()).data.session!
  $('dv-who')!.textContent = user.email ?? ''
  $('dv-login')!.hidden = true
  $('dv-main')!.hidden = false
  watchSession()
  // Started before the profile is read, so that the two waits overlap; the promise itself is
  // awaited at the very end.
  const listed = runs.open(user.id)
  const { data: profile } = await supa
    .from('profiles')
    .select('full_name, active, employer')
    .eq('id', user.id)
    .maybeSingle()
  // Only an explicit false signs out. A missing profile or a failed read leaves profile null, and
  // the driver stays in under the email address.
  if (profile?.active === false) {
    await logOut()
    return showCard(CARD, 'This account is suspended.')
  }
  if (profile?.full_name) $('dv-who')!.textContent = profile.full_name
  if (profile?.employer) followNews(profile.employer, { ofCrew: true })
  await listed
}

async function sendReset(): Promise<void> {
  const line = 'dv-auth-msg'
  const address = $<HTMLInputElement>('dv-email')!.value.trim()
  if (!address) return say(line, 'Enter your email above first, then tap Forgot password.', 'err')
  say(line, 'Sending reset link…')
  const redirectTo = `${window.location.origin}/app/reset.html?role=deliveries`
  const { error } = await supa.auth.resetPasswordForEmail(address, { redirectTo })
  // Whether the address has an account is nobody's business; that nothing was sent is.
  if (error?.name === 'AuthRetryableFetchError') say(line, describe(error), 'err')
  else say(line, 'If that email has an account, a reset link is on its way.', 'ok')
}
