/*
 * Checks the label and the week's text that the workers list gets. In the second table 'many' is
 * no number and falls back to 40, 40.004 rounds to 40.00 without a mark, and 40.01 passes the
 * margin.
 */
import { expect, test } from 'vitest'
import { weekLoad, wstatus } from './standing'

test.each([
  [{ active: true }, 'active'],
  [{ active: true, employment_status: 'On Leave' }, 'on leave'],
  [{ active: true, employment_status: 'Terminated' }, 'terminated'],
  [{ active: false, employment_status: 'On Leave' }, 'archived'],
  [{ active: null }, 'archived'],
])('%o is %s', (person, label) => expect(wstatus(person)[0]).toBe(label))

test.each([
  [undefined, null, '0.00 / 40h this wk'],
  [40.004, 0, '40.00 / 40h this wk'],
  [40.01, 'many', '40.01 / 40h this wk ⚠ OT'],
  [37.5, '37.5', '37.50 / 37.5h this wk'],
])('%s hours against %s', (hours, capacity, text) => expect(weekLoad(hours, capacity).text).toBe(text))
