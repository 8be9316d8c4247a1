import { actingFor, supa } from '../../core/client'
import { publish } from '../../core/namespace'
import { personOnDevice } from '../../core/person'
import { wireOfflineSync } from '../../core/sync/replay'
import { toast } from '../../core/toast'
import { type Channel, chat, loadChannels, takeChannels } from './channels'
import { listen } from './feed'
import { addLauncher } from './launcher'

declare module '../../core/namespace' {
  interface Namespace {
    initChat?: typeof initChat
    openChatChannel?: typeof openChatChannel
    openChatDM?: (person: string) => unknown
    openChatJob?: (job: string) => unknown
  }
}

const CHECK_EVERY = 60_000
let checks: ReturnType<typeof setInterval> | undefined

publish({ initChat, openChatChannel, openChatDM, openChatJob })
if (supa) {
  document.addEventListener('click', followMark, true)
  void initChat(personOnDevice())
}

/** Starts the chat for whoever is signed in. Its drawer is fetched when somebody opens it. */
function initChat(person?: { id: string } | null): Promise<void> | undefined {
  if (!supa || !person?.id) return
  chat.me = person.id
  // Messages may have waited here since the page was last open.
  wireOfflineSync()
  addLauncher(
    () => withDrawer(({ toggle }) => toggle()),
    () => withDrawer(({ open }) => open()),
  )
  chat.started = start()
  return chat.started
}

async function start(): Promise<void> {
  await listen()
  const { data, error } = await supa.rpc('chat_start', { p_business: actingFor(window.location.search) })
  // Without a signal, somebody of the office would be kept from announcing anything for as long as the page is open.
  if (error) setTimeout(start, CHECK_EVERY)
  else chat.mayAnnounce = (data as { may_announce: boolean }).may_announce
  takeChannels((data as { channels: Channel[] } | null)?.channels)
  clearInterval(checks)
  checks = setInterval(loadChannels, CHECK_EVERY)
}

export function openChatChannel(channel: string): void {
  if (chat.me && channel) void withDrawer(({ openChannel }) => openChannel(channel))
}

export function openChatDM(person: string): void {
  if (chat.me && person) void withDrawer(({ openWith }) => openWith({ person }))
}

export function openChatJob(job: string): void {
  if (chat.me && job) void withDrawer(({ openWith }) => openWith({ job }))
}

async function withDrawer(act: (drawer: typeof import('./drawer')) => unknown): Promise<void> {
  const drawer = await import('./drawer').catch(() => null)
  if (drawer) await act(drawer)
  else toast('Your messages could not be opened. Check your connection, then reload the page.')
}

/** Any button of a page leads to a conversation by naming the person or the job. */
function followMark(event: Event): void {
  const mark = (event.target as Element).closest?.<HTMLElement>('[data-chat-dm], [data-chat-job]')
  if (!mark) return
  event.preventDefault()
  event.stopPropagation()
  if (mark.dataset.chatDm) openChatDM(mark.dataset.chatDm)
  else openChatJob(mark.dataset.chatJob!)
}
