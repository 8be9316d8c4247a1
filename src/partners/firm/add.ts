/*
 * Sends the form for a new client to `spawn-client`, reports the outcome in `agc-msg` and has the
 * portfolio read again after a success.
 */
import { callFunction } from '../../core/functions'
import { say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { entered } from '../../shell/sign-in/fields'
import { portfolio } from './portfolio'

/** Makes a business for a client of the firm, together with its owner's login. */
export function startAdding(): void {
  onSubmit('agc-form', add)
}

async function add(form: HTMLFormElement): Promise<void> {
  const [business_name, owner_email, owner_name] = [entered('agc-biz'), entered('agc-email'), entered('agc-owner')]
  if (!business_name || !owner_email) return say('agc-msg', 'Business name and owner email are required.', 'err')
  say('agc-msg', 'Creating client…')
  const { answer, failure } = await callFunction('spawn-client', {
    business_name,
    owner_email,
    owner_name: owner_name || null,
  })
  // The function can refuse in its answer although the call went through, and its own words win.
  if (failure || answer?.ok === false) {
    return say('agc-msg', answer?.error || failure || "Couldn't create the client.", 'err')
  }
  // Only a success empties the form, so a refused entry can be corrected.
  form.reset()
  say('agc-msg', `✓ ${business_name} created — a sign-in invite was emailed to ${owner_email}.`, 'ok')
  await portfolio.load()
}
