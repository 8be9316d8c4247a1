import { supa } from '../core/client'
import { pushState } from '../core/device/push-state'
import { publish, WF } from '../core/namespace'
import { pause } from '../core/pause'
import { personOnDevice } from '../core/person'
import { toast } from '../core/toast'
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
/** The first visit fetches the whole app before its worker is ready; some browsers never get there. */
const LONGEST_WAIT = 20_000

publish({ pushState, enablePush })
// Whoever is signed in here now takes the device over from whoever was before.
setTimeout(() => {
  if (supa && personOnDevice() && pushState().permission === 'granted') void subscribe()
}, SAVE_AFTER)
// The next person to pick up this device doesn't read what comes for the one who left.
supa?.auth.onAuthStateChange((event) => (event === 'SIGNED_OUT' ? unsubscribe().catch(() => {}) : undefined))

async function enablePush(): Promise<{ ok: boolean; reason: string }> {
  const { supported, permission } = pushState()
  if (!supported) return { ok: false, reason: 'unsupported' }
  if (permission === 'default') await Notification.requestPermission().catch(() => {})
  const answer = pushState().permission
  if (answer !== 'granted') return { ok: false, reason: answer }
  const ok = await subscribe()
  WF.refreshPushUI?.()
  if (!ok) toast("Notifications couldn't be turned on just now. Wrenfold tries again when you next open it.")
  return { ok, reason: ok ? 'enabled' : 'subscribe_failed' }
}

async function subscribe(): Promise<boolean> {
  try {
    const registration = await Promise.race([navigator.serviceWorker.ready, pause(LONGEST_WAIT)])
    if (!registration) return false
    const { endpoint, keys } = (await subscriptionOf(registration.pushManager)).toJSON()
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

/** The device's subscription. One that was made for an earlier key of the server gets nothing any more. */
async function subscriptionOf(pushManager: PushManager): Promise<PushSubscription> {
  const options = { userVisibleOnly: true, applicationServerKey: window.WRENFOLD_CONFIG?.VAPID_PUBLIC_KEY }
  try {
    return await pushManager.subscribe(options)
  } catch (error) {
    if ((error as Error).name !== 'InvalidStateError') throw error
    await (await pushManager.getSubscription())?.unsubscribe()
    return pushManager.subscribe(options)
  }
}

async function unsubscribe(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration()
  const subscription = await registration?.pushManager?.getSubscription()
  await subscription?.unsubscribe()
}
