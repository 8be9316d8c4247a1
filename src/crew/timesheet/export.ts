/*
 * Turns the shifts counted in the shown period into rows of text and downloads them as a CSV file.
 * Each shift becomes one row under fixed heads, and a period without shifts gives a notice instead
 * of a file.
 */
import { workDate, workTime } from '../../business/calendar'
import { fmtHrs, hoursSoFar } from '../../business/hours'
import { mapAddress } from '../../core/device/position'
import { writeFor } from '../../core/format'
import { downloadCSV } from '../../core/lists/csv'
import { toast } from '../../core/toast'
import { crew } from '../context'
import type { Shift } from '../shift'
import { statusOf } from './period'
import { countedInPeriod } from './view'

/**
 * The order has to match the array that line() returns, as nothing but position ties a value to
 * its head.
 */
const HEADS = ['Date', 'In', 'Out', 'Hours', 'Job', 'Cost code', 'Status', 'Clock-in location']

export function exportPeriod(): void {
  // The rows are built inside the callback, so that their texts are written under the 'en'
  // setting.
  const shifts = countedInPeriod()
  if (shifts.length) downloadCSV('my-timesheet.csv', [HEADS, ...writeFor('en', () => shifts.map(line))])
  else toast('No shifts in this period.')
}

function line(shift: Shift): string[] {
  const { clock_in, clock_out, job_id, cost_category } = shift
  return [
    workDate(clock_in, crew.lunchCfg),
    workTime(clock_in, crew.lunchCfg),
    clock_out ? workTime(clock_out, crew.lunchCfg) : 'open',
    fmtHrs(hoursSoFar(shift, crew.lunchCfg)),
    crew.jobName[job_id ?? ''] ?? '',
    cost_category ?? '',
    statusOf(shift),
    place(shift),
  ]
}

function place({ in_lat, in_lng, geo_distance, geo_flag }: Shift): string {
  // Compared with null, not by truth, because 0 is a valid coordinate.
  if (in_lat == null || in_lng == null) return 'no GPS'
  // A flagged distance of 120.4 adds " (off-site, 120m)"; without a distance only the map address
  // is left.
  const distance =
    geo_distance == null ? '' : ` (${geo_flag ? 'off-site' : 'on-site'}, ${Math.round(Number(geo_distance))}m)`
  return mapAddress(`${in_lat},${in_lng}`) + distance
}
