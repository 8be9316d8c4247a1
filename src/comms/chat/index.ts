import { actingFor, supa } from '../../core/client'
import { publish } from '../../core/namespace'
import { personOnDevice } from '../../core/person'
import { wireOfflineSync } from '../../core/sync/replay'
import { toast } from '../../core/toast'
import { chat, loadChannels } from './channels'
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
export function initChat(person?: { id: string } | null): Promise<void> | undefined {
  if (!supa || !person?.id) return
  chat.me = person.id
  // Messages may have waited here since the page was last open.
  wireOfflineSync()
  addLauncher(
    () => withDrawer(({ toggle }) => toggle()),
    () => withDrawer(({ open }) => open()),
  )
  chat.started = start(person.id)
  return chat.started
}

async function start(me: string): Promise<void> {
  const { data: profile, error } = await supa.from('profiles').select('employer, role').eq('id', me).maybeSingle()
  // Without a signal, somebody of the office would be kept from announcing anything for as long as the page is open.
  if (error) setTimeout(start, CHECK_EVERY, me)
  chat.mayAnnounce = ['client', 'staff', 'super_admin'].includes(profile?.role ?? '')
  const own = profile?.employer ?? me
  const business = actingFor(window.location.search) ?? own
  if (profile && (business === own || (await owns(me, business)))) {
    await supa.rpc('chat_ensure_announce', { p_emp: business })
  }
  await loadChannels()
  listen()
  clearInterval(checks)
  checks = setInterval(loadChannels, CHECK_EVERY)
}

/** Agents and operators look after businesses whose announcements are not for them. */
async function owns(me: string, business: string): Promise<boolean> {
  const { data } = await supa.from('owner_accounts').select('client_id').eq('owner_user', me).eq('client_id', business)
  return Boolean(data?.length)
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
