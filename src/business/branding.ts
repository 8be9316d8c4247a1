import { $ } from '../core/page'
import { appSettings, type PlatformSettings } from './platform-settings'

declare global {
  interface Window {
    /** The platform's details as documents fall back on them. */
    __settings?: PlatformSettings | null
  }
}

let applied: Promise<void> | undefined

/** Puts the platform's name, logo and colour on the page. */
export function applyBranding(): Promise<void> {
  return (applied = applySettings())
}

/** Settled once the platform's brand stands on the page, for those who lay another over it. */
export function platformBrand(): Promise<void> {
  return applied ?? Promise.resolve()
}

async function applySettings(): Promise<void> {
  const settings = await appSettings()
  if (Object.keys(settings).length === 0) return
  window.__settings = settings
  showBrand(settings.business_name, settings.logo_url, settings.primary_color)
}

type Given = string | null | undefined

/** Puts what is given of a brand on the page, its colour into these tokens. */
export function showBrand(name: Given, logo: Given, colour: Given, tokens = ['--teal', '--teal-dark']): void {
  if (name) for (const element of document.querySelectorAll('.bz-name')) element.textContent = name
  if (logo) for (const image of document.querySelectorAll<HTMLImageElement>('img.bz-logo')) wearLogo(image, logo)
  if (!colour || !CSS.supports('color', colour)) return
  for (const token of tokens) document.documentElement.style.setProperty(token, colour)
}

/** Where a logo can't be opened, the product's own mark stays. */
function wearLogo(image: HTMLImageElement, logo: string): void {
  image.onerror = () => image.removeAttribute('src')
  image.src = logo
}

/** The operator's notice over every page, as long as it is switched on and says something. */
export function renderGlobalBanner(settings: PlatformSettings | null | undefined): void {
  const text = settings?.pwa_banner_enabled && settings.pwa_banner_text
  const shown = $('global-system-banner')
  if (!text) {
    shown?.remove()
    return
  }
  const banner = shown ?? document.createElement('div')
  banner.id = 'global-system-banner'
  banner.className = 'no-print'
  banner.textContent = text
  if (shown) return
  document.body.prepend(banner)
  // What else stays at the top while the page scrolls stands below it.
  const measure = () => document.documentElement.style.setProperty('--notice', `${banner.offsetHeight}px`)
  new ResizeObserver(measure).observe(banner)
}
