import type { IncomingMessage } from 'node:http'
import { hostname, networkInterfaces } from 'node:os'
import type { Place } from './context'
import type { Settings } from './settings'

const LOOPBACK = /^(::ffff:)?127\.|^::1$/
const PRIVATE = /^(::ffff:)?(10|192\.168|172\.(1[6-9]|2\d|3[01]))\.|^f[cd]/i
const LOCAL_NAME = /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])$/

/** Where a request comes from. */
export function placeOf(
  { headers, ...message }: Pick<IncomingMessage, 'headers' | 'socket'>,
  settings: Settings,
): Place {
  const socket = message.socket.remoteAddress ?? ''
  // A proxy on this machine, or beside it, names the real sender in the last entry of its header.
  const behindProxy = LOOPBACK.test(socket) || (PRIVATE.test(socket) && Boolean(settings.environment.WRENFOLD_ORIGIN))
  const forwarded = String(headers['x-forwarded-for'] ?? '')
    .split(',')
    .at(-1)!
    .trim()
  return { address: networkOf((behindProxy && forwarded) || socket), isCrowd: behindProxy && !forwarded }
}
/** Where the address belongs to: whoever has one of IPv6 has the millions beside it as well. */
export function networkOf(address: string): string {
  const plain = address.replace(/^::ffff:(?=\d+\.)/i, '')
  if (!plain.includes(':')) return plain
  const [front = [], back = []] = plain.split('::').map((part) => part.split(':').filter(Boolean))
  const gap = Array(Math.max(0, 8 - front.length - back.length)).fill('0')
  return `${[...front, ...gap, ...back].slice(0, 4).join(':')}::/64`
}

/** The addresses by which others in the same network reach this machine. */
export function networkAddresses(): string[] {
  return Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .filter(({ internal, address }) => !internal && !address.startsWith('fe80'))
    .map(({ address, family }) => (family === 'IPv6' ? `[${address}]` : address))
}

/**
 * Where links in mails and sign-ins lead when no setting says it: to the name that the visitor called the server by, as
 * long as that is surely this machine. A stranger can put any name into a request, and with it a reset link would hand
 * them somebody's account.
 */
export function originFor(host: string | null, own: string): string {
  const asked = URL.canParse(`http://${host}`) ? new URL(`http://${host}`) : null
  if (!asked || asked.port !== new URL(own).port) return own
  const names = [hostname(), `${hostname()}.local`, ...networkAddresses()].map((name) => name.toLowerCase())
  return LOCAL_NAME.test(asked.hostname) || names.includes(asked.hostname) ? asked.origin : own
}
