import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { offerLogIn } from '../../core/log-out'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { toast } from '../../core/toast'
import { describe } from './form'

// What the apps share that have a sign-in card of their own. `prefix` is what the ids of its parts begin with.

let isLeaving = false

/** Signs people in by the card; `enter` opens the app for them. */
export function wireCard(prefix: string, enter: () => Promise<void>): void {
  const form = $(`${prefix}auth-form`)!
  const line = `${prefix}auth-msg`
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    busy(form.querySelector('button'), async () => {
      say(line, 'Signing in…')
      const email = $<HTMLInputElement>(`${prefix}email`)!.value.trim()
      const { error } = await supa.auth.signInWithPassword({
        email,
        password: $<HTMLInputElement>(`${prefix}pass`)!.value,
      })
      if (error) return say(line, describe(error), 'err')
      say(line)
      await enter()
    })
  })
}

/** Shows the card in place of the app, and why. */
export function showCard(prefix: string, message = ''): void {
  delete document.documentElement.dataset.signedIn
  $(`${prefix}login`)!.hidden = false
  $(`${prefix}main`)!.hidden = true
  say(`${prefix}auth-msg`, message, message ? 'err' : '')
}

export function wireLogOut(button: HTMLElement): void {
  button.addEventListener('click', async () => {
    isLeaving = true
    const { error } = await supa.auth.signOut({ scope: 'local' })
    isLeaving = !error
    if (error) toast('You are still signed in, because the connection dropped. Try again.')
    else window.location.reload()
  })
}

/**
 * From now on the page says so when the session ends elsewhere. When somebody else signs in there, it becomes theirs: what they
 * saved here would be what the last person entered.
 */
export function watchSession(): void {
  const person = personOnDevice()?.id
  supa.auth.onAuthStateChange((event, session) => {
    if (event === 'SIGNED_OUT' && !isLeaving) void offerLogIn()
    else if (session && session.user.id !== person) window.location.reload()
  })
}
