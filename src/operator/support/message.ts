/*
 * Sends a support message from the operator's form to the client chosen there. The submit handler
 * checks the texts, saves one open message marked as coming from the admin, and then runs
 * `initInbox`.
 */
import { put, textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { whyUnsaved } from '../../core/failure'
import { say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { onSubmit } from '../../core/submit'
import { run } from '../../shell/areas'

/** Begins a thread with a business, which finds it under Support. */
export function startMessage(): void {
  onSubmit('msgc-form', send)
}

async function send(): Promise<void> {
  const subject = textIn('msgc-subject').trim()
  const body = textIn('msgc-body').trim()
  // Both texts are trimmed before this check, so spaces alone count as empty and nothing is saved.
  if (!subject || !body) return say('msgc-msg', 'Write a subject and a message.', 'err')
  say('msgc-msg', 'Sending…')
  const from = { from_admin: true, name: 'Wrenfold' }
  const message = {
    id: uuid(),
    type: 'support',
    client_id: textIn('msgc-client'),
    ...from,
    subject,
    body,
    status: 'open',
  }
  const { error } = await saveNew('messages', message)
  // A failure ends the function before the fields are emptied, so subject and body stay for
  // another try.
  if (error) return say('msgc-msg', whyUnsaved('message', error, 'Send to client'), 'err')
  say('msgc-msg', 'Message sent to client ✓', 'ok')
  for (const field of ['subject', 'body']) put(`msgc-${field}`, '')
  await run('initInbox')
}
