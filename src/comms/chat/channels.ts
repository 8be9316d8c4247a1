import { supa } from '../../core/client'
import type { Database } from '../../core/tables'

export type Channel = Database['public']['Functions']['chat_my_overview']['Returns'][number]

/** What the chat knows of whoever is signed in. */
export const chat = {
  me: '',
  /** The crew reads announcements, the office writes them. */
  mayAnnounce: false,
  channels: [] as Channel[],
  /** Settled when all of this has been read for the first time. */
  started: undefined as Promise<void> | undefined,
  /** Whether the channels are known. */
  state: 'loading' as 'loading' | 'ready' | 'unread',
  /** Whether somebody has this conversation before their eyes. */
  isWatched: (_channel: string): boolean => false,
}

const listeners: (() => void)[] = []
let begun = 0
let newest: Promise<void>
let coming: ReturnType<typeof setTimeout> | undefined

/** Runs whenever the channels or their counts may have changed. */
export function onChannels(listener: () => void): void {
  listeners.push(listener)
}

export function tellOfChannels(): void {
  for (const listener of listeners) listener()
}

/** Reads the person's channels. */
export function loadChannels(): Promise<void> {
  newest = readChannels()
  return newest
}

async function readChannels(): Promise<void> {
  clearTimeout(coming)
  coming = undefined
  const turn = ++begun
  const { data } = await supa.rpc('chat_my_overview')
  if (turn !== begun) return newest
  takeChannels(data)
}

/** What was known stays when nothing could be read. */
export function takeChannels(data: Channel[] | null | undefined): void {
  if (data) Object.assign(chat, { channels: data, state: 'ready' })
  else if (chat.state === 'loading') chat.state = 'unread'
  tellOfChannels()
}

/** A message reaches everybody at once: they must not all ask for their counts in the same moment. */
export function loadChannelsSoon(): void {
  coming ??= setTimeout(loadChannels, 100 + Math.random() * 900)
}

export function channelOf(id: string): Channel | undefined {
  return chat.channels.find((channel) => channel.id === id)
}

export function unreadTotal(): number {
  return chat.channels.reduce((total, { unread }) => total + (unread ?? 0), 0)
}

export const countText = (count: number) => (count > 99 ? '99+' : count > 0 ? String(count) : '')
