import { callFunction } from '../../core/functions'
import { toast } from '../../core/toast'

/** Asks somebody for the papers that they still owe. The button says that it was done until the list is read again. */
export async function remind(
  by: 'agency-email' | 'partner-email',
  email: string | null,
  button: HTMLElement,
  none = 'No email on file.',
): Promise<void> {
  if (!email) return toast(none)
  const { answer, failure } = await callFunction(by, { type: 'kyc_reminder', email })
  if (!answer?.ok) return toast(`Couldn't send reminder: ${answer?.error || failure || 'unknown'}`)
  button.textContent = 'Reminded ✓'
  ;(button as HTMLButtonElement).disabled = true
}
