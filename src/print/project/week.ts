/*
 * Condenses a week's logs into short lists for the client, keeping the order in which they come.
 */
import type { RecordOf } from '../record-parts'

export type SiteLog = Pick<RecordOf<'site_logs'>, 'work_done' | 'photos' | 'inspection_passed' | 'material_delay'>

const MOST_LINES = 12
const MOST_PHOTOS = 6

/** What a client hears of a week's reports, of which the newest come first. */
export function weekOf(logs: SiteLog[]): { work: string[]; photos: string[]; notes: string[] } {
  // Lines are trimmed and blank ones dropped before the limit applies, so "a\n \nb" counts as two.
  const lines = logs.flatMap(({ work_done }) => (work_done ?? '').split('\n').flatMap((line) => line.trim() || []))
  const notes = logs.flatMap(({ inspection_passed, material_delay }) => [
    ...(inspection_passed ? ['Inspection passed'] : []),
    ...(material_delay ? ['Material delay'] : []),
  ])
  // The Set keeps a note once, however many logs repeat it.
  return {
    work: lines.slice(0, MOST_LINES),
    photos: logs.flatMap(({ photos }) => photos ?? []).slice(0, MOST_PHOTOS),
    notes: [...new Set(notes)],
  }
}
