import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { say } from '../../core/page'
import { view } from '../../core/view'
import type { Message } from './records'

/** What somebody has typed and not sent, by connection. Each text has an id, so that sent twice it is one message. */
const drafts = new Map<string, { id: string; text: string }>()

/** What a business and a homeowner said to each other. The field lies outside, so that an answer shows while somebody writes. */
const talk = view<Message[]>({
  id: 'mkt-talk',
  ofRecord: true,
  unread: 'The conversation could not be loaded.',
  async read(p_connection) {
    const { data } = await supa.rpc('marketplace_thread', { p_connection }).throwOnError()
    return data
  },
  draw(messages, element) {
    const list = html`<ol class="thread" tabindex="0" aria-label="Messages">${messages.map(bubble)}</ol>`
    draw(element, messages.length ? list : none)
    const said = element.firstElementChild!
    said.scrollTop = said.scrollHeight
  },
  blank: (element) => element.replaceChildren(),
})

const none = html`<p class="note">No messages yet. Say hello, ask what you need to quote properly, and agree the next step before anyone books a visit.</p>`

const bubble = ({ sender, body, created_at }: Message) =>
  html`<li class="${sender === 'contractor' && 'mine'}"><p data-no-tr>${body}</p><small>${timeOf(created_at)}</small></li>`

/** 2026-03-01 04:30, by the reader's clock. */
function timeOf(moment: string): string {
  const at = new Date(moment)
  return `${today10(at)} ${at.toTimeString().slice(0, 5)}`
}

export const thread = (
  connection: string,
): Markup => html`<div id="mkt-talk"><p class="note">Loading the conversation…</p></div>
  <div class="write"><input value="${drafts.get(connection)?.text}" placeholder="Write a message…" aria-label="Message" maxlength="5000" data-draft autocomplete="off">
    <button type="button" class="btn" data-do="send">Send</button></div>
  <p class="msg" role="alert"></p>`

/** Fills the thread of a connection once its page is drawn. */
export function readTalk(connection: string): void {
  if (talk.business === connection) talk.redraw()
  void talk.open(connection)
}

export function keepDraft(connection: string, text: string): void {
  drafts.set(connection, { id: uuid(), text })
}

/** What couldn't be sent stays in the field. */
export async function send(connection: string, button: HTMLElement): Promise<void> {
  const draft = drafts.get(connection)
  if (!draft?.text.trim()) return
  const line = button.parentElement!.nextElementSibling
  say(line)
  const { error } = await supa.rpc('marketplace_send', {
    p_connection: connection,
    p_body: draft.text.trim(),
    p_id: draft.id,
  })
  if (error) return say(line, explain(error.message), 'err')
  // They may have gone on writing.
  const more = drafts.get(connection)!.text.replace(draft.text, '').trimStart()
  keepDraft(connection, more)
  const field = document.querySelector<HTMLInputElement>(`[data-id="${connection}"] [data-draft]`)
  if (field) Object.assign(field, { defaultValue: '', value: more }).focus()
  await talk.load()
}
