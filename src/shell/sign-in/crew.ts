import { COUNTRY_NAMES } from '../../core/addresses/countries'
import { supa } from '../../core/client'
import { draw, html } from '../../core/html'
import { recallData } from '../../core/memory'
import { portal } from '../../core/namespace'
import { $, say, untilGone } from '../../core/page'
import { crewFactsKey, personOnDevice } from '../../core/person'
import { leaveNotice } from '../notice'
import { credentials, entered, on, onLink, show, write } from './fields'
import { INVITATION_OVER, readInvitation, sendReset, showForm, signInFirst, submit, tellOfBrokenLink } from './form'
import { gotoHome, leaveFor } from './go-home'
import { invitation, invited } from './invitation'
import { settleInvitation } from './joining'

declare global {
  interface Window {
    /** True in builds for testers: the link to delete an account stays hidden. */
    WF_TEST_MODE?: boolean
  }
}

declare module '../../core/namespace' {
  interface Portal {
    initWorkerAuth?: typeof initWorkerAuth
  }
}

/** Their spelling is the one kept with the profile. */
const COUNTRIES = [...COUNTRY_NAMES.values(), 'Other']

let signingUp = false

/** The crew's door: sign in to the time clock, or join with the address that the employer invited. */
export function initWorkerAuth(): void {
  const list = $<HTMLSelectElement>('country')
  draw(list, html`<option value="">Select…</option>${COUNTRIES.map((name) => html`<option>${name}</option>`)}`)
  if (list) list.value = 'Canada'
  onLink('toggle', () => {
    switchTo(!signingUp)
    $(signingUp ? 'full_name' : 'email')?.focus()
  })
  onLink('forgot', () => sendReset('/app/reset.html?role=worker'))
  on('auth-form', 'submit', (event) => {
    event.preventDefault()
    submit($<HTMLButtonElement>('submit-btn')!, async () => {
      if (signingUp ? !(await signUp()) : !(await signIn())) return
      await enter()
      await untilGone()
    })
  })
  window.WF_TEST_MODE ??= false
  show('delete-link', window.WF_TEST_MODE === false)
  if (invitation) void joinCrew()
  welcomeBack()
}

portal.initWorkerAuth = initWorkerAuth

/** Who comes by an invitation signs up, unless that has happened already. */
async function joinCrew(): Promise<void> {
  switchTo(true)
  const from = await readInvitation()
  if (!from) {
    switchTo(false)
    say('msg', INVITATION_OVER)
  } else if (signingUp) write('auth-sub', `Choose a password and you are on the crew of ${from.business}.`)
}

async function welcomeBack(): Promise<void> {
  tellOfBrokenLink()
  // The installed app starts here. A phone that knows its crew member needs no signal, which may be too weak to ask
  // with; and without any, whoever comes through this door wants the time clock.
  const person = personOnDevice()
  if (!invitation && person && (!navigator.onLine || isCrewHere(person.id))) return leaveFor('worker')
  const { data } = (await supa?.auth.getSession()) ?? {}
  if (!data?.session) return showForm()
  await enter({ isHeld: true })
}

/** Whoever signs up with an address that nobody invited has a business of their own, and wonders where the time clock is. */
async function enter(session?: { isHeld: boolean }): Promise<void> {
  const next = await settleInvitation(session)
  if (next !== 'home') return next ? leaveFor(next) : undefined
  if ((await gotoHome()) !== 'client' || invitation) return
  const address = personOnDevice()?.email ?? 'your address'
  leaveNotice(`You are not on a crew yet. Ask your employer to invite ${address}, then open the link in that mail.`)
}

function isCrewHere(person: string): boolean {
  return recallData(crewFactsKey(person))?.profile?.role === 'worker'
}

async function signIn(): Promise<boolean> {
  const { data, error } = await supa.auth.signInWithPassword(credentials())
  if (error) throw error
  // Whoever was invited comes by this door, whatever their login opens by now.
  if (invitation) return true
  const own = supa.from('profiles').select('role, is_agency').eq('id', data.user.id)
  const { data: profile, error: unread } = await own.maybeSingle()
  if (unread) {
    // The clock needs no connection, and sends on whoever has another console.
    leaveFor('worker')
    await untilGone()
    return false
  }
  // An agent who is on a crew, too, comes for the time clock.
  const isAgent = profile?.is_agency && profile.role !== 'worker'
  const elsewhere = isAgent || ['client', 'admin', 'super_admin'].includes(profile?.role ?? '')
  if (!elsewhere) return true
  await supa.auth.signOut({ scope: 'local' }).catch(() => {})
  say(
    'msg',
    html`This portal is for <b>Crew Members</b> only. Clients please sign in via the <a href="index.html">Client Portal →</a>`,
    'err',
  )
  return false
}

/** The employer's invitation is found by the address; the sign-in server connects the two. */
async function signUp(): Promise<boolean> {
  const country = entered('country')
  const { error } = await supa.auth.signUp({
    ...credentials(),
    options: {
      data: { full_name: entered('full_name'), country, ...invited },
      emailRedirectTo: `${window.location.origin}/app/worker-login.html`,
    },
  })
  if (error) throw error
  const user = await signInFirst()
  if (user && country) await supa.from('profiles').update({ country }).eq('id', user.id)
  return Boolean(user)
}

function switchTo(signUpNext: boolean): void {
  signingUp = signUpNext
  if (signingUp) {
    write('auth-title', 'Join your crew')
    write('auth-sub', 'Sign up with the email your employer invited you with.')
    write('submit-btn', 'Create my account')
    write('toggle-text', 'Already have an account?')
    write('toggle', 'Sign in', 'login.signin')
  } else {
    write('auth-title', 'Worker sign in', 'login.title')
    write('auth-sub', 'Sign in to your time-clock.', 'login.sub')
    write('submit-btn', 'Sign in', 'login.signin')
    write('toggle-text', 'Invited by your employer?', 'login.invited')
    write('toggle', 'Create your account', 'login.create')
  }
  show('name-field', signingUp)
  $<HTMLInputElement>('full_name')!.required = signingUp
  show('country-field', signingUp)
  $<HTMLInputElement>('password')!.autocomplete = signingUp ? 'new-password' : 'current-password'
  say('msg')
}
