import { firstOf, fmtMoment, writeFor } from '../core/format'

const LONGEST = 1000
/** As much of the notes as stands in a list where nobody has corrected the shift. */
const SHOWN = 120
const SEPARATOR = ' · '
const [ADDED, ADJUSTED] = ['➕ Added ', '✏️ Adjusted ']

/** A shift's notes with a line on who changed it, when and why. Long ones make room for it: it can be read nowhere else. */
export function stampedNotes(
  notes: string | null | undefined,
  { isNew, actorName, reason }: { isNew: boolean; actorName?: string | null; reason: string },
): string {
  const by = actorName ? `by ${actorName} ` : ''
  const why = reason.trim() ? `: ${reason.trim()}` : ''
  const at = writeFor('en', () => fmtMoment(new Date()))
  const stamp = firstOf(`${isNew ? ADDED : ADJUSTED}${by}(${at})${why}`, LONGEST)
  const room = Math.max(0, LONGEST - stamp.length - SEPARATOR.length)
  return [firstOf(notes?.trim() ?? '', room), stamp].filter(Boolean).join(SEPARATOR)
}

/** What the notes of a corrected shift say about it: of long ones the newest correction, whose reason stands last. */
export function correctionIn(notes: string): string {
  const newest = Math.max(notes.lastIndexOf(ADJUSTED), notes.lastIndexOf(ADDED))
  return notes.length <= SHOWN || newest < 0 ? firstOf(notes, SHOWN) : notes.slice(newest)
}
