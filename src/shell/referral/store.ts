import type { Configuration } from '../../core/client'
import { forget, keep, recall } from '../../core/memory'
import { cleanCode, sharedDomain } from './code'

declare module '../../core/client' {
  interface Configuration {
    /** The public website; its domain shares the cookie of the referral code. */
    SITE_URL?: string
  }
}

/** As long as the partner programme pays for: whoever sent a visitor first keeps them that long. */
export const WINDOW_DAYS = 90

const DAY = 86_400_000
const CODE = 'zb_ref'
const SINCE = 'zb_ref_at'

/** The code that brought this visitor, or nothing. */
export function storedCode(): string {
  const code = recall(CODE)
  if (!code) return codeFromCookie()
  // A code typed at sign-up has no time and stays until it is attached.
  if (Date.now() - Date.parse(recall(SINCE) ?? '') > WINDOW_DAYS * DAY) {
    clearCode()
    return ''
  }
  return cleanCode(code)
}

export function storeCode(code: string): void {
  keep(CODE, code)
  keep(SINCE, new Date().toISOString())
  writeCookie(code, WINDOW_DAYS * 86_400)
}

/** A code typed by the person takes the place of the one that a link left. */
export function storeTypedCode(code: string): void {
  if (code === storedCode()) return
  keep(CODE, code)
  forget(SINCE)
}

export function clearCode(): void {
  forget(CODE)
  forget(SINCE)
  writeCookie('', 0)
}

function codeFromCookie(): string {
  const entry = document.cookie.split('; ').find((pair) => pair.startsWith(`${CODE}=`))
  if (!entry) return ''
  const code = cleanCode(safelyDecode(entry.slice(CODE.length + 1)))
  if (code) keep(CODE, code)
  return code
}

function writeCookie(code: string, seconds: number): void {
  const { SITE_URL }: Configuration = window.WRENFOLD_CONFIG ?? {}
  const domain = sharedDomain(window.location.hostname, SITE_URL)
  // biome-ignore lint/suspicious/noDocumentCookie: the way that works in every browser and without waiting
  document.cookie = [
    `${CODE}=${encodeURIComponent(code)}`,
    `max-age=${seconds}`,
    'path=/',
    'samesite=lax',
    ...(window.location.protocol === 'https:' ? ['secure'] : []),
    ...(domain ? [`domain=.${domain}`] : []),
  ].join('; ')
}

function safelyDecode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return ''
  }
}
