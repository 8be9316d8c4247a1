import { supa } from '../../core/client'
import { pause } from '../../core/pause'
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
let listening: Promise<unknown> | undefined

/** Where the line can't be had, the counts don't wait for it. */
const PATIENCE = 2000

export function onFeed(listener: Listener): void {
  thread = listener
}

/**
 * Follows the person's channels live. Which rows arrive here is the backend's decision. What is read once somebody listens
 * needn't be read again.
 */
export function listen(): Promise<unknown> {
  return (listening ??= Promise.race([new Promise<void>(follow), pause(PATIENCE)]))
}

function follow(joined: () => void): void {
  const since = performance.now()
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
      joined()
      if (wasJoined || performance.now() - since > PATIENCE) loadChannelsSoon()
      if (wasJoined) thread?.again()
      wasJoined = true
    })
}
