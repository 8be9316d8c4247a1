/*
 * Invites a firm by a form: the agency-email function makes the account and sends the login, then
 * the form is cleared and the list of applications read again.
 */
import { logAdmin } from '../../business/audit'
import { callFunction } from '../../core/functions'
import { $, say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { entered } from '../../shell/sign-in/fields'
import { applications } from './applications'

/** Lets a firm in without an application. */
export function startInviting(): void {
  onSubmit('agency-invite-form', invite)
}

async function invite(form: HTMLFormElement): Promise<void> {
  const [firm_name, email, contact_name] = [entered('agi-firm'), entered('agi-email'), entered('agi-name')]
  // The contact's name may stay empty.
  if (!firm_name || !email) return say('agency-invite-msg', 'Firm name and email are required.', 'err')
  say('agency-invite-msg', 'Creating agent…')
  const { answer, failure } = await callFunction('agency-email', { type: 'invite', firm_name, contact_name, email })
  if (!answer?.ok) return say('agency-invite-msg', `Couldn't invite: ${answer?.error || failure || 'unknown'}`, 'err')
  // The account exists even though the email failed, so this is a warning, and the steps below run
  // as after a full success.
  if (answer.unsent) {
    const remedy = 'Their account is there: “Remind KYC” in the list writes to them again.'
    say('agency-invite-msg', `${firm_name} is invited, but the email didn't leave: ${answer.unsent}. ${remedy}`, 'warn')
  } else say('agency-invite-msg', `✓ ${firm_name} invited — a login was emailed to ${email}.`, 'ok')
  // A failed invitation has returned above, so what was typed stays in the form for another try.
  form.reset()
  void logAdmin('agency_invited', 'agency', answer.user_id ?? '', firm_name)
  $('agi-firm')!.focus()
  await applications.load()
}
