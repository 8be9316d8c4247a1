import { supa } from '../../core/client'
import { keep, recall } from '../../core/memory'
import { setClockAhead } from '../../core/right-time'
import { within } from '../session'

const MINUTE = 60_000
/** The hours are shown once this is known, or without it. */
const PATIENCE = 3000
/** Phones are a little off now and then. */
const TOLERATED = 2 * MINUTE

/** Where the error lies on the device: opened without signal, the app can't find it out. */
const KEPT = 'wf_clock_ahead'
setClockAhead(Number(recall(KEPT)) || 0)

let expected: Promise<string | null | undefined> | undefined

/** The next check takes this time, which comes with what the app opens with. */
export function expectTime(answer: Promise<string | null | undefined>): void {
  expected = answer
}

/** Finds out how wrong the phone's clock is. Without an answer it is as wrong as before. */
export function checkPhoneClock(): Promise<void> {
  const comparison = compareClocks(expected)
  expected = undefined
  return within(comparison, undefined, PATIENCE)
}

async function compareClocks(come?: Promise<string | null | undefined>): Promise<void> {
  const start = Date.now()
  const time = (await come) ?? (await supa.rpc('office_time').retry(false)).data
  // The phone may have fallen asleep over it.
  if (!time || Date.now() - start > MINUTE) return
  const ahead = Date.now() - Date.parse(time)
  const error = Math.abs(ahead) < TOLERATED ? 0 : ahead
  setClockAhead(error)
  keep(KEPT, String(error))
}

/** "3 h ahead"; nothing when the clock is right. */
export function clockError(ahead: number): string {
  if (!ahead) return ''
  const minutes = Math.round(Math.abs(ahead) / MINUTE)
  const howFar = minutes < 90 ? `${minutes} min` : `${Math.round(minutes / 60)} h`
  return `${howFar} ${ahead > 0 ? 'ahead' : 'behind'}`
}
