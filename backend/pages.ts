import { readFile } from 'node:fs/promises'
import { extname, join, normalize } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants } from 'node:zlib'
import type { Settings } from './settings'

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.txt': 'text/plain; charset=utf-8',
}
const PACKABLE = /^(text|application|image\/svg)/
const pack = promisify(brotliCompress)

/** Where the advertising tags of the sign-up page come from. */
const adScripts = ({ GOOGLE_TAG_URL, META_PIXEL_URL }: Settings['environment']) => ({
  GOOGLE: GOOGLE_TAG_URL || 'https://www.googletagmanager.com/gtag/js',
  META: META_PIXEL_URL || 'https://connect.facebook.net/en_US/fbevents.js',
})

// The tags load more from their vendors and report to them.
const AD_HOSTS = [
  'google.com',
  'googletagmanager.com',
  'google-analytics.com',
  'analytics.google.com',
  'googleadservices.com',
  'doubleclick.net',
  'facebook.net',
  'facebook.com',
].map((host) => `https://*.${host}`)

/** What a page may load: its own files and the services it talks to, nothing else. Only the sign-up page is measured. */
export function contentPolicy({ hosted, environment }: Settings): (path: string) => string {
  const services = hosted ? ` ${hosted.url} ${hosted.url.replace(/^http/, 'ws')}` : ''
  const providers = originsOf([
    environment.MM_URL ?? '',
    addressService(environment)?.url ?? '',
    environment.STREETS_URL ?? '',
  ])
  const measured = environment.GA4_ID || environment.META_PIXEL_ID
  const tags = measured ? `${originsOf(Object.values(adScripts(environment)))} ${AD_HOSTS.join(' ')}` : ''
  return (path) => {
    const ads = path === '/' || path === '/index.html' ? tags : ''
    return [
      `default-src 'self'`,
      `script-src 'self'${ads}`,
      `connect-src 'self'${services}${providers}${ads}`,
      `img-src 'self' data: blob:${services}${ads}`,
      `media-src 'self' blob:${services}`,
      `style-src 'self' 'unsafe-inline'`,
      `frame-src 'self' blob:`,
      `object-src 'none'`,
      `base-uri 'self'`,
      `form-action 'self'`,
      `frame-ancestors 'self'`,
    ].join('; ')
  }
}

/** The service that finds addresses and routes, once there is a key for it. */
function addressService({ ADDRESS_KEY: key, ADDRESS_URL }: Settings['environment']) {
  return key ? { key, url: ADDRESS_URL || 'https://api.geoapify.com' } : null
}

function originsOf(addresses: string[]): string {
  return addresses.map((address) => (URL.canParse(address) ? ` ${new URL(address).origin}` : '')).join('')
}

/** `WRENFOLD_CONFIG`, the deployment's settings as the pages read them. */
export function configScript(settings: Settings, local: { url: string; key: string } | null): string {
  const { environment } = settings
  const service = settings.hosted ?? local
  const addresses = addressService(environment)
  const config = {
    SUPABASE_URL: service?.url ?? '',
    SUPABASE_ANON_KEY: service?.key ?? '',
    CLIENT_BASE: environment.CLIENT_BASE ?? local?.url ?? '',
    APP_BASE: environment.WRENFOLD_ORIGIN ?? local?.url ?? '',
    SUPPORT_EMAIL: environment.SUPPORT_EMAIL ?? '',
    SITE_URL: environment.SITE_URL ?? '',
    PHONE_APP_SCHEME: environment.PHONE_APP_SCHEME ?? '',
    GOOGLE_CLIENT_ID: environment.GOOGLE_CLIENT_ID ?? '',
    MM_URL: environment.MM_URL ?? (local ? '/translation/get' : ''),
    // Without a key the local stand-in answers, which takes any.
    ADDRESS_URL: addresses?.url ?? (local ? '/addresses' : ''),
    ADDRESS_KEY: addresses?.key ?? (local ? 'stand-in' : ''),
    STREETS_URL: environment.STREETS_URL ?? (local ? '/addresses' : ''),
    MAP_URL: environment.MAP_URL ?? '',
    PACKAGE_HOSTS: environment.PACKAGE_HOSTS ?? '',
    ADS: {
      GA4_ID: environment.GA4_ID ?? '',
      META_PIXEL_ID: environment.META_PIXEL_ID ?? '',
      GOOGLE_ADS_ID: environment.GOOGLE_ADS_ID ?? '',
      GOOGLE_ADS_LABEL: environment.GOOGLE_ADS_LABEL ?? '',
    },
    AD_SCRIPTS: adScripts(environment),
  }
  return `window.WRENFOLD_CONFIG = ${JSON.stringify(config).replaceAll('<', '\\u003c')}\n`
}

/** Serves the built pages. Files with a hash in their name never change; everything else is asked for again each time. */
export function pageServer(
  folder: string,
  policy: (path: string) => string,
): (path: string, accepts: string) => Promise<Response> {
  const held = new Map<string, Promise<{ plain: Buffer; packed: Buffer | null }>>()
  const read = async (file: string) => {
    const plain = await readFile(file)
    const packable = PACKABLE.test(TYPES[extname(file)] ?? '') && plain.length > 1000
    const packed = packable ? await pack(plain, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }) : null
    return { plain, packed }
  }
  return async (path, accepts) => {
    const file = join(folder, normalize(path === '/' ? '/index.html' : path))
    if (!held.has(file)) held.set(file, read(file))
    let content: { plain: Buffer; packed: Buffer | null }
    try {
      content = await (held.get(file) as Promise<typeof content>)
    } catch {
      held.delete(file)
      return new Response('There is no such page.', {
        status: 404,
        headers: { 'content-type': 'text/plain; charset=utf-8' },
      })
    }
    const packed = accepts.includes('br') ? content.packed : null
    const headers: Record<string, string> = {
      'content-type': TYPES[extname(file)] ?? 'application/octet-stream',
      'cache-control': path.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
      'x-content-type-options': 'nosniff',
      'referrer-policy': 'strict-origin-when-cross-origin',
    }
    if (extname(file) === '.html') headers['content-security-policy'] = policy(path)
    if (packed) headers['content-encoding'] = 'br'
    if (content.packed) headers.vary = 'accept-encoding'
    return new Response(new Uint8Array(packed ?? content.plain), { headers })
  }
}
