import { type Place, workDate, workTime } from '../../business/calendar'

/** When something happened, by the clocks where the business works: its customers read them, wherever it was printed. */
export const moment = (at: string | null | undefined, place: Place) =>
  at && `${workDate(at, place)}, ${workTime(at, place)}`

/** How long somebody was there; nothing while one end isn't known. */
export function timeBetween(
  start: string | null | undefined,
  end: string | null | undefined,
  [hour, minute] = ['h', 'm'],
): string {
  if (!start || !end) return ''
  const minutes = Math.max(0, Math.round((Date.parse(end) - Date.parse(start)) / 60_000))
  const rest = `${minutes % 60}${minute}`
  return minutes < 60 ? rest : `${Math.floor(minutes / 60)}${hour} ${rest}`
}
