/*
 * Reads a support request with its replies, draws them as a conversation with a reply form, and
 * saves what is sent from it. `openThread` hands the form to `answer`, which stores the reply and
 * then has the thread read and drawn again. Unsent text lives in `begun`, outside the panel,
 * because a new drawing brings a new form. `asOperator` decides the side: which entries are
 * `mine`, whether the status can be switched, and whether a reply is also logged and mailed.
 */
import { logAdmin } from '../../business/audit'
import { notifyEmail } from '../../business/messages'
import { busy } from '../../core/busy'
import { APP_BASE, supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain, whyUnsaved } from '../../core/failure'
import { fmtDate, fmtTime } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup } from '../../core/html'
import { say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { saveNew } from '../../core/save-new'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'

export type Ticket = Database['public']['Tables']['messages']['Row']

const US = 'Wrenfold'

/** Replies that somebody has begun, by their thread: it may be closed, or another one read, before they are sent. */
const begun = new Map<string, string>()

/**
 * Shows a thread with its reply form, as long as it is the one that the panel's `data-thread` names: somebody may have
 * opened another meanwhile. The people who run the platform also close it and open it again.
 */
export async function openThread(
  id: string,
  panel: HTMLElement,
  asOperator: boolean,
  changed: () => unknown,
): Promise<void> {
  const [{ data: ticket, error: unread }, { data: replies, error }] = await Promise.all([
    supa.from('messages').select('*').eq('id', id).maybeSingle(),
    supa.from('message_replies').select('*').eq('message_id', id).order('created_at'),
  ])
  // Checked before errors are told too, so a late answer for a thread somebody has left neither
  // draws nor raises a toast.
  if (panel.dataset.thread !== id) return
  if (unread) return toast(`This request could not be opened: ${explain(unread.message)}`)
  // `maybeSingle` answers null without an error when no row matches; the panel is then hidden, and
  // a later thread that is found shows it again.
  panel.hidden = !ticket
  if (!ticket) return
  // `changed` runs after the new reading, even if that one stopped early because the panel has
  // moved on to another thread.
  const again = async () => {
    await openThread(id, panel, asOperator, changed)
    await changed()
  }
  const isClosed = ticket.status === 'closed'
  // In a thread that we began, the name at its head is ours.
  const sender = (!ticket.from_admin && ticket.name) || ''
  // If just the replies failed, `replies` is null: the request still shows, with the error below
  // it and a form that works. For names, a request by Ann labels her replies "Ann"; in a thread
  // begun by the platform `sender` is empty, so the other side's replies read "Customer" to an
  // operator and "You" to the customer.
  draw(
    panel,
    html`<header><h2${ticket.subject && html` data-no-tr`}>${ticket.subject || 'Message'}</h2>${
      asOperator
        ? html`<button type="button" class="btn quiet" data-status>${isClosed ? 'Reopen' : 'Mark closed'}</button>`
        : statusPill(ticket.status)
    }</header>
    <p class="note" data-meant="sender">From <span data-no-tr>${ticket.name || '—'}${ticket.email && ` <${ticket.email}>`}</span></p>
    <ol class="thread">
      ${bubble(ticket, ticket.from_admin ? US : sender || ticket.email || 'Customer', asOperator)}
      ${replies?.map((reply) => bubble(reply, reply.from_admin ? US : sender || (asOperator ? 'Customer' : 'You'), asOperator))}
    </ol>
    ${error && html`<p class="msg err">The replies could not be loaded. Open the request again to see them.</p>`}
    <form>
      <div class="field"><textarea rows="3" placeholder="Write a reply…" aria-label="Reply" required></textarea></div>
      <div class="acts"><button class="btn">Send reply</button></div>
      <p class="msg" role="status"></p>
    </form>`,
  )
  const status = panel.querySelector<HTMLElement>('[data-status]')
  status?.addEventListener('click', () =>
    busy(status, async () => {
      const next = isClosed ? 'open' : 'closed'
      // Asking for the `id` back makes the answer list the rows that were updated, which an update
      // alone would not tell.
      if (await hasChanged(supa.from('messages').update({ status: next }).eq('id', id).select('id'))) await again()
    }),
  )
  const form = panel.querySelector('form')!
  const field = form.querySelector('textarea')!
  // Puts back a reply begun earlier, also after a status change has redrawn the thread under it.
  field.value = begun.get(id) ?? ''
  field.addEventListener('input', () => begun.set(id, field.value))
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy(form.querySelector<HTMLElement>('.btn'), () => answer(form, ticket, asOperator, again))
  })
}

export function statusPill(status: string): Markup {
  return html`<span class="pill ${status === 'closed' ? 'paid' : 'unpaid'}">${status}</span>`
}

/**
 * An entry is `mine` when its side matches the viewer's: `from_admin` true is `mine` for any
 * operator, whoever wrote it, and false is `mine` for the customer.
 */
function bubble(
  { body, created_at, from_admin }: Pick<Ticket, 'body' | 'created_at' | 'from_admin'>,
  author: string,
  asOperator: boolean,
): Markup {
  return html`<li class="${from_admin === asOperator && 'mine'}"><small>${author} · ${fmtDate(created_at)} ${fmtTime(created_at)}</small><p data-no-tr>${body}</p></li>`
}

async function answer(
  form: HTMLFormElement,
  ticket: Ticket,
  asOperator: boolean,
  again: () => Promise<void>,
): Promise<void> {
  const line = form.querySelector('.msg')
  const field = form.querySelector('textarea')!
  const body = field.value.trim()
  const person = personOnDevice()
  // `required` lets a reply of mere spaces through; trimming leaves it empty, and it ends here
  // without a message.
  if (!body || !person) return
  say(line, 'Sending…')
  const row = { id: uuid(), message_id: ticket.id, author_id: person.id, from_admin: asOperator, body }
  const { error } = await saveNew('message_replies', row)
  // The field and `begun` are untouched so far, so a reply that failed can be sent again as it
  // stands.
  if (error) return say(line, whyUnsaved('reply', error, 'Send reply'), 'err')
  // They may have gone on writing.
  field.value = field.value.replace(body, '').trimStart()
  // Setting `value` from code fires no `input` event, so the rest is stored by hand, before
  // `again` fills the new form from it. If "Thanks" was sent and the field now holds "Thanks Also
  // this", "Also this" remains.
  begun.set(ticket.id, field.value)
  if (asOperator) {
    const { subject, name, email } = ticket
    // The reply is already saved, so neither the log nor the mail is waited for before the thread
    // is redrawn.
    void logAdmin('support_reply', 'message', ticket.id, subject || name || email || 'support thread')
    if (email) void notifyEmail(email, `Re: ${subject || 'Your support request'}`, replyMail(ticket, body))
  }
  await again()
}

function replyMail({ name, subject, client_id }: Ticket, body: string): Markup {
  // Who runs several businesses finds it in the one that asked. Visitors of the website have no portal.
  const place = `${APP_BASE}/app/dashboard.html?as=${client_id}#view-support`
  const way = client_id
    ? html`<a href="${place}">Log in to your portal</a> to view the conversation and reply.`
    : 'Reply to this email to answer.'
  return html`<p>Hi${name && ` ${name}`},</p>
<p>${US} replied to your support request <b>${subject}</b>:</p>
<p style="white-space:pre-wrap">${body}</p>
<p class="muted">${way}</p>`
}
