import { supa } from '../../core/client'
import type { Database } from '../../core/tables'
import { chat, loadChannelsSoon } from './channels'

type Rows = Database['public']['Tables']
export type StoredMessage = Rows['chat_messages']['Row']
export type Membership = Rows['chat_members']['Row']

/** The open conversation, which takes what arrives for it. */
interface Listener {
  message(row: StoredMessage): void
  membership(row: Membership): void
  /** The line was down: something may have been missed. */
  again(): void
}
let thread: Listener | undefined
let isListening = false

export function onFeed(listener: Listener): void {
  thread = listener
}

/** Follows the person's channels live. Which rows arrive here is the backend's decision. */
export function listen(): void {
  if (isListening) return
  isListening = true
  const changed = { schema: 'public', table: 'chat_messages' } as const
  const heard = ({ new: row }: { new: StoredMessage }) => {
    thread?.message(row)
    loadChannelsSoon()
  }
  let wasJoined = false
  supa
    .channel(`chat-${chat.me}`)
    .on<StoredMessage>('postgres_changes', { event: 'INSERT', ...changed }, heard)
    .on<StoredMessage>('postgres_changes', { event: 'UPDATE', ...changed }, heard)
    .on<Membership>(
      'postgres_changes',
      { event: 'UPDATE', schema: 'public', table: 'chat_members' },
      ({ new: row }) => {
        thread?.membership(row)
        // Read in another tab or on the phone.
        if (row.user_id === chat.me) loadChannelsSoon()
      },
    )
    .subscribe((status) => {
      if (status !== 'SUBSCRIBED') return
      loadChannelsSoon()
      if (wasJoined) thread?.again()
      wasJoined = true
    })
}
