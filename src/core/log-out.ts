import { supa } from './client'
import { openDialog } from './dialog'
import { openedFor } from './person'

/** Whoever logs out in one tab is told so in all others. */
export function tellOfLogOut(): void {
  if (!openedFor) return
  window.addEventListener('storage', ({ key, newValue }) => {
    // biome-ignore lint/complexity/useLiteralKeys: the client keeps the name of its storage to itself
    if (key === supa['storageKey'] && !newValue) offerLogIn()
  })
}

let isOffered = false

/** Says that the page can do nothing any more. What was typed there stays until the person leaves. */
export async function offerLogIn(): Promise<void> {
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
