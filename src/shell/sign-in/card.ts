import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { logOut } from '../../core/log-out'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { describe } from './form'

// What the apps share that have a sign-in card of their own. `prefix` is what the ids of its parts begin with.

/** The first requests after a dead spot are often lost, too. */
const TRY_AGAIN = 5000

/**
 * Opens the app for whoever is signed in, if need be once there is a signal, and for everybody else by the card. `enter` answers with
 * what couldn't be read, if that may work a moment later.
 */
export async function openByCard(prefix: string, enter: () => Promise<unknown>): Promise<void> {
  const isOpen = () => !$(`${prefix}main`)!.hidden
  let last: Promise<unknown> = Promise.resolve()
  let waits: ReturnType<typeof setTimeout> | undefined
  // One after the other: the signal may come back while somebody signs in.
  const enterOnce = async () => {
    last = last.catch(() => {}).then(() => (isOpen() ? undefined : enter()))
    const failure = await last
    if (typeof failure === 'string') tryLater(failure)
  }
  const open = async () => {
    if (!navigator.onLine && personOnDevice()) {
      return showCard(prefix, 'There is no connection right now. The app opens as soon as it is back.')
    }
    const { data } = await supa.auth.getSession().catch(() => ({ data: null }))
    if (data?.session) return enterOnce()
    if (isOpen()) return
    // A session that only couldn't be renewed isn't over.
    if (personOnDevice()) tryLater('Your account couldn’t be loaded. Check your connection, then try again.')
    else showCard(prefix)
  }
  const openAgain = () => {
    if (isOpen() || !personOnDevice()) return
    if (isForAnother(prefix)) wait()
    else void open()
  }
  const wait = () => {
    clearTimeout(waits)
    waits = setTimeout(openAgain, TRY_AGAIN)
  }
  const tryLater = (failure: string) => {
    showCard(prefix, failure)
    wait()
  }
  wireForm(prefix, enterOnce)
  window.addEventListener('online', openAgain)
  await open()
}

/** Whether somebody else than the last person is typing their address. The browser may have filled in one by itself. */
export function isForAnother(prefix: string): boolean {
  if (!$(`${prefix}auth-form`)!.contains(document.activeElement)) return false
  const address = $<HTMLInputElement>(`${prefix}email`)!.value.trim().toLowerCase()
  return Boolean(address) && address !== personOnDevice()?.email?.toLowerCase()
}

function wireForm(prefix: string, enter: () => Promise<void>): void {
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
  button.addEventListener('click', async () => (await logOut()) && window.location.reload())
}
