import { today10 } from '../core/format'

interface Answered {
  status?: string | null
  response?: string | null
  chosen_option?: number | null
  valid_until?: string | null
}

/** An estimate's status as people see it. That nobody answered in time is a matter of today's date and never stored. */
export function shownStatus({ status, valid_until }: Answered, today = today10()): string {
  const stored = status || 'draft'
  const waiting = stored === 'draft' || stored === 'sent'
  return waiting && valid_until && valid_until.slice(0, 10) < today ? 'expired' : stored
}

/** The place of the option that the customer chose. Once an estimate is billed, `chosen_option` may be the office's own pick. */
export function choiceOf({ status, response, chosen_option }: Answered): number | null {
  return status === 'invoiced' && response !== 'accepted' ? null : (chosen_option ?? null)
}
