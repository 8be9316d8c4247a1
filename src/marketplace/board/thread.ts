import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { say } from '../../core/page'
import type { Message } from './records'

/** What was read of a conversation: nothing yet, its messages, or why there are none. */
export type Talk = { messages: Message[] } | { fault: string } | undefined

/** What somebody has typed and not sent, by connection. It keeps its id, so that sent twice it is one message. */
const drafts = new Map<string, { id: string; text: string }>()

export async function readTalk(connection: string): Promise<Talk> {
  const { data, error } = await supa.rpc('marketplace_thread', { p_connection: connection })
  return error ? { fault: explain(error.message) } : { messages: data }
}

export function thread(connection: string, talk: Talk): Markup {
  if (!talk) return html`<p class="note">Loading the conversation…</p>`
  if ('fault' in talk)
    return html`<p class="msg err">The conversation could not be loaded: ${talk.fault} <button type="button" class="mini" data-read-again>Try again</button></p>`
  return html`${
    talk.messages.length
      ? html`<ol class="thread">${talk.messages.map(
          ({ sender, body, created_at }) =>
            html`<li class="${sender === 'contractor' && 'mine'}"><p data-no-tr>${body}</p><small>${timeOf(created_at)}</small></li>`,
        )}</ol>`
      : html`<p class="note">No messages yet. Say hello, ask what you need to quote properly, and agree the next step before anyone books a visit.</p>`
  }
  <div class="write"><input value="${drafts.get(connection)?.text}" placeholder="Write a message…" aria-label="Message" maxlength="5000" data-draft autocomplete="off">
    <button type="button" class="btn" data-do="send">Send</button></div>
  <p class="msg" role="alert"></p>`
}

/** 2026-03-01 04:30, by the reader's clock. */
function timeOf(moment: string): string {
  const at = new Date(moment)
  return `${today10(at)} ${at.toTimeString().slice(0, 5)}`
}

export function keepDraft(connection: string, text: string): void {
  drafts.set(connection, { id: drafts.get(connection)?.id ?? uuid(), text })
}

/** Answers whether something was sent. What couldn't be sent stays in the field. */
export async function send(connection: string, button: HTMLElement): Promise<boolean> {
  const draft = drafts.get(connection)
  if (!draft?.text.trim()) return false
  const { error } = await supa.rpc('marketplace_send', {
    p_connection: connection,
    p_body: draft.text.trim(),
    p_id: draft.id,
  })
  if (error) {
    say(button.parentElement!.nextElementSibling, explain(error.message), 'err')
    return false
  }
  if (drafts.get(connection) === draft) drafts.delete(connection)
  return true
}
