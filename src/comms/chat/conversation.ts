import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { isConnectionLost } from '../../core/failure'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { channelOf, chat, loadChannels, tellOfChannels } from './channels'
import { onFeed } from './feed'

const SHOWN = 80
const NO_PHOTOS = /function|does not exist|schema cache|p_media_url/i

type Stored = Database['public']['Functions']['chat_thread']['Returns'][number]
/** One on its way is held here until the backend has said that it is stored. */
export type Message = Stored & { channel?: string; state?: 'sending' | 'failed' }

/** The conversation that is open. */
export const conversation = {
  channel: '',
  type: '',
  state: 'loading' as 'loading' | 'ready' | 'unread',
  /** Somebody has it before their eyes. */
  isWatched: false,
  /** When the other one of two people last looked. */
  readAt: null as string | null,
}
let stored: Stored[] = []
let unsent: Message[] = []
let changed = () => {}

export function onConversation(listener: () => void): void {
  changed = listener
}

export function messages(): Message[] {
  return [...stored, ...unsent.filter(({ channel }) => channel === conversation.channel)]
}

export async function openConversation(channel: string): Promise<void> {
  Object.assign(conversation, { channel, type: channelOf(channel)?.type ?? '', state: 'loading', readAt: null })
  stored = []
  await loadConversation()
}

export function leaveConversation(): void {
  conversation.channel = ''
}

export async function loadConversation(): Promise<void> {
  const { channel, type } = conversation
  if (!channel) return
  const [thread, members] = await Promise.all([
    supa.rpc('chat_thread', { p_channel: channel, p_limit: SHOWN }),
    type === 'direct' ? supa.from('chat_members').select('user_id, last_read_at').eq('channel_id', channel) : null,
  ])
  if (channel !== conversation.channel) return
  const other = members?.data?.find(({ user_id }) => user_id !== chat.me)
  if (other) conversation.readAt = other.last_read_at
  if (thread.data) {
    stored = thread.data
    unsent = unsent.filter(({ id }) => !stored.some((message) => message.id === id))
    conversation.state = 'ready'
  } else if (conversation.state === 'loading') conversation.state = 'unread'
  changed()
  if (thread.data) await markRead()
}

/** What arrives while the drawer is closed or the tab is hidden has been read by nobody. */
export async function markRead(): Promise<void> {
  const { channel, isWatched, state } = conversation
  if (!channel || !isWatched || state !== 'ready' || document.hidden) return
  const row = channelOf(channel)
  if (row) row.unread = 0
  tellOfChannels()
  await supa.rpc('chat_mark_read', { p_channel: channel })
}

/** Shows the message at once; whether it was sent is for the backend to say. */
export async function send(body: string, photo: string | null = null): Promise<void> {
  const message: Message = {
    id: uuid(),
    channel: conversation.channel,
    state: 'sending',
    sender: chat.me,
    sender_name: 'You',
    body,
    media_url: photo,
    created_at: new Date().toISOString(),
    edited_at: null,
    mine: true,
  }
  unsent.push(message)
  await deliver(message)
}

export async function sendAgain(id: string): Promise<void> {
  const message = unsent.find((one) => one.id === id)
  if (message) await deliver(message)
}

async function deliver(message: Message): Promise<void> {
  const { id, channel, body, media_url } = message
  message.state = 'sending'
  changed()
  const { error } = await supa.rpc('chat_send', {
    p_channel: channel!,
    p_body: body,
    p_id: id,
    ...(media_url && { p_media_url: media_url }),
  })
  // The live feed may have brought it before the answer came, or in place of one that was lost.
  if (!unsent.includes(message)) return
  if (!error) keep(message)
  else if (media_url && !isConnectionLost(error.message)) {
    const lacking = error.code === 'PGRST202' || NO_PHOTOS.test(error.message)
    forget(id)
    toast(
      lacking
        ? "Photo sharing isn't enabled yet — ask your admin to run the chat update."
        : "Couldn't send the photo — try again.",
    )
  } else message.state = 'failed'
  changed()
  await loadChannels()
}

/** A message that could not be sent is given up. */
export function forget(id: string): void {
  unsent = unsent.filter((message) => message.id !== id)
  changed()
}

/** Answers what went wrong, or nothing. */
export async function edit(id: string, body: string): Promise<string | undefined> {
  const { error } = await supa.rpc('chat_edit_message', { p_id: id, p_body: body })
  const message = stored.find((one) => one.id === id)
  if (!error && message) keep({ ...message, body: body.trim(), edited_at: new Date().toISOString() })
  changed()
  return error?.message
}

export async function remove(id: string): Promise<void> {
  stored = stored.filter((message) => message.id !== id)
  changed()
  const { error } = await supa.rpc('chat_delete_message', { p_id: id })
  if (error) {
    toast("Your message couldn't be deleted — try again.")
    await loadConversation()
  }
  await loadChannels()
}

/** Puts a stored message into the open conversation, or renews it there. */
function keep({ state, channel = conversation.channel, ...message }: Message): void {
  unsent = unsent.filter(({ id }) => id !== message.id)
  if (channel !== conversation.channel) return
  const place = stored.findIndex(({ id }) => id === message.id)
  stored = place < 0 ? [...stored, message] : stored.with(place, message)
}

onFeed({
  async message(row) {
    if (row.channel_id !== conversation.channel || conversation.state !== 'ready') return
    const known = stored.some(({ id }) => id === row.id)
    if (row.deleted_at) stored = stored.filter(({ id }) => id !== row.id)
    else if (known || !row.edited_at) keep({ ...row, sender_name: nameOf(row.sender), mine: row.sender === chat.me })
    changed()
    if (!known && row.sender !== chat.me) await markRead()
  },
  membership({ channel_id, user_id, last_read_at }) {
    if (channel_id !== conversation.channel || conversation.type !== 'direct' || user_id === chat.me) return
    conversation.readAt = last_read_at
    changed()
  },
  again: loadConversation,
})
document.addEventListener('visibilitychange', markRead)
window.addEventListener('online', () => conversation.state === 'unread' && loadConversation())

/** Rows of the live feed name people by their ids. */
function nameOf(sender: string): string {
  const known = stored.find((message) => message.sender === sender)?.sender_name
  if (known || conversation.type === 'direct') return known ?? channelOf(conversation.channel)?.display_name ?? ''
  void loadConversation()
  return ''
}
