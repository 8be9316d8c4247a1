import { saying } from '../core/busy'
import { openDialog } from '../core/dialog'
import { callFunction } from '../core/functions'
import { html, type Markup } from '../core/html'
import { toast } from '../core/toast'

/** Asks somebody for the papers that they still owe. The button says that it was done until the list is read again. */
export async function remind(
  by: 'agency-email' | 'partner-email',
  email: string | null,
  button: HTMLElement,
  none = 'No email on file.',
): Promise<void> {
  if (!email) return toast(none)
  const call = () => callFunction(by, { type: 'kyc_reminder', email })
  const { answer, failure } = await saying(button, 'Sending…', call)
  if (!answer?.ok) return toast(`Couldn't send reminder: ${answer?.error || failure || 'unknown'}`)
  button.textContent = 'Reminded ✓'
  ;(button as HTMLButtonElement).disabled = true
}

/** Why the papers won't do. Whoever sent them reads it. */
export async function askReason(who: string, value: string): Promise<string | null> {
  const answer = await openDialog({
    title: 'Reject application',
    note: `This reason is shown to ${who}. Their uploaded documents will be permanently deleted.`,
    fields: [{ name: 'reason', type: 'textarea', label: 'Reason for rejection', required: true, value }],
    okText: 'Reject application',
    danger: true,
  })
  return answer?.reason ?? null
}

/** How the check of somebody's papers stands, and why they were sent back. */
export const decisionCell = ({ kyc_status, kyc_notes }: { kyc_status: string; kyc_notes: string | null }): Markup =>
  html`<span>${kyc_status}${kyc_notes && html`<small data-no-tr>${kyc_notes}</small>`}</span>`
