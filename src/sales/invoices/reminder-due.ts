import { effStatus, isOwed } from '../../business/owed'
import type { SettingsRow } from '../../business/settings'
import { readDate, today10 } from '../../core/format'
import { rightNow } from '../../core/right-time'
import type { Invoice } from './invoice'

/** What the settings offer until a business says otherwise. */
const DAYS = 7
const DAY = 86_400_000

type Rules = Pick<Partial<SettingsRow>, 'reminders_enabled' | 'reminder_days'>

/** Whether a customer is to be reminded by now, where the business wants to be told: so many days late, or since the last time. */
export function reminderIsDue(
  invoice: Pick<Invoice, 'status' | 'due_on' | 'amount' | 'amount_paid' | 'reminded_at'>,
  { reminders_enabled, reminder_days }: Rules,
  now = rightNow(),
): boolean {
  if (!reminders_enabled || effStatus(invoice, today10(now)) !== 'overdue' || !isOwed(invoice)) return false
  const since = Math.max(...[invoice.due_on, invoice.reminded_at].map((day) => readDate(day)?.getTime() ?? 0))
  return now.getTime() - since >= (reminder_days ?? DAYS) * DAY
}
