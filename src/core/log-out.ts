import { supa } from './client'
import { openDialog } from './dialog'
import { openedFor } from './person'

/** Whoever logs out in one tab is told so in all others. What was typed there stays until they leave. */
export function tellOfLogOut(): void {
  if (!openedFor) return
  window.addEventListener('storage', async ({ key, newValue }) => {
    // biome-ignore lint/complexity/useLiteralKeys: the client keeps the name of its storage to itself
    if (key !== supa['storageKey'] || newValue) return
    const leaves = await openDialog({
      title: 'You have been logged out',
      note: 'It happened in another tab. Until you log in again, nothing can be read or saved here.',
      okText: 'Log in',
      cancelText: 'Stay on this page',
    })
    if (leaves) window.location.reload()
  })
}
