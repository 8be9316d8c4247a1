const SIGNS = '0123456789abcdefghijklmnopqrstuvwxyz'

/** A new secret for a customer's link: the moment in milliseconds, then eight signs that can't be guessed. */
export function mintToken(now = Date.now()): string {
  const random = crypto.getRandomValues(new Uint32Array(8))
  return now.toString(36) + Array.from(random, (number) => SIGNS[number % SIGNS.length]).join('')
}
