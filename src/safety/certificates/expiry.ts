import { daysBetween } from '../../business/visits/dates'
import { today10 } from '../../core/format'
import { html, type Markup } from '../../core/html'

const SOON = 30

/** How long a certificate still holds, through its last day. The office is told for how long it hasn't. */
export function expiryOf(
  expires: string | null,
  forOffice = false,
  today = today10(),
): { state: 'draft' | 'unpaid' | 'overdue' | 'paid'; text: string } {
  if (!expires) return { state: 'draft', text: 'no expiry' }
  const left = daysBetween(today, expires)
  if (left < 0) return { state: 'overdue', text: forOffice ? `expired ${-left} d ago` : 'expired' }
  return left <= SOON ? { state: 'unpaid', text: `${left} d left` } : { state: 'paid', text: 'valid' }
}

export function expPill(expires: string | null, forOffice?: boolean): Markup {
  const { state, text } = expiryOf(expires, forOffice)
  return html`<span class="pill ${state}">${text}</span>`
}

/** Whether somebody has to see to its renewal. */
export function isEnding(expires: string | null, today = today10()): boolean {
  return Boolean(expires) && daysBetween(today, expires!) <= SOON
}
