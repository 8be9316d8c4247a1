import { supa } from './client'
import { openDialog } from './dialog'
import { openedFor, personOnDevice } from './person'
import { toast } from './toast'

/** Whoever logs out in one tab is told so in all others. */
export function tellOfLogOut(): void {
  if (!openedFor) return
  window.addEventListener('storage', ({ key, newValue }) => {
    // biome-ignore lint/complexity/useLiteralKeys: the client keeps the name of its storage to itself
    if (key === supa['storageKey'] && !newValue) offerLogIn()
  })
}

let isLeaving = false

/** Ends the session on this device. Without a connection it goes on, which the person has to know. */
export async function logOut(): Promise<boolean> {
  isLeaving = true
  const { error } = await supa.auth.signOut({ scope: 'local' })
  isLeaving = !error
  if (error) toast('You are still logged in, because the connection dropped. Try again.')
  return !error
}

/**
 * From now on the page says so when the session ends elsewhere, which turns out when it is next renewed. When somebody else signs
 * in from another tab, or while it opened, it becomes theirs: what they saved here would be what the last person entered.
 */
export function watchSession(person = personOnDevice()?.id): void {
  isLeaving = false
  supa.auth.onAuthStateChange((event, session) => {
    if (event === 'SIGNED_OUT' && !isLeaving) void offerLogIn()
    else if (session && session.user.id !== person) window.location.reload()
  })
}

let isOffered = false

/** Says that the page can do nothing any more. What was typed there stays until the person leaves. */
async function offerLogIn(): Promise<void> {
  if (isOffered) return
  isOffered = true
  const leaves = await openDialog({
    title: 'You have been logged out',
    note: 'It happened in another tab or on another device. Until you log in again, nothing can be read or saved here.',
    okText: 'Log in',
    cancelText: 'Stay on this page',
  })
  isOffered = false
  if (leaves) window.location.reload()
}
