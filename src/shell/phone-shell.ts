import type {} from '../core/client'
import { forget, keep, recall } from '../core/memory'
import { WF } from '../core/namespace'

/** The wrapper of the phone apps, as far as the page talks to it. Builds differ in what they carry. */
interface PhoneBridge {
  isNativePlatform?(): boolean
  getPlatform?(): string
  isPluginAvailable?(plugin: string): boolean
  Plugins?: Record<string, Record<string, (options?: object) => Promise<any>> | undefined>
  nativePromise?(plugin: string, method: string, options?: object): Promise<any>
  addListener?(plugin: string, event: string, listener: (event: any) => void): unknown
}

declare global {
  interface Window {
    Capacitor?: PhoneBridge
  }
}

declare module '../core/client' {
  interface Configuration {
    /** The phone app's own link scheme, and the web client whose Google tokens the backend accepts. */
    PHONE_APP_SCHEME?: string
    GOOGLE_CLIENT_ID?: string
  }
}

const RETURN = 'zb_native_return'
const PENDING = 'zb_native_pending'
const PATIENCE = 15 * 60_000

/** When a Google sign-in left for the phone's browser, should the device not keep it. */
let pendingSince = 0

const bridge = window.Capacitor

export const native = detect()

/** Starts a Google sign-in inside the phone app, where Google refuses its page. Missing on the web. */
export const nativeGoogleSignIn = native.is && (bridge?.Plugins || bridge?.nativePromise) ? googleSignIn : undefined

/** The phone's browser hands a sign-in back by opening the app through its own link. */
export function listenForAppLinks(): void {
  if (!nativeGoogleSignIn) return
  const opened = ({ url }: { url?: string }) => void finishSignIn(url ?? '').catch(reportError)
  if (bridge?.addListener) bridge.addListener('App', 'appUrlOpen', opened)
  else void (bridge?.Plugins?.App as any)?.addListener?.('appUrlOpen', opened)
}

function detect(): { is: boolean; platform: string } {
  try {
    if (bridge?.isNativePlatform?.()) return { is: true, platform: bridge.getPlatform?.() ?? 'web' }
  } catch {
    // A wrapper that can't say what it is counts as none.
  }
  return { is: false, platform: 'web' }
}

async function googleSignIn(returnPath = '/app/'): Promise<void> {
  if (!WF.supa) return
  keep(RETURN, folder())
  try {
    const token = await tokenFromPhone()
    if (token) {
      const { error } = await WF.supa.auth.signInWithIdToken({ provider: 'google', token })
      if (error) throw error
      window.location.replace(returnPath)
      return
    }
  } catch (error) {
    if (/cancel|dismiss/i.test(String((error as Error)?.message ?? error))) return
  }
  await signInThroughBrowser()
}

async function tokenFromPhone(): Promise<string | undefined> {
  if (bridge?.isPluginAvailable?.('SocialLogin') === false || !has('SocialLogin')) return undefined
  await call('SocialLogin', 'initialize', {
    google: { webClientId: window.WRENFOLD_CONFIG?.GOOGLE_CLIENT_ID },
  }).catch(() => {})
  const answer = await call('SocialLogin', 'login', { provider: 'google', options: {} })
  const result = answer?.result ?? answer
  return result?.idToken ?? result?.authentication?.idToken ?? result?.credential?.idToken
}

async function signInThroughBrowser(): Promise<void> {
  const { data, error } = await WF.supa.auth.signInWithOAuth({
    provider: 'google',
    options: { redirectTo: `${window.WRENFOLD_CONFIG?.PHONE_APP_SCHEME}://login-callback`, skipBrowserRedirect: true },
  })
  if (error) throw error
  if (!data.url || !has('Browser')) return
  pendingSince = Date.now()
  keep(PENDING, String(pendingSince))
  await call('Browser', 'open', { url: data.url })
}

async function finishSignIn(link: string): Promise<void> {
  if (!link.includes('login-callback')) return
  if (has('Browser')) await call('Browser', 'close').catch(() => {})
  // Any app on the phone can open this link. Only a sign-in that began here may end here.
  const started = Number(recall(PENDING)) || pendingSince
  pendingSince = 0
  forget(PENDING)
  if (!WF.supa || Date.now() - started > PATIENCE) return
  const [address = '', fragment = ''] = link.split('#')
  const code = new URLSearchParams(address.split('?')[1]).get('code')
  const tokens = new URLSearchParams(fragment)
  const access_token = tokens.get('access_token')
  if (code) await WF.supa.auth.exchangeCodeForSession(code)
  else if (access_token)
    await WF.supa.auth.setSession({ access_token, refresh_token: tokens.get('refresh_token') ?? '' })
  window.location.replace(recall(RETURN) ?? folder())
}

function folder(): string {
  return window.location.pathname.replace(/[^/]*$/, '') || '/'
}

function has(plugin: string): boolean {
  return Boolean(bridge?.Plugins?.[plugin] || bridge?.nativePromise)
}

async function call(plugin: string, method: string, options: object = {}): Promise<any> {
  const handle = bridge?.Plugins?.[plugin]
  return handle?.[method] ? handle[method](options) : bridge?.nativePromise?.(plugin, method, options)
}
