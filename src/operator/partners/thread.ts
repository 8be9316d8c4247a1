/*
 * Shows the conversation with one partner and sends the admin's replies. openThread draws the
 * panel first, because the message view draws into the log element inside it, and then opens that
 * view with the partner's id, which read receives. The view reads again every half minute. Marking
 * messages as read and sending a reply both call the changed callback, which the last openThread
 * left in the module.
 */
import { logAdmin } from '../../business/audit'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { firstOf, fmtDate, fmtTime } from '../../core/format'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { view } from '../../core/view'
import type { Thread } from './messages'

interface Message {
  id: string
  sender: string
  body: string
  created_at: string
  read_at: string | null
}

const LATEST = 200
const HALF_A_MINUTE = 30_000

/**
 * Does nothing until a thread is opened. There is one for the whole module, so opening another
 * thread replaces the callback.
 */
let changed: () => unknown = () => {}

const messages = view<Message[]>({
  id: 'affmsg-log',
  ofRecord: true,
  unread: "Couldn't load the messages.",
  every: HALF_A_MINUTE,
  // Sorted newest first so that the limit keeps the latest messages, then reversed for reading
  // downwards: of 250 messages, numbers 51 to 250 appear, oldest on top.
  async read(partner) {
    const { data, error } = await supa
      .from('affiliate_messages')
      .select('id, sender, body, created_at, read_at')
      .eq('affiliate_user_id', partner)
      .order('created_at', { ascending: false })
      .limit(LATEST)
    if (error) throw new Error(error.message)
    // Only unread messages from the partner count, so a repeated read with nothing new makes no
    // second call. It isn't awaited, and the messages appear without delay.
    if (data.some(({ sender, read_at }) => sender === 'affiliate' && !read_at)) void markRead(partner)
    return data.reverse()
  },
  draw(all, log) {
    const list = log.querySelector('ol')!
    // Measured before drawing, to compare afterwards: a list that grows from 900 to 960 pixels
    // scrolls to its end, while one that stays at 900 keeps its place.
    const before = list.scrollHeight
    draw(list, all.length ? html`${all.map(bubble)}` : html`<li>No messages yet.</li>`)
    // Who reads further up stays there while nothing new has come.
    if (list.scrollHeight !== before) list.scrollTop = list.scrollHeight
  },
})

/** Shows what was written to a partner and by them, with a reply box. */
export async function openThread({ id, affiliate_code, email }: Thread, again: () => unknown): Promise<void> {
  // Must be set before the view opens, as the first read may already mark messages and call it.
  changed = again
  const panel = $('affmsg-admin-thread')!
  draw(
    panel,
    html`<header><h2 data-no-tr>${affiliate_code || email}</h2></header>
    <div id="affmsg-log"><ol class="thread" tabindex="0" aria-label="Messages"><li>Loading…</li></ol></div>
    <form>
      <div class="field"><textarea rows="3" maxlength="4000" placeholder="Reply…" aria-label="Reply"></textarea></div>
      <div class="acts"><button class="btn">Send</button></div>
      <p class="msg" role="status"></p>
    </form>`,
  )
  const form = panel.querySelector('form')!
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy(form.querySelector<HTMLElement>('.btn'), () => answer(form, id))
  })
  panel.scrollIntoView({ block: 'nearest' })
  await messages.open(id)
}

function bubble({ sender, body, created_at }: Message) {
  const isOurs = sender === 'admin'
  return html`<li class="${isOurs && 'mine'}"><p data-no-tr>${body}</p><small>${isOurs ? 'You (admin)' : 'Partner'} · ${fmtDate(created_at)} ${fmtTime(created_at)}</small></li>`
}

async function markRead(partner: string): Promise<void> {
  await supa.rpc('admin_mark_affiliate_thread_read', { p_affiliate_user_id: partner })
  await changed()
}

/**
 * A reply of nothing but spaces ends here silently. The field is emptied only after the save
 * succeeded, so a failed reply stays there to be sent again.
 */
async function answer(form: HTMLFormElement, partner: string): Promise<void> {
  const line = form.querySelector('.msg')
  const field = form.querySelector('textarea')!
  const body = field.value.trim()
  if (!body) return
  say(line)
  const row = { id: uuid(), affiliate_user_id: partner, sender: 'admin', body }
  const { error } = await saveNew('affiliate_messages', row)
  if (error) return say(line, `Couldn't send: ${explain(error.message)}`, 'err')
  field.value = ''
  void logAdmin('affiliate_message_reply', 'affiliate_messages', partner, firstOf(body, 120))
  // The reply shows up by reading the thread again, not by adding it to the list here.
  await Promise.all([messages.load(), changed()])
}
