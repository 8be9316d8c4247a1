/*
 * Mails a new confirmation link to an address typed by an admin. send first asks the database
 * whether the account is still waiting, so that it can say why no mail would go out, and only then
 * calls the service. The field is emptied and the request logged only after a success.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { put, textIn } from '../../core/controls'
import { explain } from '../../core/failure'
import { say } from '../../core/page'
import { onSubmit } from '../../core/submit'

/** Sends somebody once more the mail by which they confirm their address. */
export function startConfirmation(): void {
  onSubmit('admin-confirm-form', send)
}

async function send(): Promise<void> {
  const email = textIn('admin-confirm-email').trim()
  if (!email) return say('admin-confirm-msg', "Enter the user's email.", 'err')
  say('admin-confirm-msg', 'Sending…')
  // The service itself tells nobody whether there is such an account.
  const { data: waits, error: unread } = await supa.rpc('awaits_confirmation', { p_email: email })
  // waits has three answers: null without an account, false once confirmed, true while waiting. If
  // the question itself fails, the mail is tried all the same, and an error from resend is shown
  // instead.
  if (!unread && !waits) {
    const reason = waits === null ? 'There is no account with this address.' : 'This address is already confirmed.'
    return say('admin-confirm-msg', reason, 'err')
  }
  const { error } = await supa.auth.resend({ type: 'signup', email })
  if (error) {
    // Only messages that point to the confirmation itself get the hint. One about too many
    // requests, say, is shown without it.
    const hint = /confirm|already|not allowed/i.test(error.message)
      ? ' — enable ‘Confirm email’ in Supabase Auth, or the account may already be confirmed.'
      : ''
    return say('admin-confirm-msg', (explain(error.message) || "Couldn't send confirmation.") + hint, 'err')
  }
  say('admin-confirm-msg', `✓ Confirmation email sent to ${email}.`, 'ok')
  void logAdmin('request_email_confirm', 'user', null, email)
  put('admin-confirm-email', '')
}
