import { readDate } from '../../core/format'
import { html, type Markup } from '../../core/html'

const DAY = 86_400_000
const SOON = 30

/** Days from now to the beginning of a certificate's last day. */
function daysTo(expires: string, now: number): number {
  return (readDate(expires)!.getTime() - now) / DAY
}

/** How long a certificate still holds. The office is told for how long it hasn't. */
export function expiryOf(
  expires: string | null,
  forOffice = false,
  now = Date.now(),
): { state: 'draft' | 'unpaid' | 'overdue' | 'paid'; text: string } {
  if (!expires) return { state: 'draft', text: 'no expiry' }
  const days = Math.round(daysTo(expires, now))
  if (days < 0) return { state: 'unpaid', text: forOffice ? `expired ${-days} d ago` : 'expired' }
  return days <= SOON ? { state: 'overdue', text: `${Math.abs(days)} d left` } : { state: 'paid', text: 'valid' }
}

export function expPill(expires: string | null, forOffice?: boolean): Markup {
  const { state, text } = expiryOf(expires, forOffice)
  return html`<span class="pill ${state}">${text}</span>`
}

/** Whether somebody has to see to its renewal. */
export function isEnding(expires: string | null, now = Date.now()): boolean {
  return Boolean(expires) && daysTo(expires!, now) <= SOON
}
