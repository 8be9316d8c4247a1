import { supa } from '../../core/client'
import { setClockAhead } from '../../core/right-time'
import { within } from '../session'

const MINUTE = 60_000
/** The hours are shown once this is known, or without it. */
const PATIENCE = 3000
/** Phones are a little off now and then. */
const TOLERATED = 2 * MINUTE

let asked: Promise<void> | undefined

/** Asks for the time while the app still learns who the person is; the next check takes this answer. */
export function askForTime(): void {
  asked = compareClocks()
}

/** Finds out how wrong the phone's clock is. Without an answer it is as wrong as before. */
export function checkPhoneClock(): Promise<void> {
  const answer = asked ?? compareClocks()
  asked = undefined
  return answer
}

async function compareClocks(): Promise<void> {
  const start = Date.now()
  const answer = supa.rpc('office_time').retry(false)
  const { data } = await within<{ data: string | null }>(answer, { data: null }, PATIENCE)
  // The phone may have fallen asleep over it.
  if (!data || Date.now() - start > PATIENCE + MINUTE) return
  const ahead = Date.now() - Date.parse(data)
  setClockAhead(Math.abs(ahead) < TOLERATED ? 0 : ahead)
}

/** "3 h ahead"; nothing when the clock is right. */
export function clockError(ahead: number): string {
  if (!ahead) return ''
  const minutes = Math.round(Math.abs(ahead) / MINUTE)
  const howFar = minutes < 90 ? `${minutes} min` : `${Math.round(minutes / 60)} h`
  return `${howFar} ${ahead > 0 ? 'ahead' : 'behind'}`
}
