import { busy } from '../../core/busy'
import { put, textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { whyUnsaved } from '../../core/failure'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { run } from '../../shell/areas'

/** However often it is sent, it is one message. */
let id = uuid()

/** Begins a thread with a business, which finds it under Support. */
export function startMessage(): void {
  const form = $<HTMLFormElement>('msgc-form')
  form?.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy(form.querySelector<HTMLElement>('.btn'), async () => {
      say('msgc-msg', 'Sending…')
      const { error } = await saveNew('messages', {
        id,
        type: 'support',
        client_id: textIn('msgc-client'),
        from_admin: true,
        name: 'Wrenfold',
        subject: textIn('msgc-subject').trim(),
        body: textIn('msgc-body').trim(),
        status: 'open',
      })
      if (error) return say('msgc-msg', whyUnsaved('message', error, 'Send to client'), 'err')
      id = uuid()
      say('msgc-msg', 'Message sent to client ✓', 'ok')
      for (const field of ['subject', 'body']) put(`msgc-${field}`, '')
      await run('initInbox')
    })
  })
}
