import { busy } from '../../core/busy'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { channelWith, loadPeople, people } from './begin'
import { channelOf, chat, loadChannels, onChannels } from './channels'
import { conversation, leaveConversation, onConversation, openConversation } from './conversation'
import { list } from './list'
import { thread } from './thread'

/** What the drawer shows: the conversations, the people to write to, or one conversation. */
export interface Screen {
  title: string
  /** The first one has no way back. */
  isFirst?: boolean
  isSearched: boolean
  body(query: string): Markup
  foot(): Markup
  /** What its buttons do, by their `data-do`, with the `data-id` they stand in. The id of a channel opens that. */
  respond: Record<string, (id: string) => unknown>
  /** Runs when it has been drawn into the drawer. */
  shown?(): void
}

let screen: Screen = list
let query = ''
/** Counts where the person goes. */
let steps = 0
const drawer = build()
const part = (id: string) => $(id)!
const isOpen = () => drawer.classList.contains('open')

onChannels(() => isOpen() && screen === list && redraw())
onConversation(() => screen === thread && redraw())

/** Opens the drawer where it was closed: in a conversation, or in the list of them. */
export async function open(): Promise<void> {
  if (conversation.channel) return openChannel(conversation.channel)
  slide(true)
  show(list)
}

export function toggle(): Promise<void> | void {
  return isOpen() ? close() : open()
}

export async function openChannel(channel: string): Promise<void> {
  slide(true)
  if (!channelOf(channel)) {
    redraw()
    const isHere = stay()
    // A push message leads here before the page knows anything of the chat.
    await chat.started
    if (!channelOf(channel)) await loadChannels()
    if (!isHere()) return
  }
  const read = openConversation(channel)
  show(thread)
  await read
}

/** Opens the conversation with a person or of a job's crew, which is made when there is none yet. */
export async function openWith(other: { person: string } | { job: string }): Promise<void> {
  slide(true)
  show(list)
  await enter(() => channelWith(other))
}

/** Opens the conversation that is answered, if one is. */
async function enter(act: () => unknown): Promise<void> {
  const isHere = stay()
  const channel = await act()
  if (typeof channel === 'string' && isHere()) await openChannel(channel)
}

/** Tells whether the person still waits here: who writes in another conversation by now isn't taken away from it. */
function stay(): () => boolean {
  const step = ++steps
  return () => step === steps && isOpen()
}

function close(): void {
  slide(false)
  search(false)
  $('chat-fab')?.focus({ preventScroll: true })
}

function slide(isOpen: boolean): void {
  drawer.classList.toggle('open', isOpen)
  drawer.inert = !isOpen
  conversation.isWatched = isOpen
  if (isOpen) drawer.focus({ preventScroll: true })
}

function show(next: Screen): void {
  steps++
  if (next !== thread) leaveConversation()
  screen = next
  search(false)
  part('chat-back').hidden = Boolean(screen.isFirst)
  part('chat-srch').hidden = !screen.isSearched
  draw(part('chat-foot'), screen.foot())
  redraw()
  screen.shown?.()
}

async function begin(): Promise<void> {
  const read = loadPeople()
  show(people)
  await read
  if (screen === people) redraw()
}

function redraw(): void {
  part('chat-title').textContent = screen.title
  const body = part('chat-body')
  draw(body, screen.body(query))
  if (screen === thread && !query) body.scrollTop = body.scrollHeight
}

function search(isShown: boolean): void {
  const field = part('chat-q') as HTMLInputElement
  part('chat-search-bar').hidden = !isShown
  part('chat-srch').setAttribute('aria-expanded', String(isShown))
  field.value = ''
  if (isShown) field.focus()
  if (!query) return
  query = ''
  redraw()
}

function build(): HTMLElement {
  const made = document.createElement('aside')
  made.id = 'chat-drawer'
  made.className = 'no-print'
  made.tabIndex = -1
  made.setAttribute('role', 'dialog')
  made.setAttribute('aria-labelledby', 'chat-title')
  draw(
    made,
    html`<header>
      <button type="button" class="btn bare" id="chat-back" hidden><i data-ic=back></i>Back</button>
      <h2 id="chat-title">Messages</h2>
      <button type="button" class="btn bare icon-only" id="chat-srch" aria-label="Search" title="Search" aria-controls="chat-search-bar"><i data-ic=search></i></button>
      <button type="button" class="btn bare icon-only" id="chat-x" aria-label="Close" title="Close"><i data-ic=close></i></button>
    </header>
    <div id="chat-search-bar" hidden><input type="search" id="chat-q" placeholder="Search messages…" aria-label="Search messages"></div>
    <div id="chat-body" tabindex="0"></div>
    <footer id="chat-foot"></footer>`,
  )
  document.body.append(made)
  $('chat-back')!.addEventListener('click', () => show(list))
  $('chat-x')!.addEventListener('click', close)
  $('chat-srch')!.addEventListener('click', () => search(Boolean(part('chat-search-bar').hidden)))
  $('chat-q')!.addEventListener('input', ({ target }) => {
    query = (target as HTMLInputElement).value.trim()
    redraw()
  })
  made.addEventListener('keydown', (event) => event.key === 'Escape' && close())
  made.addEventListener('click', ({ target }) => {
    const control = (target as Element).closest<HTMLElement>('[data-do]')
    const id = control?.closest<HTMLElement>('[data-id]')?.dataset.id ?? ''
    const act = control?.dataset.do === 'new' ? begin : control && screen.respond[control.dataset.do!]
    if (act) void busy(control, () => enter(() => act(id)))
  })
  return made
}
