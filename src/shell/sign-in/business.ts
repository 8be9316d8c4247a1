import type {} from '../../core/addresses/streets'
import { busy } from '../../core/busy'
import { notConfigured, supa } from '../../core/client'
import { draw, html } from '../../core/html'
import { tab } from '../../core/memory'
import { portal, WF } from '../../core/namespace'
import { $, say, untilGone } from '../../core/page'
import { countryOptions } from '../locale/countries'
import { attachReferral } from '../referral/attach'
import { storedCode } from '../referral/store'
import {
  credentials,
  describe,
  entered,
  on,
  onLink,
  sendReset,
  show,
  showForm,
  submit,
  tellOfBrokenLink,
  write,
} from './form'
import { gotoHome } from './go-home'
import { invitation, takeUpInvitation } from './invitation'
import { judgeSession } from './session-gate'
import { signUp } from './sign-up'

declare module '../../core/namespace' {
  interface Portal {
    initAuth?: typeof initAuth
  }
}

let signingUp = false

/** The front door of the business app: sign in, sign up, continue with Google, ask for a new password. */
export function initAuth(): void {
  const code = storedCode()
  if (code) $<HTMLInputElement>('ref_code')!.value = code
  showReferral(code !== '')
  offerCountries()
  takeCarriedEmail()
  wire()
  welcomeBack()
}

portal.initAuth = initAuth

function wire(): void {
  onLink('toggle', () => {
    switchTo(!signingUp)
    $(signingUp ? 'business' : 'email')?.focus()
  })
  onLink('forgot', () => sendReset('/app/reset.html'))
  onLink('ref-toggle', () => {
    showReferral(true)
    $('ref_code')?.focus()
  })
  on('country', 'change', showPlace)
  on('auth-form', 'submit', (event) => {
    event.preventDefault()
    submit($<HTMLButtonElement>('submit-btn')!, async () => {
      if (signingUp ? await signUp() : await signIn()) await enter()
    })
  })
  const { GOOGLE_SIGN_IN, GOOGLE_CLIENT_ID } = window.WRENFOLD_CONFIG ?? {}
  const offered = GOOGLE_SIGN_IN || (WF.native?.is && GOOGLE_CLIENT_ID)
  for (const part of document.querySelectorAll<HTMLElement>('[data-google]')) part.hidden = !offered
  on('google-btn', 'click', () => busy($('google-btn'), continueWithGoogle))
}

/** Whoever is still signed in goes straight on to their console. */
async function welcomeBack(): Promise<void> {
  tellOfBrokenLink()
  const { data } = (await supa?.auth.getSession()) ?? {}
  if (!data?.session) return showForm()
  await takeUpInvitation()
  const verdict = await judgeSession(data.session.user).catch(() => 'allowed')
  if (verdict === 'allowed') return enter()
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
  await takeUpInvitation()
  const { data: profile } = await supa.from('profiles').select('role').eq('id', data.user.id).maybeSingle()
  if (profile?.role !== 'worker') return true
  await supa.auth.signOut({ scope: 'local' }).catch(() => {})
  say(
    'msg',
    html`This portal is for <b>Clients</b> only. Crew members please sign in via the <a href="worker-login.html">Worker Portal →</a>`,
    'err',
  )
  return false
}

async function enter(): Promise<void> {
  await attachReferral()
  await gotoHome()
  await untilGone()
}

async function continueWithGoogle(): Promise<void> {
  if (!supa) return notConfigured()
  say('msg', 'Opening Google…')
  const page = invitation ? `/app/?${new URLSearchParams({ invite: invitation })}` : '/app/'
  try {
    // Google refuses its page inside the phone app, which has a way of its own.
    if (WF.native?.is && WF.nativeGoogleSignIn) {
      await WF.nativeGoogleSignIn(page)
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

function switchTo(signUpNext: boolean): void {
  signingUp = signUpNext
  write('auth-title', signingUp ? 'Create your free account' : 'Sign in')
  write(
    'auth-sub',
    !signingUp
      ? 'Welcome back — sign in to your portal.'
      : invitation
        ? 'Sign up with the email your employer invited you with.'
        : 'You can add your address later; crew members must use the email their employer invited.',
  )
  write('submit-btn', signingUp ? 'Create account' : 'Sign in')
  write('toggle-text', signingUp ? 'Already have an account?' : 'New here?')
  write('toggle', signingUp ? 'Sign in' : 'Create an account')
  show('business-field', foundsBusiness())
  show('agree-field', signingUp)
  $<HTMLInputElement>('agree')!.checked = false
  $<HTMLInputElement>('password')!.autocomplete = signingUp ? 'new-password' : 'current-password'
  showPlace()
  showReferral(signingUp && entered('ref_code') !== '')
  say('msg')
}

/** The browser's language proposes the country, and the person sees it: currency and taxes follow from it. */
function showPlace(): void {
  show('country-field', foundsBusiness())
  show('province-field', foundsBusiness() && entered('country') === 'Canada')
}

/** Who comes by an invitation joins a business that is there already. */
function foundsBusiness(): boolean {
  return signingUp && !invitation
}

function showReferral(open: boolean): void {
  show('ref-field', open)
  show('ref-toggle', foundsBusiness() && !open)
}

function offerCountries(): void {
  const list = $<HTMLSelectElement>('country')
  if (!list) return
  draw(list, html`${countryOptions('Canada')}<option>Other</option>`)
  window.WrenfoldGeo?.attach({
    street: 'addr_street',
    city: 'addr_city',
    state: 'region',
    postal: 'addr_postal',
    country: 'country',
  })
  window.WrenfoldGeo?.detectCountry('country')
}

/** The website hands over an address that was typed there, by the tab's memory and never in the page's address. */
function takeCarriedEmail(): void {
  const email = tab.recall('wf_signup_email')
  if (!email) return
  tab.forget('wf_signup_email')
  const field = $<HTMLInputElement>('email')
  if (field && !field.value) field.value = email
}
