import { getOpenShift } from '../../core/device/open-shift'
import { fmtSince } from '../../core/format'
import type { Saved } from '../../core/sync/write'
import { toast } from '../../core/toast'
import { crew } from '../context'

/** The shift that was told of. */
let told: string | undefined

/**
 * Reads the clock again after a punch, and once it has been sent. On another device its owner may have switched jobs: whoever has
 * clocked out of the shift before would go home while the next one runs.
 */
export async function followPunch({ queued }: Saved): Promise<void> {
  // The signal may be back before the clock has been read.
  const sent = queued && new Promise((done) => window.addEventListener('wrenfold:synced', done, { once: true }))
  await crew.refresh()
  if (sent) {
    await sent
    await crew.refresh()
  }
  const { openEntry, user } = crew
  if (openEntry && openEntry.id !== getOpenShift(user.id)?.id && openEntry.id !== told) tellOtherDevice()
}

export function tellOtherDevice(): void {
  told = crew.openEntry?.id
  const since = fmtSince(crew.openEntry?.clock_in)
  toast(`You have been on the clock since ${since}: you clocked in on another phone or tablet.`)
}
