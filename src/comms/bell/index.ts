/*
 * Shows a person's notifications as a bell with a count, a panel with the list and a toast for a
 * new one. One list in memory is fed from two sides: a live feed of inserts and updates, and a
 * full read that runs each minute and whenever the feed connects. A count of feed events tells a
 * read that it was overtaken. What is read here is shown so at once and stored after; if storing
 * fails, the list is read anew.
 */
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { publish, WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { pause } from '../../core/pause'
import { personOnDevice } from '../../core/person'
import type { Database } from '../../core/tables'
import { hearNews } from '../../core/up-to-date'
import { chat } from '../chat/channels'
import { follow, followLinks, navTo } from './links'

type Notification = Database['public']['Tables']['notifications']['Row']

declare module '../../core/namespace' {
  interface Namespace {
    initNotifications?: typeof initNotifications
    refreshNotifications?: () => unknown
    navTo?: typeof navTo
    refreshPushUI?: () => void
  }
}

const SHOWN = 40
const CHECK_EVERY = 60_000
const TOAST_STAYS = 6000
/** Where the line can't be had, what there is shows all the same. */
const PATIENCE = 2000
/** Missing until they could be read. */
let items: Notification[] | undefined
let checks: ReturnType<typeof setInterval> | undefined
let isListening = false
/**
 * Set by the first read, so that the fallback after PATIENCE reads only if the feed hasn't led to
 * one.
 */
let wasAsked = false
/** How many changes the live feed has told of. */
let heard = 0

publish({ initNotifications, refreshNotifications: load, navTo, refreshPushUI: drawOffer })
followLinks()
if (supa) void initNotifications(personOnDevice())

async function initNotifications(person?: { id: string } | null): Promise<void> {
  if (!supa || !person?.id) return
  build()
  // A repeated call would otherwise leave two timers running.
  clearInterval(checks)
  checks = setInterval(load, CHECK_EVERY)
  if (isListening) return load()
  isListening = true
  const mine = { schema: 'public', table: 'notifications', filter: `recipient=eq.${person.id}` }
  supa
    .channel(`ntf-${person.id}`)
    .on<Notification>('postgres_changes', { event: 'INSERT', ...mine }, ({ new: item }) => {
      heard++
      // A read may have fetched the row before the feed tells of it. It is then neither listed
      // twice nor announced.
      if (items?.some(({ id }) => id === item.id)) return
      items = [item, ...(items ?? [])]
      redraw()
      // What is said in an open conversation would cover it for a moment.
      const [view, channel] = item.link?.split('/') ?? []
      if (view !== 'view-messages' || !channel || !chat.isWatched(channel)) announce(item)
      tellViews([item])
    })
    .on<Notification>('postgres_changes', { event: 'UPDATE', ...mine }, ({ new: item }) => readElsewhere(item))
    // Something may have come while nobody listened, so it is read once somebody does.
    .subscribe((status) => status === 'SUBSCRIBED' && load())
  await pause(PATIENCE)
  if (!wasAsked) await load()
}

/** In the chat that it came from, in another tab or on the phone. */
function readElsewhere({ id, read_at }: Notification): void {
  heard++
  const known = items?.find((item) => item.id === id)
  // A change made on this page comes back through the feed too, and ends here because the item
  // already has its time.
  if (!known || known.read_at || !read_at) return
  known.read_at = read_at
  redraw()
  if ($('ntf-toast')?.dataset.id === id) $('ntf-toast')!.remove()
}

async function load(): Promise<void> {
  wasAsked = true
  const known = heard
  // If heard was 4 when asking and is 5 when the answer comes, the answer may lack the fifth
  // change and would undo it in the list, so it is dropped and asked for again.
  const { data } = await supa.from('notifications').select('*').order('created_at', { ascending: false }).limit(SHOWN)
  // The answer may be from before.
  if (heard !== known) return load()
  const before = items
  // A failed read leaves the list as it was; before the first success it stays undefined, which
  // nothing() words differently from an empty one.
  if (data) items = data
  redraw()
  // The first read tells the views nothing, as there is no earlier list to compare with.
  if (data && before) tellViews(data.filter(({ id, read_at }) => !read_at && !before.some((item) => item.id === id)))
}

/** What a notice is about may stand on the page, as it was before. The chat has a feed of its own. */
function tellViews(fresh: Notification[]): void {
  // A notice without a link counts as one for the views.
  if (fresh.some(({ link }) => !link?.startsWith('view-messages'))) hearNews()
}

function build(): void {
  if ($('ntf-bell')) return
  const bell = document.createElement('button')
  Object.assign(bell, { type: 'button', id: 'ntf-bell', className: 'no-print' })
  draw(bell, html`<i data-ic=bell></i><span class="badge" id="ntf-badge"></span>`)
  const bar = $('wf-help') ?? $('menu-toggle')
  const apps = document.querySelector('.app-bar > header')
  if (apps) apps.append(bell)
  else if (bar?.closest('.topbar-m')) bar.before(bell)
  else document.body.append(bell)
  const panel = document.createElement('section')
  Object.assign(panel, { id: 'ntf-panel', className: 'no-print', hidden: true, ariaLabel: 'Notifications' })
  draw(
    panel,
    html`<header><h2>Notifications</h2><button type="button" class="btn-pay" id="ntf-allread">Mark all read</button></header>
    <div id="ntf-push"></div><div id="ntf-list"></div>`,
  )
  document.body.append(panel)
  document.addEventListener('click', ({ target }) => {
    const pressed = target as Element
    if (bell.contains(pressed)) panel.hidden = !panel.hidden
    else if (pressed.isConnected && !panel.contains(pressed)) panel.hidden = true
  })
  // One listener on the panel serves the entries, since the list is redrawn again and again.
  panel.addEventListener('click', ({ target }) => {
    const entry = (target as Element).closest<HTMLElement>('[data-id]')
    if (entry) open(items!.find(({ id }) => id === entry.dataset.id)!)
  })
  $('ntf-allread')!.addEventListener('click', markAllRead)
}

function redraw(): void {
  const unread = (items ?? []).filter(({ read_at }) => !read_at).length
  // Zero becomes an empty text, and 100 or more becomes 99+.
  const count = unread > 99 ? '99+' : String(unread || '')
  $('ntf-badge')?.replaceChildren(count)
  $('ntf-bell')?.setAttribute('aria-label', count ? `Notifications, ${count} unread` : 'Notifications')
  draw($('ntf-list'), items?.length ? html`${items.map(entry)}` : nothing())
  drawOffer()
}

function nothing(): Markup {
  return items
    ? html`<div class="empty"><b>No notifications yet.</b><p>Task assignments and messages show up here.</p></div>`
    : html`<div class="empty"><b>Your notifications could not be loaded.</b><p>They come as soon as there is a connection.</p></div>`
}

function entry(item: Notification): Markup {
  const { id, read_at, created_at } = item
  return html`<button type="button" data-id="${id}" class="${!read_at && 'unread'}">${said(item)}<small>${age(created_at)}</small></button>`
}

/** What somebody wrote in the chat stays as it is in every language. */
function said({ title, body, link }: Notification): Markup {
  const own = link?.startsWith('view-messages/') && html` data-no-tr`
  return html`<b${own}>${title}</b>${body && html`<span${own}>${body}</span>`}`
}

/**
 * 59 minutes give 59m, 150 give 2h and 3000 give 2d; from 10,080, a full week, the date is shown.
 * A time slightly ahead of this clock counts as just now.
 */
function age(since: string): string {
  const minutes = Math.floor((Date.now() - Date.parse(since)) / 60_000)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes}m ago`
  if (minutes < 1440) return `${Math.floor(minutes / 60)}h ago`
  return minutes < 10_080 ? `${Math.floor(minutes / 1440)}d ago` : fmtDate(since)
}

/**
 * Expects the object that is in items, for it is changed in place and the redraw reads it from
 * there.
 */
function open(item: Notification): void {
  $('ntf-panel')!.hidden = true
  if (!item.read_at) {
    item.read_at = new Date().toISOString()
    redraw()
    void keepRead(supa.from('notifications').update({ read_at: item.read_at }).eq('id', item.id))
  }
  follow(item.link)
}

function markAllRead(): void {
  if (!items || items.every(({ read_at }) => read_at)) return
  const read_at = new Date().toISOString()
  items = items.map((item) => ({ ...item, read_at: item.read_at ?? read_at }))
  redraw()
  // The filter goes by read_at instead of the ids on the page, so unread ones older than the 40
  // listed are reached too.
  void keepRead(supa.from('notifications').update({ read_at }).is('read_at', null))
}

/** Shown as read at once. What could not be stored so is shown as it is. */
async function keepRead(write: PromiseLike<{ error: unknown }>): Promise<void> {
  // The request is sent only when it is awaited here. The client reports a failure in error rather
  // than by throwing.
  if ((await write).error) await load()
}

function announce(item: Notification): void {
  $('ntf-toast')?.remove()
  const notice = document.createElement('button')
  Object.assign(notice, { type: 'button', id: 'ntf-toast' })
  notice.dataset.id = item.id
  draw(notice, said(item))
  notice.addEventListener('click', () => {
    notice.remove()
    // A read or markAllRead may have replaced the objects since the toast appeared, so the current
    // one is looked up; the old one serves if it has dropped out of the list.
    open(items?.find(({ id }) => id === item.id) ?? item)
  })
  document.body.append(notice)
  // The timer holds its own element, so it can't take away a later toast.
  setTimeout(() => notice.remove(), TOAST_STAYS)
}

function drawOffer(): void {
  const strip = $('ntf-push')
  const state = WF.pushState?.()
  // Once the person has allowed or refused, the permission is no longer default and the offer goes
  // away.
  const isOpen = state?.supported && state.permission === 'default'
  draw(
    strip,
    isOpen
      ? html`<p>Get these on your phone even when the app is closed.</p><button type="button" class="mini">Turn on</button>`
      : html``,
  )
  const button = strip?.querySelector('button')
  button?.addEventListener('click', () => busy(button, async () => void (await WF.enablePush?.())).then(drawOffer))
}
