import { supa } from '../core/client'
import { publish, WF } from '../core/namespace'
import { personOnDevice } from '../core/person'
import type {} from './bell'

declare module '../core/client' {
  interface Configuration {
    VAPID_PUBLIC_KEY?: string
  }
}
declare module '../core/namespace' {
  interface Namespace {
    pushState?: () => { supported: boolean; permission: string }
    enablePush?: () => Promise<{ ok: boolean; reason?: string }>
  }
}

const SAVE_AFTER = 1500

publish({ pushState, enablePush })
// Whoever is signed in here now takes the device over from whoever was before.
setTimeout(() => {
  if (supa && personOnDevice() && pushState().permission === 'granted') void subscribe()
}, SAVE_AFTER)
// The next person to pick up this device doesn't read what comes for the one who left.
supa?.auth.onAuthStateChange((event) => (event === 'SIGNED_OUT' ? unsubscribe().catch(() => {}) : undefined))

function pushState() {
  const supported = 'serviceWorker' in navigator && 'PushManager' in window && 'Notification' in window
  return { supported, permission: 'Notification' in window ? Notification.permission : 'unsupported' }
}

async function enablePush(): Promise<{ ok: boolean; reason: string }> {
  const { supported, permission } = pushState()
  if (!supported) return { ok: false, reason: 'unsupported' }
  if (permission === 'default') await Notification.requestPermission().catch(() => {})
  const answer = pushState().permission
  if (answer !== 'granted') return { ok: false, reason: answer }
  const ok = await subscribe()
  WF.refreshPushUI?.()
  return { ok, reason: ok ? 'enabled' : 'subscribe_failed' }
}

async function subscribe(): Promise<boolean> {
  try {
    const { pushManager } = await navigator.serviceWorker.ready
    const applicationServerKey = window.WRENFOLD_CONFIG?.VAPID_PUBLIC_KEY
    const subscription =
      (await pushManager.getSubscription()) ??
      (await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey }))
    const { endpoint, keys } = subscription.toJSON()
    if (!endpoint || !keys?.p256dh || !keys.auth) return false
    const { error } = await supa.rpc('save_push_subscription', {
      p_endpoint: endpoint,
      p_p256dh: keys.p256dh,
      p_auth: keys.auth,
      p_ua: navigator.userAgent.slice(0, 180),
    })
    return !error
  } catch {
    return false
  }
}

async function unsubscribe(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration()
  const subscription = await registration?.pushManager?.getSubscription()
  await subscription?.unsubscribe()
}
