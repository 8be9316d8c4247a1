import { cityLine, stacked } from '../../src/business/sender'
import type { Markup } from '../../src/core/html'
import { webAddress } from '../../src/core/web-address'
import type { Context } from '../context'

/** Whose paper a mail is written on. */
export interface Letterhead {
  name: string
  logo: string | null
  colour: string
  /** How to reach them, line by line. */
  contact: { address: Markup | false; phone?: string | null; email?: string | null }
  /** The platform writes under its own name, a business with the platform's help. */
  business: boolean
}

interface Found {
  platform: Record<string, string | null> | null
  own: Record<string, string | null> | null
  /** Where whoever answers for the business signs in. */
  address: string | null
}

const BRAND = '#007168'

/** The paper of a business, or the platform's own for itself and those who run it. `called` is what the business is known as here. */
export async function letterheadOf(
  context: Context,
  business?: string | null,
  called?: string | null,
): Promise<Letterhead> {
  const { rows } = await context.database.query<Found>(
    `select to_jsonb(a) as platform, wf.company(p.id) as own,
       (select email from auth.users where id = wf.account_of(p.id) and email_confirmed_at is not null) as address
     from (select) one left join app_settings a on a.id = 1
       left join private.profiles p on p.id = $1 and not wf.runs_platform(p.role)`,
    [business ?? null],
  )
  const { platform, own, address } = rows[0]!
  const from = own ?? platform ?? {}
  const ours = platform?.business_name || 'Wrenfold'
  return {
    name: own ? signature(called ?? own.business_name ?? '', address ?? 'A business', ['Wrenfold', ours]) : ours,
    logo: webAddress(from.logo_url?.replace(/^\/(?!\/)/, `${context.origin}/`)),
    colour: readable((own ? from.accent_color : from.primary_color) || BRAND),
    contact: {
      address: stacked([from.address, cityLine(from), from.country]),
      phone: from.contact_phone,
      email: from.contact_email,
    },
    business: own !== null,
  }
}

const LONGEST_NAME = 80

/**
 * What strangers read of who writes. A business calls itself what it likes; where that reads like our name, or as none, the address
 * of its owner says who it is.
 */
export function signature(name: string, address: string, ours: string[]): string {
  if (!lettersOf(name).length) return address
  // Signs that turn the direction would show it backwards, and what begins with =? is decoded by some mail programs.
  const line = name.replace(/(?:[\s\p{Cc}\u202a-\u202e\u2066-\u2069]|=\?)+/gu, ' ').trim()
  const shown = line.length > LONGEST_NAME ? `${line.slice(0, LONGEST_NAME)}…` : line
  // In "Wrenfo|d" the line stands for a letter.
  const spelt = [name, name.replace(/[\p{S}!]/gu, '0')]
  return ours.some((one) => spelt.some((each) => readsLike(each, one))) ? `${shown} (${address})` : shown
}

/** "WREN-F0LD" reads like Wrenfold, and so does one with a foreign е: most letters are the same, the others are none of ours. */
function readsLike(name: string, own: string): boolean {
  const [given, ours] = [lettersOf(name), lettersOf(own)]
  return given.some((_, at) => {
    const same = ours.filter((letter, i) => given[at + i] === letter)
    const foreign = ours.filter((letter, i) => given[at + i] !== letter && /^[^a-z]$/u.test(given[at + i] ?? ''))
    return same.length + foreign.length === ours.length && same.length > foreign.length
  })
}

/** Letters and digits as they look, without accents and what nobody sees. */
function lettersOf(name: string): string[] {
  const seen = name
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]|[\u115f\u1160\u3164]/gu, '')
  return [...seen.replaceAll('vv', 'w').replaceAll('i', 'l')]
}

/** A colour that white words can be read on: a light one is darkened until they can. Anything but #rrggbb is the platform's. */
function readable(colour: string): string {
  if (!/^#[0-9a-f]{6}$/i.test(colour)) return BRAND
  let parts = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16))
  const light = () =>
    parts
      .map((part) => part / 255)
      .map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))
      .reduce((sum, part, at) => sum + part * [0.2126, 0.7152, 0.0722][at]!, 0)
  while (1.05 / (light() + 0.05) < 4.5) parts = parts.map((part) => Math.floor(part * 0.95))
  return `#${parts.map((part) => part.toString(16).padStart(2, '0')).join('')}`
}
