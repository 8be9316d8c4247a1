import { busy } from '../../core/busy'
import { notConfigured, supa } from '../../core/client'
import { $, say } from '../../core/page'
import { dropNotice, leaveNotice } from '../notice'
import { credentials, entered } from './fields'
import { invitation } from './invitation'

// What the sign-in pages have in common: the way a submission runs, and what becomes of links from mails.

/** Runs a submission: the button rests meanwhile, and whatever goes wrong is said with everything typed still there. */
export async function submit(button: HTMLButtonElement, work: () => Promise<void>): Promise<void> {
  if (!supa) return notConfigured()
  await busy(button, async () => {
    say('msg', 'Please wait…')
    await work().catch((error) => say('msg', describe(error), 'err'))
    // Below a long form the answer may lie outside the window.
    $('msg')?.scrollIntoView({ block: 'nearest' })
  })
}

/** Signs in to the account that the form has just made. Answers nobody when that isn't possible yet, and says why. */
export async function signInFirst() {
  const { data, error } = await supa.auth.signInWithPassword(credentials())
  // Whoever came by an invitation's mail has confirmed their address: no other mail would come.
  const isLost = error?.name === 'AuthRetryableFetchError'
  if (isLost) say('msg', 'Account created, but the connection dropped. Choose “Sign in” below to go on.', 'err')
  else if (error) say('msg', 'Account created — check your email to confirm, then sign in.', 'ok')
  return data.user
}

/** The sign-in server's own words; a connection that failed has none. */
export function describe(error: unknown, otherwise = 'Something went wrong.'): string {
  const { name, message } = (error ?? {}) as { name?: string; message?: string }
  if (name === 'AuthRetryableFetchError' || error instanceof TypeError) {
    return `${otherwise} Check your connection, then try again: nothing you typed is lost.`
  }
  return message || otherwise
}

/** What is wrong with the link that led here; `advice` says what helps when it was used before or is too old. */
export function brokenLink(advice: string): string | null {
  const said = new URLSearchParams(window.location.hash.slice(1))
  const description = said.get('error_description')
  if (!description) return null
  window.history.replaceState(null, '', window.location.pathname + window.location.search)
  return said.get('error_code') === 'otp_expired' ? `${description}. ${advice}` : description
}

/** Whoever is signed in all the same only passes the sign-in page, so their console says it. */
export function tellOfBrokenLink(): void {
  const broken = brokenLink('Sign in, or create your account again to get a new one.')
  if (!broken) return
  say('msg', broken, 'err')
  leaveNotice('That link was used before or is too old. You are signed in already.')
}

/** Asks for a reset mail whose link comes back to `returnTo`, with the invitation that led here. */
export async function sendReset(returnTo: string): Promise<void> {
  if (!supa) return notConfigured()
  const email = entered('email')
  if (!email) {
    $('email')?.focus()
    return say('msg', 'Enter your email above first, then click this.', 'err')
  }
  const address = new URL(returnTo, window.location.origin)
  if (invitation) address.searchParams.set('invite', invitation)
  // Each press would send a mail of its own.
  await busy($('forgot'), async () => {
    say('msg', 'Please wait…')
    const { error } = await supa.auth.resetPasswordForEmail(email, { redirectTo: address.href })
    if (error) say('msg', describe(error), 'err')
    else say('msg', 'Check your email for a password-reset link.', 'ok')
  })
}

/** Nobody is signed in, or not any more: the page is needed after all. */
export function showForm(): void {
  dropNotice()
  delete document.documentElement.dataset.signedIn
}

/** What the form says to whoever comes by an invitation that stands no more. */
export const INVITATION_OVER =
  'This invitation was taken up or withdrawn. Sign in if you have an account, or ask whoever sent it to invite you again.'

/**
 * Fills in the address that was invited and answers the business, and whether it is a bookkeeping firm. Nothing when the invitation
 * was taken up or withdrawn: whoever comes by its link again has an account.
 */
export async function readInvitation(): Promise<{ business: string; isFirm: boolean } | null> {
  const { data, error } = await supa.rpc('invitation_to', { p_id: invitation! })
  const { email, business, kind } = (data ?? {}) as { email?: string; business?: string; kind?: string }
  const field = $<HTMLInputElement>('email')!
  if (email && !field.value) field.value = email
  return email || error ? { business: business || 'your employer', isFirm: kind === 'firm' } : null
}
