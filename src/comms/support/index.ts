/*
 * Connects the support form and the message lists with the page. `initSupport` serves a business:
 * it wires the form for a new request and opens the list of its own ones. `initInbox` opens the
 * two lists of the operators, website contacts and support requests. A submitted request is stored
 * first; then a mail tells the support address, the form is emptied and the list is read again.
 */
import { notifyEmail } from '../../business/messages'
import { busy } from '../../core/busy'
import { SUPPORT_EMAIL, supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { whyUnsaved } from '../../core/failure'
import { html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { saveNew } from '../../core/save-new'
import { whenShown } from '../../core/view'
import { threads } from './list'

declare module '../../core/namespace' {
  interface Namespace {
    initSupport?: typeof initSupport
    initInbox?: typeof initInbox
  }
}

/**
 * Shares its view and list ids with the second of `inboxes`, but opens a thread in `sup-detail`
 * instead of `support-detail`. The last argument makes it read the requests of one business.
 */
const requests = threads('support', { view: 'view-support', list: 'support-list', detail: 'sup-detail' }, false)
const inboxes = [
  threads('contact', { view: 'view-contact', list: 'contact-list', detail: 'contact-detail' }, true),
  threads('support', { view: 'view-support', list: 'support-list', detail: 'support-detail' }, true),
]

publish({ initSupport, initInbox })
// The address is looked up when the form is shown, not when this module loads.
whenShown('sup-new-form', (id) => initSupport({ id, email: personOnDevice()?.email }))

/** The requests of a business, and the form for a new one. */
async function initSupport(business: { id: string; email?: string }): Promise<void> {
  const form = $<HTMLFormElement>('sup-new-form')
  if (!form) return
  // Asked for once as the form is set up. A submit awaits that same promise, so an early press
  // waits for the name and a later one has it at once. Without a profile the name is empty.
  const profile = supa.from('profiles').select('full_name, business').eq('id', business.id).maybeSingle()
  const name = profile.then(({ data }) => data?.full_name || data?.business || '')
  // Assigned instead of added as a listener: a second call replaces the handler, where two
  // handlers would store a request twice.
  form.onsubmit = (event) => {
    event.preventDefault()
    void busy(form.querySelector<HTMLElement>('.btn'), async () => {
      const subject = $<HTMLInputElement>('sup-subject')!.value.trim()
      const body = $<HTMLTextAreaElement>('sup-body')!.value.trim()
      const sender = { name: await name, email: business.email ?? null }
      say('support-msg', 'Sending…')
      const ticket = { id: uuid(), type: 'support', client_id: business.id, ...sender, subject, body, status: 'open' }
      const { error } = await saveNew('messages', ticket)
      // Leaving here keeps what was written in the form, and no mail goes out for a request that
      // wasn't saved.
      if (error) return say('support-msg', whyUnsaved('request', error, 'Send request'), 'err')
      say('support-msg', "Sent ✓ — we'll reply here.", 'ok')
      const title = `New support ticket: ${subject || '(no subject)'}`
      // Not awaited, since the request is stored by now: the form and the list needn't wait for
      // the mail.
      void notifyEmail(SUPPORT_EMAIL, title, ticketMail(sender, subject, body), sender.email)
      form.reset()
      await requests.load()
    })
  }
  await requests.open(business.id)
}

/** What came in through the website, and the requests of every business, for the people who run the platform. */
export async function initInbox(): Promise<void> {
  // Both lists are made for operators and filter by type alone, so no business has to be named.
  await Promise.all(inboxes.map((inbox) => inbox.open('')))
}

function ticketMail({ name, email }: { name: string; email: string | null }, subject: string, body: string): Markup {
  // Without a name the address takes its place and follows again in brackets; without either it
  // says "a client".
  return html`<p>New support message from <b>${name || email || 'a client'}</b>${email && ` (${email})`}:</p>
<h3>${subject}</h3>
<p style="white-space:pre-wrap">${body}</p>
<p class="muted">Open the admin Support inbox to reply.</p>`
}
