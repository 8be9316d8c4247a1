const SIGNS = '0123456789abcdefghijklmnopqrstuvwxyz'

/** What opens a document for its customer: the moment in milliseconds, then eight signs that can't be guessed. */
export function mintToken(): string {
  const random = crypto.getRandomValues(new Uint32Array(8))
  return Date.now().toString(36) + Array.from(random, (number) => SIGNS[number % SIGNS.length]).join('')
}
