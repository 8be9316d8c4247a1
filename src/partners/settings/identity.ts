/*
 * Shows how the partner's identity check stands, with the step open to them and the reason after a
 * rejection. The status picks tone, text and action from one table; these are drawn before the
 * reason is fetched, so they don't wait for it.
 */
import { supa } from '../../core/client'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Dashboard } from '../dashboard'

const way = (text: string) => html`<a href="affiliate-kyc.html">${text}</a>`

const STATES = {
  verified: ['ok', '✓ Verified', ''],
  submitted: ['info', '○ Under review', 'We’ll email you when the review finishes.'],
  rejected: ['bad', '⚠ Did not pass', way('Try again →')],
  pending: ['warn', '⚠ Not verified yet', way('Verify your identity →')],
} as const

export async function drawIdentity({ kyc_status }: Dashboard): Promise<void> {
  const [tone, text, action] = STATES[kyc_status]
  const status = $('idv-status')!
  status.textContent = text
  status.className = tone
  draw($('idv-action'), html`${action}`)
  // Asked only after a rejection. A failed call or a blank reason leaves nothing to show, and the
  // line stays hidden.
  const reason = kyc_status === 'rejected' ? (await supa.rpc('my_affiliate_kyc_reason')).data?.trim() : ''
  $('idv-reason')!.textContent = `Reason: ${reason}`
  $('idv-reason')!.hidden = !reason
}
