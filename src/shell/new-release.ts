declare global {
  interface Window {
    __wfSwWatch?: boolean
    __clockBusy?: boolean
  }
}

const DONE = 'wf_sw_reloaded'
const TYPED = 'textarea, select, input:not([type="checkbox"], [type="radio"], [type="button"], [type="submit"])'

/**
 * Moves an open page to a new release: one reload a tab, and none over what somebody is doing. The worker that comes
 * with a device's first visit takes over as well, and brings nothing new.
 */
export function followReleases(): void {
  if (window.__wfSwWatch || !navigator.serviceWorker) return
  window.__wfSwWatch = true
  let isFirst = !navigator.serviceWorker.controller
  navigator.serviceWorker.addEventListener('controllerchange', () => {
    if (isFirst) {
      isFirst = false
      return
    }
    try {
      if (sessionStorage.getItem(DONE)) return
      const busy = isBusy()
      sessionStorage.setItem(DONE, '1')
      if (!busy) window.location.reload()
    } catch {
      // Without a note of the first reload there could be one after another.
    }
  })
}

function isBusy(): boolean {
  // A clock-in takes a while to find out where the phone is, and would be lost.
  if (window.__clockBusy) return true
  // A field in a dialog that has just closed keeps the focus until the next frame.
  const typing = document.activeElement?.matches(TYPED) ? [document.activeElement] : []
  // Whoever has pressed "Sign in" would find an empty form.
  const passwords = [...document.querySelectorAll<HTMLInputElement>('[type="password"]')].filter(({ value }) => value)
  const dialogs = document.querySelectorAll('dialog, [role="dialog"], .dlg')
  return [...typing, ...passwords, ...dialogs].some((element) => element.checkVisibility())
}
