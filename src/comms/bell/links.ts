import { actingFor } from '../../core/client'
import { tab } from '../../core/memory'
import { WF } from '../../core/namespace'
import { $, hasView, showView } from '../../core/page'
import { hasBell } from '../../core/service-worker/notifications'
import { sideMenu, viewLinks } from '../../shell/side-menu'
import type {} from '../chat'

const TRIES = 21
const TRY_EVERY = 400
const KEY = 'wf_goto'

/** Opens a view, or the chat at one of its conversations. False while the page can't yet. */
export function navTo(target?: string | null): boolean {
  if (!target) return false
  const [view, record] = target.split('/')
  if (view === 'view-messages') {
    const chat = $('chat-nav') ?? $('chat-fab')
    if (chat && record) WF.openChatChannel?.(record)
    else chat?.click()
    return Boolean(chat)
  }
  // “New project” opens the form of one.
  const link = viewLinks().find(({ dataset }) => dataset.view === target && dataset.newproject === undefined)
  if (link) {
    link.click()
    window.scrollTo(0, 0)
  } else if (!target.startsWith('view-')) return false
  else if (sideMenu()) window.location.hash = target
  // An office app shows its own views as tabs. The console has the others.
  else if (!hasView(target) || !showView(target)) window.location.assign(`dashboard.html#${target}`)
  return true
}

/** Follows what a notification is about: a view, a page of this site or an address on the web. */
export function follow(link?: string | null): void {
  const isView = link?.startsWith('view-') && !link.startsWith('view-messages')
  // The console shows another business than the person's own, which is the one that views without a name are about.
  if (isView && actingFor(window.location.search)) window.location.assign(`dashboard.html#${link}`)
  else if (link && !navTo(link) && /^(https?:\/\/|\/)/i.test(link)) window.location.assign(link)
}

/** Opens what the address, the sign-in page or a tapped push message asks for. */
export function followLinks(): void {
  const { pathname, hash, search } = window.location
  const asked = new URLSearchParams(search).get('goto')
  if (asked) {
    tab.keep(KEY, asked)
    const business = actingFor(search)
    window.history.replaceState(null, '', pathname + (business ? `?as=${business}` : '') + hash)
  }
  const target = asked ?? tab.recall(KEY)
  let tries = 0
  const attempt = () => {
    if (navTo(target) || ++tries === TRIES) tab.forget(KEY)
    else setTimeout(attempt, TRY_EVERY)
  }
  if (target) setTimeout(attempt)
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (data?.type === 'wf-push-nav') followPush(new URL(data.url, window.location.origin))
  })
}

/** A tapped push names the console that its reader has, which may be another page than this one, or show another business here. */
function followPush(url: URL): void {
  const { pathname, search, hash, searchParams } = url
  const target = searchParams.get('goto')
  const isHere = pathname === window.location.pathname || (pathname.endsWith('/dashboard.html') && !sideMenu())
  if (target?.startsWith('view-messages') && navTo(target)) return
  if (target && isHere && !actingFor(search)) follow(target)
  // The console by itself says nothing of where to.
  else if (search || hash || !hasBell(url.href)) follow(pathname + search + hash)
}
