import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

const derive = promisify(scrypt) as (password: string, salt: Buffer, length: number) => Promise<Buffer>

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `scrypt$${salt.toString('base64url')}$${(await derive(password, salt, 32)).toString('base64url')}`
}

export async function checkPassword(password: string, stored: string | null): Promise<boolean> {
  const [, salt, hash] = (stored ?? 'scrypt$AAAAAAAAAAAAAAAAAAAAAA$AAAA')
    .split('$')
    .map((part) => Buffer.from(part, 'base64url'))
  // An unknown address costs the same time as a wrong password.
  const given = await derive(password, salt as Buffer, 32)
  return stored !== null && hash !== undefined && hash.length === given.length && timingSafeEqual(given, hash)
}
