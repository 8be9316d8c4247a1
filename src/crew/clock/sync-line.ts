import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { isOffline } from '../../core/sync/replay'
import { crew } from '../context'
import { ownPunches } from '../hours'

declare global {
  interface Window {
    __tcSyncWired?: boolean
  }
}

/** Whether the office has the punches yet. */
export async function updateSyncHud(): Promise<void> {
  const waiting = (await ownPunches()).filter(({ rejected }) => !rejected).length
  const late = (text: string) => html`<span class="pill unpaid line">${text}</span>`
  draw(
    $('sync-hud'),
    isOffline()
      ? late("Saved on this device — will sync when you're back online")
      : waiting
        ? late(`Saving ${waiting} punch${waiting > 1 ? 'es' : ''}…`)
        : crew.openEntry
          ? html`<span class="pill paid line"><span class="pic">✓ </span>Synced to office</span>`
          : html``,
  )
}

export function followConnection(): void {
  if (window.__tcSyncWired) return
  window.__tcSyncWired = true
  window.addEventListener('online', updateSyncHud)
  window.addEventListener('offline', updateSyncHud)
  // What waited here is now at the office, or was refused: either may change which shift is open.
  window.addEventListener('wrenfold:synced', () => crew.refresh())
}
