import { countryOptions } from '../../business/locale/countries'
import type {} from '../../core/addresses/streets'
import { draw, html } from '../../core/html'
import { tab } from '../../core/memory'
import { portal } from '../../core/namespace'
import { $, say } from '../../core/page'
import { native } from '../phone-shell'
import { storedCode } from '../referral/store'
import { entered, offerGoogle, on, onLink, show, write } from './fields'
import { invitation } from './invitation'

declare module '../../core/namespace' {
  interface Portal {
    initAuth?: typeof initAuth
  }
}

let signingUp = false

/** What asks the backend comes with its client, which is large: the form answers before. */
const backend = import('./enter')

/** The front door of the business app: sign in, sign up, continue with Google, ask for a new password. */
export function initAuth(): void {
  const code = storedCode()
  if (code) $<HTMLInputElement>('ref_code')!.value = code
  showReferral(code !== '')
  offerCountries()
  takeCarriedEmail()
  wire()
  if (invitation) void joinOffice()
  backend.then(({ welcomeBack }) => welcomeBack()).catch(tellIncomplete)
}

portal.initAuth = initAuth

/** Who comes by an invitation signs up, unless that has happened already. */
async function joinOffice(): Promise<void> {
  switchTo(true)
  const { INVITATION_OVER, readInvitation } = await backend
  const from = await readInvitation()
  if (!from) {
    switchTo(false)
    say('msg', INVITATION_OVER)
  } else if (signingUp) {
    const place = from.isFirm ? 'are on the team' : 'can work in the books'
    write('auth-sub', `Choose a password and you ${place} of ${from.business}.`)
  }
}

function wire(): void {
  onLink('toggle', () => {
    switchTo(!signingUp)
    $(signingUp ? 'business' : 'email')?.focus()
  })
  onLink('forgot', () => ask(({ askForReset }) => askForReset()))
  onLink('ref-toggle', () => {
    showReferral(true)
    $('ref_code')?.focus()
  })
  on('country', 'change', showPlace)
  on('auth-form', 'submit', (event) => {
    event.preventDefault()
    ask(({ send }) => send(signingUp))
  })
  const { GOOGLE_SIGN_IN, GOOGLE_CLIENT_ID } = window.WRENFOLD_CONFIG ?? {}
  const offered = GOOGLE_SIGN_IN || (native.is && GOOGLE_CLIENT_ID)
  offerGoogle(offered)
  on('google-btn', 'click', () => ask(({ withGoogle }) => withGoogle()))
}

function ask(act: (door: Awaited<typeof backend>) => Promise<void>): void {
  say('msg', 'Please wait…')
  backend.then(act, tellIncomplete)
}

function tellIncomplete(): void {
  // Somebody who is signed in doesn't see the form.
  delete document.documentElement.dataset.signedIn
  say('msg', 'This page could not be loaded completely. Check your connection, then reload it.', 'err')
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
  show('name-field', signingUp && !foundsBusiness())
  $<HTMLInputElement>('full_name')!.required = signingUp && !foundsBusiness()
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
