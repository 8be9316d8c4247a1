import type { Configuration } from '../core/client'
import { tab } from '../core/memory'
import { publish } from '../core/namespace'

type Command = (...args: unknown[]) => void

interface PixelQueue extends Command {
  queue: unknown[][]
  callMethod?: Command
  push: Command
  loaded: boolean
  version: string
}

declare global {
  interface Window {
    dataLayer?: unknown[]
    gtag?: Command
    fbq?: Command
    _fbq?: Command
  }
}

declare module '../core/client' {
  interface Configuration {
    /** Where the scripts of the advertising tags come from. */
    AD_SCRIPTS?: { GOOGLE?: string; META?: string }
  }
}

declare module '../core/namespace' {
  interface Namespace {
    trackSignup?: typeof trackSignup
    conversionStatus?: typeof conversionStatus
  }
}

const COUNTED = 'wf_signup_tracked'

const { ADS = {}, AD_SCRIPTS = {} }: Configuration = window.WRENFOLD_CONFIG ?? {}
const measurement = (ADS.GA4_ID ?? '').trim()
const pixel = (ADS.META_PIXEL_ID ?? '').trim()
const ads = (ADS.GOOGLE_ADS_ID ?? '').trim()
const label = (ADS.GOOGLE_ADS_LABEL ?? '').trim()

/** Counts a new account for the advertising tags, once a tab. */
export function trackSignup(method: 'email' | 'google' = 'email'): void {
  if (tab.recall(COUNTED)) return
  tab.keep(COUNTED, '1')
  quietly(() => window.gtag?.('event', 'sign_up', { method }))
  if (ads && label) quietly(() => window.gtag?.('event', 'conversion', { send_to: `${ads}/${label}` }))
  quietly(() => window.fbq?.('track', 'CompleteRegistration'))
}

export function conversionStatus() {
  return {
    ga4: Boolean(measurement),
    googleAds: Boolean(ads && label),
    metaPixel: Boolean(pixel),
    alreadyFired: Boolean(tab.recall(COUNTED)),
  }
}

function startGoogle(): void {
  const layer = (window.dataLayer ??= [])
  window.gtag ??= function gtag() {
    // The library tells its commands from other entries by their being an arguments object.
    // biome-ignore lint/complexity/noArguments: see above
    layer.push(arguments)
  }
  window.gtag('js', new Date())
  window.gtag('config', measurement)
  if (ads) window.gtag('config', ads)
  loadScript(`${AD_SCRIPTS.GOOGLE}?id=${encodeURIComponent(measurement)}`)
}

function startMeta(): void {
  if (!window.fbq) {
    const queue: PixelQueue = Object.assign(
      (...args: unknown[]) => void (queue.callMethod ? queue.callMethod(...args) : queue.queue.push(args)),
      { queue: [], push: (...args: unknown[]) => queue(...args), loaded: true, version: '2.0' },
    )
    window.fbq = window._fbq = queue
    loadScript(AD_SCRIPTS.META ?? '')
  }
  window.fbq('init', pixel)
  window.fbq('track', 'PageView')
}

function loadScript(address: string): void {
  const script = document.createElement('script')
  script.async = true
  script.src = address
  document.head.append(script)
}

function quietly(task: () => void): void {
  try {
    task()
  } catch {}
}

// The tags report the page's address. Who comes by a mailed link, or back from Google, brings a way into their account in it.
const isSecret = /[?&#](proof|code|access_token)=/.test(window.location.search + window.location.hash)
if (measurement && !isSecret) quietly(startGoogle)
if (pixel && !isSecret) quietly(startMeta)
publish({ trackSignup, conversionStatus })
