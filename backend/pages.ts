import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { extname, join, normalize } from 'node:path'
import { pack, packable, packingFor } from './packing'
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
export function contentPolicy({ hosted, environment }: Settings): (path: string, scripts?: string) => string {
  const services = hosted ? ` ${hosted.url} ${hosted.url.replace(/^http/, 'ws')}` : ''
  const providers = originsOf([
    environment.MM_URL ?? '',
    addressService(environment)?.url ?? '',
    environment.STREETS_URL ?? '',
  ])
  const measured = environment.GA4_ID || environment.META_PIXEL_ID
  const tags = measured ? `${originsOf(Object.values(adScripts(environment)))} ${AD_HOSTS.join(' ')}` : ''
  const streetMap = originsOf([streetMapOf(environment)])
  const pictures = originsOf([environment.HOMEOWNER_URL ?? '', ...(environment.LOGO_SITES ?? '').split(',')])
  return (path, scripts = '') => {
    const ads = path === '/' || path === '/index.html' ? tags : ''
    return [
      `default-src 'self'`,
      `script-src 'self'${scripts}${ads}`,
      `connect-src 'self'${services}${providers}${ads}`,
      `img-src 'self' data: blob:${services}${pictures}${ads}`,
      `media-src 'self' blob:${services}`,
      `style-src 'self' 'unsafe-inline'`,
      `frame-src 'self' blob:${path === '/deliveries-app.html' ? streetMap : ''}`,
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

/** The map that drivers see where they are going on. */
function streetMapOf({ STREET_MAP_URL }: Settings['environment']): string {
  return STREET_MAP_URL || 'https://www.openstreetmap.org'
}

function originsOf(addresses: string[]): string {
  return addresses.map((address) => (URL.canParse(address) ? ` ${new URL(address).origin}` : '')).join('')
}

/** The server that this script came from, whatever the visitor calls it. Pages of the website load it, too. */
const OWN_SERVER = 'new URL(window.document?.currentScript?.src ?? window.location.href).origin'

interface Found {
  /** The pages' key to the local backend. */
  localKey?: string
  pushKey?: string
  /** Whether this visitor can sign in with Google. */
  google: boolean
}

/** `WRENFOLD_CONFIG`, the deployment's settings as the pages read them. */
export function configScript(settings: Settings, { localKey, pushKey, google }: Found): string {
  const { environment, hosted } = settings
  const addresses = addressService(environment)
  const config = {
    SUPABASE_URL: hosted?.url ?? '',
    SUPABASE_ANON_KEY: hosted?.key ?? localKey ?? '',
    // Without a setting: the address that the page was opened by.
    CLIENT_BASE: environment.CLIENT_BASE ?? environment.WRENFOLD_ORIGIN ?? '',
    APP_BASE: environment.WRENFOLD_ORIGIN ?? '',
    SUPPORT_EMAIL: environment.SUPPORT_EMAIL ?? '',
    SITE_URL: environment.SITE_URL ?? '',
    INVITE_SIGNER: environment.INVITE_SIGNER ?? '',
    // In the demo the platform's owner runs the plumbing firm, too.
    HOUSE_REF: environment.HOUSE_REF ?? (settings.demo ? 'BOWELBOW' : ''),
    OWN_BUSINESS: settings.ownBusiness,
    PHONE_APP_SCHEME: environment.PHONE_APP_SCHEME ?? '',
    GOOGLE_CLIENT_ID: environment.GOOGLE_CLIENT_ID ?? '',
    GOOGLE_SIGN_IN: google,
    VAPID_PUBLIC_KEY: pushKey || environment.VAPID_PUBLIC_KEY || '',
    MM_URL: environment.MM_URL ?? '',
    // Without a key the local stand-in answers, which takes any.
    ADDRESS_URL: addresses?.url ?? (localKey ? '/addresses' : ''),
    ADDRESS_KEY: addresses?.key ?? (localKey ? 'stand-in' : ''),
    STREETS_URL: environment.STREETS_URL ?? (localKey ? '/addresses' : ''),
    MAP_URL: environment.MAP_URL ?? '',
    DIRECTIONS_URL: environment.DIRECTIONS_URL ?? '',
    STREET_MAP_URL: streetMapOf(environment),
    SECRETS_URL: environment.SECRETS_URL ?? '',
    PACKAGE_HOSTS: environment.PACKAGE_HOSTS ?? '',
    ADS: {
      GA4_ID: environment.GA4_ID ?? '',
      META_PIXEL_ID: environment.META_PIXEL_ID ?? '',
      GOOGLE_ADS_ID: environment.GOOGLE_ADS_ID ?? '',
      GOOGLE_ADS_LABEL: environment.GOOGLE_ADS_LABEL ?? '',
    },
    AD_SCRIPTS: adScripts(environment),
  }
  const script = `window.WRENFOLD_CONFIG = ${JSON.stringify(config).replaceAll('<', '\\u003c')}\n`
  return localKey ? `${script}window.WRENFOLD_CONFIG.SUPABASE_URL = ${OWN_SERVER}\n` : script
}

interface Page {
  plain: Buffer
  /** Changes with the content; browsers that still have it get no other answer. */
  tag: string
  /** The scripts within it that may run. */
  scripts: string
}

/** What has been packed for good, by its packing and tag. */
const packed = new Map<string, Promise<Buffer>>()

/** Serves the built pages. Files with a hash in their name never change; for everything else browsers ask each time. */
export function pageServer(
  folder: string,
  policy: (path: string, scripts: string) => string,
): (path: string, requested: Headers) => Promise<Response> {
  const held = new Map<string, Promise<Page | null>>()
  const find = async (path: string): Promise<Page | null> => {
    const file = join(folder, normalize(path))
    if (!held.has(file)) held.set(file, readPage(file))
    const page = await held.get(file)!
    if (!page) held.delete(file)
    return page
  }
  return async (asked, requested) => {
    let path = asked === '/' ? '/index.html' : asked
    let page = await find(path)
    const status = page ? 200 : 404
    if (!page && ['', '.html'].includes(extname(path))) page = await find((path = '/missing.html'))
    if (!page) return new Response('There is nothing here.', { status })

    const type = TYPES[extname(path)] ?? 'application/octet-stream'
    const headers = new Headers({
      'content-type': type,
      'cache-control': path.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
      etag: page.tag,
      'x-content-type-options': 'nosniff',
      'referrer-policy': 'strict-origin-when-cross-origin',
    })
    if (extname(path) === '.html') headers.set('content-security-policy', policy(path, page.scripts))
    if (status === 200 && requested.get('if-none-match') === page.tag) {
      return new Response(null, { status: 304, headers })
    }
    const packing = packable(type, page.plain.length) && packingFor(requested.get('accept-encoding'))
    if (!packing) return new Response(new Uint8Array(page.plain), { status, headers })
    headers.set('content-encoding', packing)
    headers.set('vary', 'accept-encoding')
    const name = packing + page.tag
    if (!packed.has(name)) packed.set(name, pack(page.plain, packing, 'thorough'))
    return new Response(new Uint8Array(await packed.get(name)!), { status, headers })
  }
}

async function readPage(file: string): Promise<Page | null> {
  const plain = await readFile(file).catch(() => null)
  if (!plain) return null
  const tag = `W/"${createHash('sha256').update(plain).digest('base64url')}"`
  return { plain, tag, scripts: extname(file) === '.html' ? writtenScripts(plain.toString()) : '' }
}

/** The scripts that the built page itself contains, as its policy allows them: by what they say, so no other can run. */
function writtenScripts(page: string): string {
  const scripts = [...page.matchAll(/<script>(.*?)<\/script>/gs)]
  return scripts.map(([, text]) => ` 'sha256-${createHash('sha256').update(text!).digest('base64')}'`).join('')
}
