declare global {
  interface Window {
    __wfSwWatch?: boolean
  }
}

const DONE = 'wf_sw_reloaded'
const TYPED = 'textarea, select, input:not([type="checkbox"], [type="radio"], [type="button"], [type="submit"])'

/** Moves an open page to a new release: one reload a tab, and none over what somebody is doing. */
export function followReleases(): void {
  if (window.__wfSwWatch || !navigator.serviceWorker) return
  window.__wfSwWatch = true
  navigator.serviceWorker.addEventListener('controllerchange', () => {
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
  const dialogs = [...document.querySelectorAll('dialog, [role="dialog"], .dlg')]
  return Boolean(document.activeElement?.matches(TYPED)) || dialogs.some((dialog) => dialog.checkVisibility())
}
