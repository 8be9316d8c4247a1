import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { put, textIn } from '../../core/controls'
import { explain } from '../../core/failure'
import { say } from '../../core/page'
import { onSubmit } from '../../core/submit'

/** Sends whoever can't get in a link to choose a new password. The form is in reset.html. */
export function startLoginReset(): void {
  onSubmit('admin-reset-form', send)
}

async function send(): Promise<void> {
  const email = textIn('admin-reset-email').trim()
  if (!email) return say('admin-reset-msg', "Enter the user's email.", 'err')
  say('admin-reset-msg', 'Sending…')
  // The service itself tells nobody whether there is such an account.
  const { data: waits, error: unread } = await supa.rpc('awaits_confirmation', { p_email: email })
  if (!unread && waits === null) return say('admin-reset-msg', 'There is no account with this address.', 'err')
  const redirectTo = `${window.location.origin}/app/reset.html`
  const { error } = await supa.auth.resetPasswordForEmail(email, { redirectTo })
  if (error) return say('admin-reset-msg', explain(error.message), 'err')
  say('admin-reset-msg', `✓ Reset link sent to ${email} — they set a new password from that email.`, 'ok')
  void logAdmin('reset_login', 'user', null, email)
  put('admin-reset-email', '')
}
