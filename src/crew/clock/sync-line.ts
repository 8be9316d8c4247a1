import { supa } from '../../core/client'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { clockAhead } from '../../core/right-time'
import { isOffline } from '../../core/sync/replay'
import { crew } from '../context'
import { ownPunches } from '../hours'
import { clockError } from './phone-clock'

declare global {
  interface Window {
    __tcSyncWired?: boolean
  }
}

const LOOK_AGAIN = 2000
let looking: ReturnType<typeof setTimeout> | undefined

/** Whether the office has the punches yet. */
export async function updateSyncHud(): Promise<void> {
  const waiting = (await ownPunches()).filter(({ rejected }) => !rejected).length
  draw($('sync-hud'), html`${clockNote()}${syncState(waiting)}`)
  clearTimeout(looking)
  // Another page of this phone may be the one that sends them, and says nothing here when it has.
  if (waiting && !isOffline()) looking = setTimeout(updateSyncHud, LOOK_AGAIN)
}

/** The database keeps punches out of the future, but not hours that begin by one time and end by another. */
function clockNote(): Markup {
  const error = clockError(clockAhead())
  return html`${error && html`<span class="msg err">This phone's clock is ${error}, so the times and hours that you see here are wrong. Set the phone to automatic date and time, or the office may get wrong hours.</span>`}`
}

function syncState(waiting: number): Markup {
  const late = (text: string) => html`<span class="pill unpaid line">${text}</span>`
  if (personOnDevice()?.id !== crew.user.id) {
    return html`<span class="msg err">Your sign-in on this phone has ended. What you punch is kept here, but doesn't reach the office until you <a href="worker-login.html">sign in again</a>.</span>`
  }
  if (isOffline()) return late("Saved on this device — will sync when you're back online")
  if (waiting) return late(`Saving ${waiting} punch${waiting > 1 ? 'es' : ''}…`)
  return html`${crew.openEntry && html`<span class="pill paid line"><span class="pic">✓ </span>Synced to office</span>`}`
}

export function followConnection(): void {
  if (window.__tcSyncWired) return
  window.__tcSyncWired = true
  window.addEventListener('online', () => (crew.hoursFrom === 'backend' ? updateSyncHud() : crew.refresh()))
  supa.auth.onAuthStateChange((event) => void (event === 'SIGNED_OUT' && updateSyncHud()))
  window.addEventListener('offline', updateSyncHud)
  // What waited here is now at the office, or was refused: either may change which shift is open.
  window.addEventListener('wrenfold:synced', () => crew.refresh())
}
