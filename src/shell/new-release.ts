import { isHalfDone } from '../core/half-done'
import { tab } from '../core/memory'

declare global {
  interface Window {
    __wfSwWatch?: boolean
  }
}

const DONE = 'wf_sw_reloaded'
const LOOK_AGAIN = 3000

/**
 * Moves an open page to a new release: one reload a tab, as soon as nothing on it is half done. The worker that comes with a
 * device's first visit takes over as well, and brings nothing new.
 */
export function followReleases(): void {
  if (window.__wfSwWatch || !navigator.serviceWorker) return
  window.__wfSwWatch = true
  let isFirst = !navigator.serviceWorker.controller
  let looking: ReturnType<typeof setInterval> | undefined
  const reload = () => {
    if (isHalfDone()) return
    clearInterval(looking)
    tab.keep(DONE, '1')
    // Without a note of the first reload there could be one after another.
    if (tab.recall(DONE)) window.location.reload()
  }
  navigator.serviceWorker.addEventListener('controllerchange', () => {
    if (isFirst) {
      isFirst = false
      return
    }
    if (looking || tab.recall(DONE)) return
    looking = setInterval(reload, LOOK_AGAIN)
    reload()
  })
}
