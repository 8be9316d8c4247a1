/*
 * Draws the open conversation with its search and its writing line, and turns presses and keys
 * into calls on './conversation', which provides the messages and the sending. `body` draws the
 * bubbles and `foot` the writing line; `shown` wires the elements that `foot` made, so it has to
 * run once they are in the page. The buttons name their action in `data-do`, and the entries of
 * `respond` bear the same names. Text not yet sent lives in `drafts` by channel, from where `foot`
 * fills the input again.
 */
import { busy } from '../../core/busy'
import { downscalePhoto } from '../../core/device/photos'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtTime } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { showModal } from '../../core/modal'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { channelOf, chat } from './channels'
import {
  conversation,
  edit,
  forget,
  loadConversation,
  type Message,
  messages,
  remove,
  send,
  sendAgain,
} from './conversation'
import type { Screen } from './drawer'
import { holds, marked, noneFound } from './search'
import { unread } from './unread'

/** What somebody was writing when they left a conversation. */
const drafts = new Map<string, string>()

export const thread: Screen = {
  get title() {
    return channelOf(conversation.channel)?.display_name || 'Conversation'
  },
  isSearched: true,
  body(query) {
    if (conversation.state === 'loading') return html`<p class="empty">Loading…</p>`
    // The notice of a failed load stands alone when there are no messages, and above them when
    // some are held all the same.
    const lack = conversation.state === 'unread' && unread('This conversation')
    const all = messages()
    if (!all.length) return lack || html`<p class="empty">No messages yet — say hello</p>`
    const found = query ? all.filter(({ body }) => holds(body, query)) : all
    return found.length
      ? html`${lack}<ol>${found.map((message) => bubble(message, query))}</ol>`
      : noneFound('messages', query)
  },
  foot() {
    // Here neither the input nor the file field is drawn, which is why `shown` and `sendText`
    // allow for their absence.
    if (conversation.type === 'announce' && !chat.mayAnnounce) {
      return html`<p class="note">📣 Only the office can post announcements. You'll get every one here.</p>`
    }
    return html`<button type="button" class="btn quiet icon-only" id="chat-photo" data-do="photo" aria-label="Add photo" title="Send a photo"><i data-ic=camera></i></button>
      <textarea id="chat-input" rows="1" placeholder="Message…" aria-label="Message">${drafts.get(conversation.channel)}</textarea>
      <button type="button" class="btn icon-only" id="chat-send" data-do="send" aria-label="Send" title="Send"><i data-ic=send></i></button>
      <input type="file" id="chat-file" accept="image/*" capture="environment" hidden>`
  },
  shown() {
    const input = $<HTMLTextAreaElement>('chat-input')
    const file = $<HTMLInputElement>('chat-file')
    // Taken now, so that typing is kept for the channel this input was drawn for, even once
    // `conversation` has moved on.
    const { channel } = conversation
    input?.focus({ preventScroll: true })
    input?.addEventListener('input', () => drafts.set(channel, input.value))
    input?.addEventListener('keydown', (event) => {
      // Shift and Enter make a new line. While an input method is composing, as for Japanese,
      // Enter confirms the characters and mustn't send.
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return
      event.preventDefault()
      sendText()
    })
    file?.addEventListener('change', () => {
      const photo = file.files?.[0]
      // Emptied once the photo is taken from it: a browser reports no change when the same file is
      // chosen again, so a second try with that photo would do nothing.
      file.value = ''
      if (photo) void sendPhoto(photo)
    })
  },
  respond: {
    load: loadConversation,
    send: sendText,
    // The file field is hidden, so the camera button presses it.
    photo: () => $('chat-file')?.click(),
    again: sendAgain,
    forget,
    edit: change,
    delete: remove,
    view(id) {
      const photo = messages().find((message) => message.id === id)?.media_url
      showModal(
        html`<button type="button" id="chat-lightbox" data-cancel aria-label="Close photo"><img src="${photo}" alt="Photo"></button>`,
      )
    },
  },
}

function bubble(message: Message, query: string): Markup {
  const { id, mine, sender_name, body, media_url, edited_at, state } = message
  const written = message.written_at ?? message.created_at
  // One's own message without a `state` can be edited or deleted, the former only if it has text.
  // A failed or waiting one offers "Try again" and "Discard" instead.
  const isStored = mine && !state
  return html`<li data-id="${id}" class="${mine ? 'mine' : ''} ${state ?? ''}">
    ${!mine && html`<b data-no-tr>${sender_name}</b>`}
    ${media_url && html`<button type="button" data-do="view" aria-label="Open photo"><img src="${media_url}" alt="Photo"></button>`}
    ${body && html`<p data-no-tr>${marked(body, query)}</p>`}
    ${(state === 'failed' || state === 'waiting') && html`<p class="unsent ${state}" role="alert">${state === 'failed' ? 'Not sent.' : 'Not sent yet. It goes out as soon as there is a connection.'} <button type="button" data-do="again">Try again</button> <button type="button" data-do="forget">Discard</button></p>`}
    <small>${receipt(message)}
      ${isStored && body && html`<button type="button" data-do="edit" title="Edit message" aria-label="Edit message"><i data-ic=edit></i></button>`}
      ${isStored && html`<button type="button" data-do="delete" title="Delete message" aria-label="Delete message"><i data-ic=trash></i></button>`}
      ${edited_at && html`<span>edited</span>`} <time datetime="${written}">${fmtTime(written)}</time></small></li>`
}

/** "Sent" is what the backend has confirmed, "Read" what the other one had before them since. */
function receipt({ mine, state, created_at }: Message): Markup | false {
  if (state === 'sending') return html`<span>Sending…</span>`
  if (!mine || state || conversation.type !== 'direct') return false
  // Compared as points in time, since the same moment can be written with different offsets. With
  // `readAt` at 10:05, a message of 10:00 or 10:05 is "Read" and one of 10:06 is "Sent". Without
  // `readAt` it stays "Sent".
  const isRead = conversation.readAt && Date.parse(created_at!) <= Date.parse(conversation.readAt)
  return html`<span>${isRead ? '✓✓ Read' : '✓ Sent'}</span>`
}

function sendText(): void {
  const input = $<HTMLTextAreaElement>('chat-input')
  const text = input?.value.trim()
  if (!input || !text) return
  input.value = ''
  // Emptying the input by script fires no input event, so the draft has to be dropped here.
  // Otherwise `foot` would put the sent text back at the next drawing.
  drafts.delete(conversation.channel)
  input.focus({ preventScroll: true })
  void send(text)
}

async function sendPhoto(file: File): Promise<void> {
  // A phone takes a moment for a photo, and somebody may be in another conversation by then.
  const { channel } = conversation
  const photo = await busy($('chat-photo'), () => downscalePhoto(file))
  if (photo) await send('', photo, channel)
  else toast("Couldn't read that photo — try another.")
}

/**
 * The field starts with the text as `messages` has it, without the marks of a search. A message
 * that is no longer there gives an empty field.
 */
async function change(id: string): Promise<void> {
  const value = messages().find((message) => message.id === id)?.body ?? ''
  await openDialog({
    title: 'Edit message',
    fields: [{ name: 'body', label: 'Message', type: 'textarea', value, required: true }],
    async save({ body }) {
      // Without a fault nothing is returned; otherwise the dialog gets the sentence that explains
      // it.
      const fault = await edit(id, body)
      return fault && `Your message could not be changed: ${explain(fault)}`
    },
  })
}
