import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { sideMenu, toggleDrawer } from '../../shell/side-menu'
import { countText, onChannels, unreadTotal } from './channels'

/** Puts the chat's button into the corner of the page, or the top bar of a phone, and its entry into the side menu where there is one. */
export function addLauncher(toggle: () => unknown, open: () => unknown): void {
  if ($('chat-fab')) return
  const button = document.createElement('button')
  button.type = 'button'
  button.id = 'chat-fab'
  button.className = 'no-print'
  draw(button, html`<i data-ic=chat></i><span class="badge" id="chat-badge"></span>`)
  button.addEventListener('click', toggle)
  // On a phone it would cover what can be done with a row.
  const bar = $('menu-toggle') && ($('ntf-bell') ?? $('wf-help') ?? $('menu-toggle'))
  const apps = document.querySelector('.app-bar > header')
  if (bar) bar.before(button)
  else if (apps) apps.append(button)
  else document.body.append(button)
  addEntry(open)
  onChannels(showCount)
  showCount()
}

function addEntry(open: () => unknown): void {
  const menu = sideMenu()
  if (!menu) return
  const entry = document.createElement('li')
  draw(
    entry,
    html`<a href="#" id="chat-nav"><span class="ic" data-own><i data-ic=chat></i></span>Messages<span class="badge" id="chat-nav-badge"></span></a>`,
  )
  entry.firstElementChild!.addEventListener('click', (event) => {
    event.preventDefault()
    toggleDrawer(false)
    open()
  })
  menu.append(entry)
}

function showCount(): void {
  const count = countText(unreadTotal())
  for (const id of ['chat-badge', 'chat-nav-badge']) $(id)?.replaceChildren(count)
  $('chat-fab')?.setAttribute('aria-label', count ? `Messages, ${count} unread` : 'Messages')
}
