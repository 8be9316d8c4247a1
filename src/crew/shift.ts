import type { QueuedWrite } from '../core/sync/queue'
import type { Database } from '../core/tables'

type TimeEntry = Database['public']['Tables']['time_entries']['Row']

/** A shift as the clock knows it: what this phone wrote has fewer fields than a row of the backend. */
export type Shift = Partial<TimeEntry> & Pick<TimeEntry, 'id' | 'clock_in'>

/** What hours in the warehouse have in place of a job. */
export const WAREHOUSE = 'warehouse'

/** What this phone has written about shifts and the backend has not taken yet, the oldest first. */
export type Punch = Pick<QueuedWrite, 'rejected'> & { payload: Partial<Shift> }

/** The shifts with what still waits on this phone put into them, the newest first. */
export function withPunches(shifts: Shift[], punches: Punch[]): Shift[] {
  const rows = new Map(shifts.map((shift) => [shift.id, shift]))
  for (const { payload, rejected } of punches) {
    if (!rejected && payload.id) rows.set(payload.id, { ...rows.get(payload.id), ...payload } as Shift)
  }
  return [...rows.values()].sort((one, other) => Date.parse(other.clock_in) - Date.parse(one.clock_in))
}
