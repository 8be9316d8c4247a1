import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { updateSyncBadge } from '../../core/sync/badges'
import { ownWaiting } from '../../core/sync/reads'
import { sendWaiting } from '../../core/sync/replay'
import { ZBQ } from '../../core/sync/store'
import { qCall } from '../../core/sync/write'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { channelOf, chat, loadChannels, tellOfChannels } from './channels'
import { onFeed, type StoredMessage } from './feed'

const SHOWN = 80
const NO_PHOTOS = /function|does not exist|schema cache|p_media_url/i

type Stored = Database['public']['Functions']['chat_thread']['Returns'][number]
/** One on its way is held here until the backend has said that it is stored. `waiting`: it lies on the device until there is signal. */
export type Message = Stored & { channel?: string; state?: 'sending' | 'waiting' | 'failed' }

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
chat.isWatched = (channel) => conversation.isWatched && channel === conversation.channel
let stored: Stored[] = []
let unsent: Message[] = []
/** What the live feed has told since the conversation was last asked for: the answer may be from before. */
let news: StoredMessage[] = []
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
  const since: StoredMessage[] = []
  news = since
  // Read before the backend is asked: what is sent meanwhile is then in one of both.
  const waiting = await waitingIn(channel)
  const [thread, members] = await Promise.all([
    supa.rpc('chat_thread', { p_channel: channel, p_limit: SHOWN }),
    type === 'direct' ? supa.from('chat_members').select('user_id, last_read_at').eq('channel_id', channel) : null,
  ])
  // Of several at once the one that began last stays.
  if (channel !== conversation.channel || news !== since) return
  unsent = [...unsent.filter(({ state }) => state !== 'waiting'), ...waiting]
  const other = members?.data?.find(({ user_id }) => user_id !== chat.me)
  if (other) conversation.readAt = other.last_read_at
  if (thread.data) {
    stored = thread.data
    for (const row of news) take(row)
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

/** What this device keeps until there is signal, also when the page was closed meanwhile. */
async function waitingIn(channel: string): Promise<Message[]> {
  const calls = (await ownWaiting()).filter(
    ({ table, payload }) => table === 'chat_send' && payload.p_channel === channel,
  )
  const isOnItsWay = (id: string) => unsent.some((message) => message.id === id && message.state === 'sending')
  return calls.flatMap(({ payload: { p_id, p_body, p_media_url, p_at } }) =>
    isOnItsWay(p_id)
      ? []
      : ownMessage({
          id: p_id,
          channel,
          body: p_body,
          media_url: p_media_url ?? null,
          created_at: p_at,
          state: 'waiting',
        }),
  )
}

type Written = Pick<Message, 'id' | 'body' | 'media_url' | 'created_at'> & Required<Pick<Message, 'channel' | 'state'>>

function ownMessage(written: Written): Message {
  return { ...written, sender: chat.me, sender_name: 'You', edited_at: null, written_at: null, mine: true }
}

/** Shows the message at once; whether it was sent is for the backend to say. */
export async function send(body: string, photo: string | null = null, channel = conversation.channel): Promise<void> {
  const created_at = new Date().toISOString()
  const message = ownMessage({ id: uuid(), channel, body, media_url: photo, created_at, state: 'sending' })
  unsent.push(message)
  await deliver(message)
}

export async function sendAgain(id: string): Promise<void> {
  const message = unsent.find((one) => one.id === id)
  if (message?.state === 'waiting') await sendWaiting()
  else if (message) await deliver(message)
}

async function deliver(message: Message): Promise<void> {
  const { id, channel, body, media_url, created_at } = message
  message.state = 'sending'
  changed()
  const details = {
    p_channel: channel,
    p_body: body,
    p_id: id,
    p_at: created_at,
    ...(media_url && { p_media_url: media_url }),
  }
  const { error, queued } = await qCall('chat_send', details, `chat ${channel}`)
  // The live feed may have brought it before the answer came, or in place of one that was lost.
  if (!unsent.includes(message)) return
  if (queued) message.state = 'waiting'
  else if (!error) keep(message)
  else if (media_url) {
    void forget(id)
    toast(
      NO_PHOTOS.test(error.message)
        ? "Photo sharing isn't enabled yet — ask your admin to run the chat update."
        : "Couldn't send the photo — try again.",
    )
  } else {
    message.state = 'failed'
    toast(`Your message was not sent: ${explain(error.message)}`)
  }
  changed()
  await loadChannels()
}

/** A message that could not be sent is given up. */
export async function forget(id: string): Promise<void> {
  unsent = unsent.filter((message) => message.id !== id)
  changed()
  for (const { id: call, payload } of await ownWaiting()) if (payload.p_id === id) await ZBQ.remove(call)
  await updateSyncBadge()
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

/** Puts what the live feed tells of a message into the open conversation. */
function take(row: StoredMessage): void {
  const known = stored.some(({ id }) => id === row.id)
  if (row.deleted_at) stored = stored.filter(({ id }) => id !== row.id)
  else if (known || !row.edited_at) keep({ ...row, sender_name: nameOf(row.sender), mine: row.sender === chat.me })
}

onFeed({
  async message(row) {
    if (row.channel_id !== conversation.channel) return
    news.push(row)
    if (conversation.state !== 'ready') return
    const known = stored.some(({ id }) => id === row.id)
    take(row)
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
window.addEventListener('wrenfold:synced', loadConversation)

/** Rows of the live feed name people by their ids. */
function nameOf(sender: string): string {
  const known = stored.find((message) => message.sender === sender)?.sender_name
  if (known || conversation.type === 'direct') return known ?? channelOf(conversation.channel)?.display_name ?? ''
  void loadConversation()
  return ''
}
