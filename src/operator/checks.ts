import { saying } from '../core/busy'
import { openDialog } from '../core/dialog'
import { callFunction, type FunctionAnswer } from '../core/functions'
import { html, type Markup } from '../core/html'
import { toast } from '../core/toast'

type Mailer = 'agency-email' | 'partner-email'

/** Asks somebody for the papers that they still owe. The button says that it was done until the list is read again. */
export async function remind(
  by: Mailer,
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

/** Gives whoever applied their login and mails them how to use it. Answers with their code, or says why it couldn't be done. */
export async function approve(by: Mailer, application_id: string, button: HTMLElement): Promise<FunctionAnswer | null> {
  const call = () => callFunction(by, { type: 'approve', application_id })
  const { answer, failure } = await saying(button, 'Approving…', call)
  if (!answer?.ok) {
    toast(`Approve failed: ${answer?.error || failure || 'unknown'}`)
    return null
  }
  if (answer.unsent) toast(`Approved, but the email didn't leave: ${answer.unsent}. “Remind KYC” writes to them again.`)
  return answer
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
