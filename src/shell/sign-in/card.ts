import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { logOut } from '../../core/log-out'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { describe } from './form'

// What the apps share that have a sign-in card of their own. `prefix` is what the ids of its parts begin with.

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

/** Opens the app for whoever is signed in, if need be once there is a signal. Everybody else sees the card. */
export async function openSignedIn(prefix: string, enter: () => Promise<void>): Promise<void> {
  const open = async () => {
    // An old session can't be renewed then, but it isn't over.
    if (!navigator.onLine && personOnDevice()) {
      return showCard(prefix, 'There is no connection right now. The app opens as soon as it is back.')
    }
    const { data } = await supa.auth.getSession().catch(() => ({ data: null }))
    if (data?.session) await enter()
    else showCard(prefix)
  }
  window.addEventListener('online', () => $(`${prefix}main`)!.hidden && personOnDevice() && open())
  await open()
}

/** Shows the card in place of the app, and why. */
export function showCard(prefix: string, message = ''): void {
  delete document.documentElement.dataset.signedIn
  $(`${prefix}login`)!.hidden = false
  $(`${prefix}main`)!.hidden = true
  say(`${prefix}auth-msg`, message, message ? 'err' : '')
}

export function wireLogOut(button: HTMLElement): void {
  button.addEventListener('click', async () => (await logOut()) && window.location.reload())
}
